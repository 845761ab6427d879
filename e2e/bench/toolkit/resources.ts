/*
 * Takes stock of what a page holds on to, so that readings from before and after some use can be
 * compared. The main path reloads the page with wrapped timers, follows requests and sockets from
 * outside, and joins these with the live objects at each count. A separate function sums the data
 * in a heap snapshot.
 */
import type { Page, Request } from 'playwright-core'
import { waitForApp } from '../../page'
import { liveObjects } from './measure'

/** Keeps each pending timer with the place that set it, so that a leak can be traced. */
const TRACK_TIMERS = `{
  const timers = (globalThis.pendingTimers = new Map())
  const { setTimeout, setInterval, clearTimeout } = globalThis
  const track = (id, kind, ms) => {
    const callers = new Error().stack.match(/[\\w.-]+\\.js:\\d+:\\d+/g) ?? []
    timers.set(id, { kind, origin: ms + ' ms from ' + callers.slice(0, 2).join(' < ') })
    return id
  }
  globalThis.setTimeout = (run, ms, ...args) => {
    const fire = () => {
      timers.delete(id)
      run(...args)
    }
    const id = setTimeout(fire, ms)
    return track(id, 'timeout', ms)
  }
  globalThis.setInterval = (run, ms, ...args) => track(setInterval(run, ms, ...args), 'interval', ms)
  globalThis.clearTimeout = (id) => {
    timers.delete(id)
    clearTimeout(id)
  }
  globalThis.clearInterval = globalThis.clearTimeout
}`

const OBSERVERS = ['ResizeObserver', 'MutationObserver', 'IntersectionObserver']

interface Timer {
  kind: 'timeout' | 'interval'
  origin: string
}

export type Resources = Awaited<ReturnType<Awaited<ReturnType<typeof watchResources>>['count']>>

/** Reloads the page and from then on follows what it holds: timers, observers, sockets, workers, open requests. */
export async function watchResources(page: Page) {
  const openRequests = new Set<Request>()
  let sockets = 0
  // Must come before the reload, as an init script runs only in documents loaded after it is
  // added.
  await page.addInitScript(TRACK_TIMERS)
  await page.reload()
  await waitForApp(page)
  // Attached once the app is up, so requests and sockets from the start of the page are not in the
  // counts.
  page.on('request', (request) => openRequests.add(request))
  page.on('requestfinished', (request) => openRequests.delete(request))
  page.on('requestfailed', (request) => openRequests.delete(request))
  page.on('websocket', (socket) => {
    sockets++
    socket.on('close', () => sockets--)
  })

  const timers = () => page.evaluate<Timer[]>('[...pendingTimers.values()]')
  // A request stays open until its body has ended, so a streamed response counts for as long as it
  // runs. Images, scripts and other types are left out.
  const calls = () => [...openRequests].filter((request) => ['fetch', 'xhr'].includes(request.resourceType()))

  async function count() {
    const objects = await liveObjects(page)
    const pending = await timers()
    return {
      ...objects,
      timeouts: pending.filter(({ kind }) => kind === 'timeout').length,
      intervals: pending.filter(({ kind }) => kind === 'interval').length,
      observers: await countInstances(page, OBSERVERS),
      sockets,
      streams: calls().length,
      workers: page.workers().length,
    }
  }

  return {
    count,
    /** The pending timers and open requests, for the reader of a missed budget. */
    describe: async () => [
      ...(await timers()).map(({ kind, origin }) => `${kind} ${origin}`),
      ...calls().map((request) => request.url()),
    ],
  }
}

/**
 * Finds the objects on the heap that inherit from each prototype. An observer that was
 * disconnected but is still referenced counts too.
 */
async function countInstances(page: Page, classes: string[]): Promise<number> {
  const session = await page.context().newCDPSession(page)
  let count = 0
  for (const name of classes) {
    const { result } = await session.send('Runtime.evaluate', { expression: `${name}.prototype` })
    const { objects } = await session.send('Runtime.queryObjects', { prototypeObjectId: result.objectId! })
    // The query returns only a handle to the array, so its length has to be read inside the page.
    const length = await session.send('Runtime.callFunctionOn', {
      objectId: objects.objectId,
      functionDeclaration: 'function () { return this.length }',
    })
    count += length.result.value
  }
  // Detaching releases the found objects.
  await session.detach()
  return count
}

/**
 * The nodes form one flat list of numbers, and node_fields names the columns of each node.
 */
interface HeapSnapshot {
  snapshot: { meta: { node_fields: string[]; node_types: [string[]] } }
  nodes: number[]
}

/** The page's objects, arrays, closures and strings. The whole heap also grows as the engine optimises more code. */
export async function heapDataKiB(page: Page): Promise<number> {
  const session = await page.context().newCDPSession(page)
  const chunks: string[] = []
  // The chunks arrive while the command runs, so the listener has to be there first. Only all of
  // them joined make valid JSON.
  session.on('HeapProfiler.addHeapSnapshotChunk', ({ chunk }) => chunks.push(chunk))
  await session.send('HeapProfiler.takeHeapSnapshot')
  await session.detach()

  const { snapshot, nodes }: HeapSnapshot = JSON.parse(chunks.join(''))
  const {
    node_fields: fields,
    node_types: [types],
  } = snapshot.meta
  // Columns are looked up by name, so their order in the snapshot does not matter.
  const [type, size] = [fields.indexOf('type'), fields.indexOf('self_size')]
  let bytes = 0
  // With seven fields and self_size at index 3, the second node starts at 7 and its size is at 10.
  for (let at = 0; at < nodes.length; at += fields.length) {
    // Concatenated and sliced strings match as well, while compiled code does not.
    if (/object$|array|closure|string/.test(types[nodes[at + type]])) bytes += nodes[at + size]
  }
  return bytes / 1024
}
