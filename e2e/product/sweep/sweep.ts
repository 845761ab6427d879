import { setTimeout as sleep } from 'node:timers/promises'
import type { Page } from 'playwright-core'
import type { JourneyClient } from '../../client'
import { waitForApp } from '../../page'
import { FaultyNetwork, simulatorFault } from './faulty-network'
import { flawsOf, look, missingLines, wordingOf, type Look } from './page-checks'
import { IS_EXHAUSTIVE, trialsOf, type Trial } from './trials'

/** A page, and the selectors of what is clicked, one after the other, to reach its further views. */
export interface Tour {
  route: string
  clicks?: string[]
  /** The backend path under which the main process reads for the page; the faults then hit only those reads. */
  bridgedPath?: string
}

/** A tour as it went with healthy services. */
interface Survey extends Tour {
  views: Look[]
  /** The page's own reads, each with the view that makes it first. */
  reads: Map<string, number>
}

export const SWEEP_LIMIT_MS = IS_EXHAUSTIVE ? 7_200_000 : 1_200_000

const PATIENCE_MS = 15_000
/** How long a read, or the way to it, may take to come when a fault may as well have removed it. */
const BRIEF_PATIENCE_MS = 1500
/** Outlasts the debounces between a view's reads. */
const SURVEY_QUIET_MS = 250
const BRIDGE_QUIET_MS = 80

export const tab = (name: string) => `[role=tab]:has-text("${name}")`
export const button = (name: string) => `button:is([aria-label^="${name}"], :has-text("${name}"))`

async function eventually(isDone: () => boolean | Promise<boolean>, limitMs = PATIENCE_MS): Promise<boolean> {
  const end = Date.now() + limitMs
  while (!(await isDone())) {
    if (Date.now() >= end) return false
    await sleep(15)
  }
  return true
}

/** Visits pages while their services fail, and lists what went wrong. */
export class Sweep {
  /** The reads of the first tour. Every later page makes them too, but they are swept only once. */
  private frameReads: string[] | undefined
  /** The client keeps the responses of these reads, so only a newly loaded page makes them. */
  private readonly keptReads = new Set<string>()

  private constructor(
    private readonly client: JourneyClient,
    private readonly page: Page,
    private readonly network: FaultyNetwork,
    private readonly storage: string,
  ) {}

  /** Every visit begins with the page storage as it is now. */
  static async start(client: JourneyClient): Promise<Sweep> {
    const page = await client.mainWindow()
    const network = new FaultyNetwork(page)
    await network.start()
    await page.emulateMedia({ reducedMotion: 'reduce' })
    return new Sweep(client, page, network, await page.evaluate('JSON.stringify(localStorage)'))
  }

  async run(tours: Tour[]): Promise<string[]> {
    const findings: string[] = []
    for (const tour of tours) {
      const survey = await this.survey(tour)
      const reads = [...survey.reads.keys()]
      this.frameReads ??= reads
      for (const trial of trialsOf(tour.bridgedPath ? [] : reads, (read) => this.network.faultsFor(read))) {
        const name = `${tour.route}, ${trial.fault} for ${trial.read ?? 'all reads'}`
        for (const flaw of new Set(await this.play(survey, trial))) findings.push(`${name}: ${flaw}`)
      }
    }
    return findings
  }

  private async survey(tour: Tour, lastView = tour.clicks?.length ?? 0): Promise<Survey> {
    const survey: Survey = { ...tour, views: [], reads: new Map() }
    await this.leave(true)
    for (let view = 0; view <= lastView; view++) {
      if (!(await this.enter(tour, view))) throw new Error(`${tour.route} lacks ${tour.clicks?.[view - 1]}`)
      await this.network.settle(SURVEY_QUIET_MS)
      survey.views.push(await look(this.page))
      for (const read of this.network.reads) {
        if (!survey.reads.has(read) && !this.frameReads?.includes(read)) survey.reads.set(read, view)
      }
    }
    return survey
  }

