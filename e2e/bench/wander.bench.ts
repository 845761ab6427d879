import { setTimeout as sleep } from 'node:timers/promises'
import type { Page, Request } from 'playwright-core'
import type { JourneyClient } from '../client'
import { report, withClient } from './toolkit'
import { heapDataKiB, watchResources, type Resources } from './toolkit/resources'
import { goTo, prepareTour, startEndlessWork, visitTabs, type Stop } from './toolkit/tour'

/** How long to wander through all pages, after the warm-up. By default it is one lap. */
const MINUTES = Number(process.env.WANDER_MINUTES) || 0
/** Longer than the polls of the pages that were left. */
const AFTERMATH_MS = 6000
/** What the shell requests on every page, and what the research frame adds; its open conversation stays open. */
const SHELL_REQUESTS = ['/cli-session']
const RESEARCH_REQUESTS = ['/sessions/activity', '/notifications/unread-count', '/myWallet']

const LEVEL: Record<Exclude<keyof Resources, 'heapKiB'>, string> = {
  nodes: 'DOM nodes',
  listeners: 'listeners',
  timeouts: 'pending timeouts',
  intervals: 'intervals',
  observers: 'observers',
  sockets: 'open sockets',
  streams: 'open requests and streams',
  workers: 'workers',
}

/** Where the counts are taken, and the ends of the URLs that may be requested there. */
interface RestingPage {
  route: string
  requests: string[]
}

async function lap(client: JourneyClient, stops: Stop[]): Promise<void> {
  for (const stop of stops) {
    const page = await goTo(client, stop)
    await stop.use?.(page)
    await visitTabs(page)
  }
  // A page that is left before its responses arrive must not start polling when they do.
  const setFaults = (faults: { path: string; delayMs: number }[]) =>
    Promise.all([client.setFaults('backend', faults), client.setFaults('site', faults)])
  await setFaults([{ path: '/', delayMs: 250 }])
  for (const [index, { route }] of stops.entries()) {
    await client.open(route)
    await sleep(index % 2 === 0 ? 150 : 400)
  }
  await setFaults([])
}

async function strayRequests(page: Page, expected: string[]): Promise<string[]> {
  const paths: string[] = []
  const onRequest = (request: Request) => paths.push(new URL(request.url()).pathname)
  page.on('request', onRequest)
  await sleep(AFTERMATH_MS)
  page.off('request', onRequest)
  return paths.filter((path) => !expected.some((end) => path.endsWith(end)))
}

await withClient({ loggedIn: true }, async (client) => {
  const { trading, research } = await prepareTour(client)
  const page = await client.mainWindow()
  page.setDefaultTimeout(90_000)
  research.unshift(...(await startEndlessWork(client)))
  const resources = await watchResources(page)

  /** The least of three counts, since a request of the frame may be under way. */
  async function countAt({ route, requests }: RestingPage) {
    await goTo(client, { name: route, route })
    await page.mouse.click(600, 4)
    const strays = await strayRequests(page, requests)
    const counts = await resources.count()
    for (let again = 0; again < 2; again++) {
      for (const [name, value] of Object.entries(await resources.count()) as [keyof Resources, number][]) {
        counts[name] = Math.min(counts[name], value)
      }
    }
    return { ...counts, dataKiB: await heapDataKiB(page), strays }
  }

  async function wander(label: string, stops: Stop[], restingPage: RestingPage, minutes: number): Promise<void> {
    await lap(client, stops)
    const before = await countAt(restingPage)
    const end = Date.now() + minutes * 60_000
    let laps = 0
    do {
      await lap(client, stops)
      laps++
    } while (Date.now() < end)
    const after = await countAt(restingPage)

    report(`${label}: laps`, laps, '')
    for (const [name, what] of Object.entries(LEVEL) as [keyof Resources, string][]) {
      report(`  ${what} gained, from ${before[name]}`, after[name] - before[name], '', { atMost: 0 })
    }
    report(`  heap gained, from ${Math.round(before.heapKiB)}`, after.heapKiB - before.heapKiB, 'KiB')
    report('  the same without compiled code, as a ratio', after.dataKiB / before.dataKiB, '×', { atMost: 1.05 })
    report('  requests for pages that were left', after.strays.length, '', { atMost: 0 })
    if (process.exitCode) console.log([...new Set(after.strays), ...(await resources.describe())].join('\n'))
  }

  const personalCenter = { route: '/personal-center', requests: SHELL_REQUESTS }
  await wander('Through all pages', [...research, ...trading], personalCenter, MINUTES)

  // Leaving the research side discards its state, and with it whatever its pages have leaked there.
  const openConversation = research
    .findLast(({ route }) => route.startsWith('/chat/'))!
    .route.replace('chat', 'sessions')
  const library = { route: '/factors', requests: [...SHELL_REQUESTS, ...RESEARCH_REQUESTS, openConversation] }
  await wander('Within the research side', research, library, MINUTES / 4)

  report('Uncaught page errors', client.problems.size, '', { atMost: 0 })
  for (const problem of client.problems) console.log(problem)
})
