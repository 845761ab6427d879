import type { CDPSession, Page } from 'playwright-core'
import { median } from './report'

type Action = () => Promise<unknown>

/** Uncompressed size of the scripts fetched since the page was last loaded. */
export async function scriptsLoadedKiB(page: Page): Promise<number> {
  const resources = await page.evaluate<{ name: string; decodedBodySize: number }[]>(
    `performance.getEntriesByType('resource').map((entry) => entry.toJSON())`,
  )
  const scripts = resources.filter(({ name }) => /\.m?js$/.test(new URL(name).pathname))
  return scripts.reduce((bytes, script) => bytes + script.decodedBodySize, 0) / 1024
}

/** CPU time of the page's main thread during the action. Unlike wall time, it hardly grows on a busy machine. */
export function mainThreadCost(page: Page, action: Action) {
  return withSession(page, async (session) => {
    await session.send('Performance.enable', { timeDomain: 'threadTicks' })
    const read = async () => {
      const { metrics } = await session.send('Performance.getMetrics')
      return Object.fromEntries(metrics.map(({ name, value }) => [name, value]))
    }
    const before = await read()
    await action()
    const after = await read()
    const change = (name: string) => after[name] - before[name]
    return {
      totalMs: change('TaskDuration') * 1000,
      scriptMs: change('ScriptDuration') * 1000,
      layoutMs: (change('LayoutDuration') + change('RecalcStyleDuration')) * 1000,
      layouts: change('LayoutCount'),
    }
  })
}

/** The intervals between animation frames during the action. */
export async function frameTimes(page: Page, action: Action) {
  const stamps = await record<number[]>(
    page,
    action,
    `const stamps = []
    let frame = requestAnimationFrame(function next(now) {
      stamps.push(now)
      frame = requestAnimationFrame(next)
    })
    return () => (cancelAnimationFrame(frame), stamps)`,
  )
  const intervals = stamps.slice(1).map((stamp, at) => stamp - stamps[at])
  intervals.sort((a, b) => a - b)
  return {
    frames: intervals.length,
    medianMs: median(intervals),
    p95Ms: intervals[Math.floor(intervals.length * 0.95)],
    longestMs: intervals[intervals.length - 1],
  }
}

interface TraceEvent {
  name: string
  tid: number
  /** Start and CPU time, in microseconds. */
  ts: number
  tdur?: number
}

function traceFrames(page: Page, action: Action): Promise<TraceEvent[]> {
  return withSession(page, async (session) => {
    const events: TraceEvent[] = []
    session.on('Tracing.dataCollected', ({ value }) => events.push(...(value as unknown as TraceEvent[])))
    const includedCategories = ['disabled-by-default-devtools.timeline', 'disabled-by-default-devtools.timeline.frame']
    await session.send('Tracing.start', { traceConfig: { includedCategories, excludedCategories: ['*'] } })
    await action()
    const completed = new Promise((resolve) => session.once('Tracing.tracingComplete', resolve))
    await session.send('Tracing.end')
    await completed
    return events
  })
}

const startsFrame = ({ name }: TraceEvent) => name === 'BeginMainThreadFrame'

/** The CPU time of the longest task on the page's main thread during the action: how long a press may have to wait. */
export async function longestTaskMs(page: Page, action: Action): Promise<number> {
  const events = await traceFrames(page, action)
  const thread = events.findLast(startsFrame)?.tid
  const tasks = events.filter(({ name, tid }) => name === 'RunTask' && tid === thread)
  return Math.max(...tasks.map(({ tdur = 0 }) => tdur)) / 1000
}

/**
 * The main thread's CPU time in each frame of the action: the task that draws it and all tasks until the next one.
 * Unlike `frameTimes`, it does not count waiting for a core or for the display.
 */
export async function frameCosts(page: Page, action: Action) {
  const events = await traceFrames(page, action)
  const thread = events.findLast(startsFrame)?.tid
  const costs = [0]
  /** The other way to cut: each frame with the tasks that ran before it. */
  const leadingCosts = [0]
  let taskMs = 0
  for (const event of events.filter(({ tid }) => tid === thread).sort((a, b) => a.ts - b.ts)) {
    if (event.name === 'RunTask') {
      taskMs = (event.tdur ?? 0) / 1000
      costs[costs.length - 1] += taskMs
      leadingCosts[leadingCosts.length - 1] += taskMs
    } else if (startsFrame(event)) {
      // The mark lies inside the frame's own task, which was just counted.
      costs[costs.length - 1] -= taskMs
      costs.push(taskMs)
      leadingCosts.push(0)
    }
  }
  const p95 = (values: number[]) => values.toSorted((a, b) => a - b)[Math.floor(values.length * 0.95)]
  return {
    frames: costs.length,
    medianMs: median(costs),
    p95Ms: p95(costs),
    leadingP95Ms: p95(leadingCosts),
    percentUnder: (limitMs: number) => (100 * costs.filter((cost) => cost < limitMs).length) / costs.length,
  }
}

/** The frames that the compositor drew during the action, and those that woke the main thread, drawn or not. */
export async function countFrames(page: Page, action: Action) {
  const events = await traceFrames(page, action)
  return {
    drawn: events.filter(({ name }) => name === 'DrawFrame').length,
    onMainThread: events.filter(startsFrame).length,
  }
}

/** Changes of nodes, attributes and text below the selector during the action. */
export function countMutations(page: Page, selector: string, action: Action): Promise<number> {
  return record<number>(
    page,
    action,
    `let count = 0
    const observer = new MutationObserver((records) => (count += records.length))
    const everything = { subtree: true, childList: true, attributes: true, characterData: true }
    observer.observe(document.querySelector(${JSON.stringify(selector)}), everything)
    return () => (observer.disconnect(), count)`,
  )
}

/** What survives a garbage collection, detached nodes included. Compare two calls to find a leak. */
export function liveObjects(page: Page) {
  return withSession(page, async (session) => {
    // The first collection frees the wrappers, the second the nodes behind them.
    await session.send('HeapProfiler.collectGarbage')
    await session.send('HeapProfiler.collectGarbage')
    const { nodes, jsEventListeners } = await session.send('Memory.getDOMCounters')
    const { usedSize } = await session.send('Runtime.getHeapUsage')
    return { nodes, listeners: jsEventListeners, heapKiB: usedSize / 1024 }
  })
}

/** `probe` is a function body run in the page; it returns the function that stops it and gives the result. */
async function record<Result>(page: Page, action: Action, probe: string): Promise<Result> {
  const running = await page.evaluateHandle<{ stop(): Result }>(`({ stop: (() => { ${probe} })() })`)
  await action()
  const result = await running.evaluate(({ stop }) => stop())
  await running.dispose()
  return result
}

async function withSession<Result>(page: Page, use: (session: CDPSession) => Promise<Result>): Promise<Result> {
  const session = await page.context().newCDPSession(page)
  try {
    return await use(session)
  } finally {
    await session.detach()
  }
}