  private async play(survey: Survey, trial: Trial): Promise<string[]> {
    const seen = await this.visitBroken(survey, trial)
    const { read } = trial
    if (read && !this.network.reads.has(read) && !this.keptReads.has(read)) {
      this.keptReads.add(read)
      return this.play(survey, trial)
    }
    const missing = await this.recover(survey, [...seen.keys()].at(-1) ?? 0)
    const recovered = await look(this.page)
    // The browser logs an inline handler as a violation as soon as the sanitiser parses it.
    const errors = [...this.client.problems].filter((problem) => !problem.includes('inline event handler'))
    this.client.problems.clear()
    return [
      ...[...seen].flatMap(([view, broken]) => flawsOf(broken, [survey.views[view], recovered])),
      ...(missing.length > 0 ? [`did not recover: ${missing.slice(0, 8).join(' | ')}`] : []),
      ...errors,
    ]
  }

  /** How each view that can still be reached looks under the fault. The services are healthy again afterwards. */
  private async visitBroken(survey: Survey, { fault, read }: Trial): Promise<Map<number, Look>> {
    const { network, client, page } = this
    const { bridgedPath, reads, views } = survey
    const lastView = read ? reads.get(read)! : views.length - 1
    const isAwaited = () => read !== undefined && !network.reads.has(read)
    const seen = new Map<number, Look>()
    await this.leave(read !== undefined && this.keptReads.has(read))
    if (bridgedPath) await client.setFaults('backend', [simulatorFault(fault, bridgedPath)])
    else network.break(fault, read ? [read] : [...reads.keys()])

    for (let view = 0; view <= lastView; view++) {
      if (!(await this.enter(survey, view, isAwaited() ? BRIEF_PATIENCE_MS : 0))) continue
      if (view === lastView) await eventually(() => !isAwaited(), BRIEF_PATIENCE_MS)
      await network.settle(bridgedPath ? BRIDGE_QUIET_MS : 0)
      await eventually(async () => seen.set(view, await look(page)).get(view)!.hasContent)
    }
    await network.repair()
    if (bridgedPath) await client.setFaults('backend', [])
    return seen
  }

  /** Refreshes the page, else comes back to it. Returns the lines of the healthy view that are still missing. */
  private async recover(survey: Survey, lastView: number): Promise<string[]> {
    const missing = async () => missingLines(wordingOf(survey.views[lastView]), await look(this.page))
    const isWhole = async () => (await missing()).length === 0
    await this.click('header .refresh button', 0)
    await this.network.settle()
    if (await eventually(isWhole, 150)) return []

    await this.leave(false)
    for (let view = 0; view <= lastView; view++) {
      await this.enter(survey, view)
      await this.network.settle()
    }
    if (await eventually(isWhole)) return []

    // Wording such as "loading" or "just now" passes by itself: only what a newly loaded page keeps showing counts.
    let lasting = await missing()
    await this.survey(survey, lastView)
    await eventually(async () => {
      survey.views[lastView] = await look(this.page)
      const shown = wordingOf(survey.views[lastView])
      lasting = lasting.filter((line) => shown.has(line))
      return lasting.length === 0
    })
    return lasting
  }

  private async leave(reloads: boolean): Promise<void> {
    const { page } = this
    await page.evaluate(`location.hash = '#/personal-center'`)
    await eventually(() => page.evaluate(`document.querySelector('main')?.textContent.includes('PERSONAL CENTER')`))
    await page.evaluate(
      `sessionStorage.clear(), localStorage.clear(), void Object.assign(localStorage, ${this.storage})`,
    )
    if (reloads) {
      await page.reload()
      await waitForApp(page)
      await page.locator('main').waitFor()
      await this.network.settle()
    }
    // A transparent page is laid out and read as usual but not painted, which takes long without a graphics card.
    await page.evaluate(`document.documentElement.style.opacity = 0, document.querySelector('main').dataset.left = ''`)
    this.network.reads.clear()
  }

  private async enter({ route, clicks = [] }: Tour, view: number, patienceMs = PATIENCE_MS): Promise<boolean> {
    if (view > 0) return this.click(clicks[view - 1], patienceMs)
    await this.page.evaluate(`location.hash = '#${route}'`)
    await eventually(() => this.page.evaluate(`!document.querySelector('main[data-left]')`))
    return true
  }

  /** Clicks by script, because a toast or a dialog may cover the element. */
  private click(selector: string, patienceMs: number): Promise<boolean> {
    const clickFirst = (elements: { click(): void }[]) => {
      elements[0]?.click()
      return elements.length > 0
    }
    return eventually(() => this.page.locator(selector).evaluateAll(clickFirst), patienceMs)
  }
}
