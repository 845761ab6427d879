import { readFileSync } from 'node:fs'
import { createRequire } from 'node:module'
import { join } from 'node:path'
import type { Page } from 'playwright-core'
import { clippedTexts } from './clipped-texts'

const AXE_SOURCE = readFileSync(createRequire(import.meta.url).resolve('axe-core/axe.min.js'), 'utf8')

/** Text colours that are the same in both themes by design, and so miss the contrast limit in one of them. */
const FIXED_COLOURS = [
  '#d90808', // --state-gain
  '#23a992', // --state-run
  '#747474', // --state-idle
  '#0055ff', // tags in a live strategy's agent replies
  ...['#c03038', '#3858c0', '#b85838', '#d84868'], // titles of that agent's cards
]

/** The CLI pager's "首页" is named like its neighbours 上一页 and 下一页, by design. */
const isFixedName = ({ rule, html }: Violation) => rule === 'label-content-name-mismatch' && html.includes('"第一页"')

const RUN_AXE = `axe.run(document, { resultTypes: ['violations'], preload: false }).then(({ violations }) =>
  violations.flatMap(({ id, nodes }) =>
    nodes.map(({ impact, html, any }) => ({ rule: id, impact, html, colours: any.find(({ data }) => data?.fgColor)?.data })),
  ),
)`

interface Violation {
  rule: string
  impact: string
  html: string
  colours?: { fgColor: string; bgColor: string; contrastRatio: number }
}

/** What axe-core rates serious or critical. */
async function accessibilityProblems(page: Page): Promise<string[]> {
  if (!(await page.evaluate(`'axe' in window`))) await page.evaluate(`${AXE_SOURCE};undefined`)
  const problems = (await page.evaluate<Violation[]>(RUN_AXE))
    .filter(({ impact }) => impact === 'serious' || impact === 'critical')
    .filter(({ colours }) => !colours || !FIXED_COLOURS.includes(colours.fgColor))
    .filter((violation) => !isFixedName(violation))
    .map(({ rule, html, colours }) => {
      const contrast = colours ? ` (${colours.fgColor} on ${colours.bgColor}: ${colours.contrastRatio})` : ''
      return `${rule}${contrast}: ${html.replace(/ data-v-\w+=""/g, '').slice(0, 160)}`
    })
  return [...new Set(problems)]
}

const SETTLE = `(async () => {
  const QUIET_FRAMES = 12
  const LIMIT_MS = 30_000
  const isMoving = (animation) => animation.playState === 'running' && animation.effect.getComputedTiming().endTime < Infinity
  const busyElement = () => [...document.querySelectorAll('[aria-busy=true]')].find((element) => element.checkVisibility())
  await document.fonts.ready
  const end = performance.now() + LIMIT_MS
  for (let quiet = 0, elements = 0; quiet < QUIET_FRAMES; ) {
    if (performance.now() > end) throw new Error('The page does not settle. ' + (busyElement()?.outerHTML.slice(0, 200) ?? ''))
    await new Promise(requestAnimationFrame)
    const count = document.querySelectorAll('*').length
    quiet = count === elements && !busyElement() && !document.getAnimations().some(isMoving) ? quiet + 1 : 0
    elements = count
  }
})()`

/** Waits until nothing is busy, fading, appearing or leaving. Live figures may go on changing. */
export async function settle(page: Page): Promise<void> {
  await page.evaluate(SETTLE)
}

interface AuditOptions {
  /** Selectors of texts that may be cut, such as names that the user gave. */
  mayYield?: string[]
  /** axe-core is slow, and a second window size seldom changes what it finds. */
  skipAccessibility?: boolean
  /** Findings of axe-core that the design accepts. */
  accepted?: RegExp[]
}

/**
 * The problems of what the page shows once it has settled, each led by the view's name. Saves a picture of the view
 * if CORVANE_AUDIT_PICTURES names a folder.
 */
export async function auditView(page: Page, view: string, options: AuditOptions = {}): Promise<string[]> {
  await settle(page)
  const folder = process.env.CORVANE_AUDIT_PICTURES
  if (folder) await page.screenshot({ path: join(folder, `${view.replace(/[^\p{L}\d]+/gu, '-')}.png`) })
  const clipped = await clippedTexts(page, options.mayYield)
  const inaccessible = options.skipAccessibility ? [] : await accessibilityProblems(page)
  const unaccepted = inaccessible.filter((problem) => !options.accepted?.some((pattern) => pattern.test(problem)))
  return [...clipped, ...unaccepted].map((problem) => `${view}: ${problem}`)
}
