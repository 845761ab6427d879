/*
 * Times how long the login and main windows take from process start to first content, and compares
 * that with an empty window on the same machine. Each round starts the empty window and then the
 * client, and reads most steps from timestamps in their logs. The medians of the rounds are
 * reported.
 */
import { execFileSync } from 'node:child_process'
import { join } from 'node:path'
import { dist } from '@/tools/build-info.js'
import { bundle } from '@/tools/bundle.js'
import type { JourneyClient } from '../client'
import { median, report, withClient } from './toolkit'

const ROUNDS = 3
/**
 * Gives the paint as epoch milliseconds, comparable with Date.now() in the bench process. The
 * buffered option also delivers a paint that happened before the observer existed.
 */
const FIRST_CONTENT = `new Promise((resolve) => {
  new PerformanceObserver((list) => {
    const [paint] = list.getEntriesByName('first-contentful-paint')
    if (paint) resolve(performance.timeOrigin + paint.startTime)
  }).observe({ type: 'paint', buffered: true })
})`

const emptyWindow = join(dist, 'main/empty-window.js')
await bundle('main/desktop/start-empty-window.ts', emptyWindow, { packages: 'external' })

for (const [name, route, options] of [
  ['Login window', 'login', { installed: true }],
  ['Main window', 'account-overview', { loggedIn: true }],
] as const) {
  await withClient(options, async (client) => {
    // The first starts only fill the caches.
    await client.window(route)
    await client.stop()
    timeEmptyWindow(client.home)

    const rounds: Awaited<ReturnType<typeof timeStart>>[] = []
    for (let round = 0; round < ROUNDS; round++) rounds.push(await timeStart(client, route))
    // Each step has its own median, so the figures of one window may come from different rounds.
    const typical = (step: keyof (typeof rounds)[number]) => median(rounds.map((round) => round[step]))
    report(`${name}: splash shown`, typical('splash'), 'ms')
    report(`${name}: backend ready`, typical('backend'), 'ms')
    report(`${name}: first content`, typical('content'), 'ms')
    report(`${name}: first content, without the wait for the backend`, typical('own'), 'ms')
    report(`${name}: the same against an empty window`, typical('own') / typical('empty'), '×', { atMost: 2 })
  })
}

/** Milliseconds from the start of the process to each step. */
async function timeStart(client: JourneyClient, route: string) {
  // Measured in every round, so that both starts meet a similar load on the machine.
  const empty = timeEmptyWindow(client.home)
  // loggedAt takes the first match, so lines of an earlier start must go.
  client.output.length = 0
  const started = Date.now()
  await client.restart()
  const painted = await (await client.window(route)).evaluate<number>(FIRST_CONTENT)
  await client.stop()

  const since = (text: RegExp) => loggedAt(client.output, text) - started
  const [splash, backend] = [since(/启动窗已显示/), since(/本地服务已就绪/)]
  // Content counts once it is both painted and on screen.
  const content = Math.round(Math.max(painted - started, since(/页面 \S+ 已显示/)))
  // With the splash at 400 ms, the backend at 1500 and content at 1900, the wait is 1100 and the
  // client's own share 800.
  return { empty, splash, backend, content, own: content - (backend - splash) }
}

function timeEmptyWindow(home: string): number {
  const env = { ...process.env, CORVANE_HOME: join(home, 'empty'), CORVANE_HEADLESS: '1' }
  const started = Date.now()
  // Blocks until the process exits, so the output is complete when it is searched.
  const output = execFileSync(process.execPath, [emptyWindow], { env, encoding: 'utf8' })
  return loggedAt(output.split('\n'), / shown$/) - started
}

function loggedAt(lines: string[], text: RegExp): number {
  const time = lines.find((line) => text.test(line))?.match(/\d{4}-\d\d-\d\dT[\d:.]+Z/)
  if (!time) throw new Error(`The client never logged ${text}`)
  return Date.parse(time[0])
}
