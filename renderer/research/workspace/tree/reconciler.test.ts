/*
 * Runs the reconciler, together with its reload queue, against a fake host on a fake clock. A
 * check takes 10 ms and a reload 100 ms, so tests can act while either is under way. Most
 * expectations read the paths passed to refresh, in call order, which shows both what was reloaded
 * and when it got a slot.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { DirectoryRevision } from '@/renderer/research/foundation/records/workspace'
import { stubPage } from '@/renderer/research/foundation/testing/helpers'
import { WorkspaceTreeReconciler } from './reconciler'

beforeEach(() => {
  stubPage()
  // Starting at 0 lets the back-off test read the elapsed seconds straight from Date.now().
  vi.useFakeTimers({ now: 0 })
})
afterEach(() => void vi.useRealTimers())

const pass = (ms: number) => vi.advanceTimersByTimeAsync(ms)
const sleep = (ms: number) => new Promise((resolve) => setTimeout(resolve, ms))

/** Every directory is loaded at revision "1"; `rows` says what the service reports instead. */
function setUp(paths: string[], rows: Record<string, Partial<DirectoryRevision>> = {}) {
  const host = {
    getDirectories: () => paths.map((path) => ({ path, revision: '1' })),
    check: vi.fn(async (batch: string[]) => {
      await sleep(10)
      // The overrides are spread last and read at each check, so a test can change a row between
      // two checks.
      return { revisions: batch.map((path) => ({ path, status: 'directory', revision: '1', ...rows[path] })) }
    }),
    active: vi.fn(() => true),
    refresh: vi.fn((_path: string) => sleep(100).then(() => true)),
    onMissing: vi.fn(),
    onUnsupported: vi.fn(),
    onError: vi.fn(),
  }
  const reconciler = new WorkspaceTreeReconciler(host)
  const reloaded = () => host.refresh.mock.calls.map(([path]) => path)
  // The clock has to advance while reconcile is awaited, or the fake check would never answer. The
  // 1000 ms also cover the reloads that follow.
  const check = () => Promise.all([reconciler.reconcile(), pass(1000)])
  return { host, reconciler, reloaded, check }
}

test('300 unchanged directories cost three requests, two at a time; calls meanwhile add one check', async () => {
  const { host, reconciler, reloaded } = setUp(Array.from({ length: 300 }, (_, at) => `d${at}`))
  for (let call = 0; call < 4; call++) void reconciler.reconcile()
  // No time has passed yet, so only the first two batches have started. The other three calls
  // merely set the flag for one more check.
  expect(host.check).toHaveBeenCalledTimes(2)
  await pass(1000)
  expect(host.check.mock.calls.map(([batch]) => batch.length)).toEqual([128, 128, 44, 128, 128, 44])
  expect(reloaded()).toEqual([])
})

test('a changed directory is reloaded, a vanished one through its parent, an unavailable one not at all', async () => {
  const { host, reloaded, check } = setUp(['', 'same', 'changed', 'gone', 'busy'], {
    changed: { revision: '2' },
    gone: { status: 'missing' },
    busy: { status: 'unavailable', revision: '2' },
  })
  await check()
  // The parent of "gone" is the root, hence the empty path. "busy" reports another revision, but
  // its status keeps it from being compared.
  expect(reloaded()).toEqual(['changed', ''])
  expect(host.onMissing.mock.calls).toEqual([[['gone']]])
})

test('a directory without a revision is reloaded once, and once more only after it had one', async () => {
  const rows = { a: { revision: null as string | null } }
  const { reloaded, check } = setUp(['a'], rows)
  const counts = []
  // The first null reloads and marks the directory, the second finds the mark, "1" matches the
  // loaded revision and clears the mark, and the last null reloads again.
  for (const revision of [null, null, '1', null]) {
    rows.a.revision = revision
    await check()
    counts.push(reloaded().length)
  }
  expect(counts).toEqual([1, 1, 1, 2])
})

test('failed checks back off; a service without the operation is never asked again', async () => {
  const { host, reconciler, check } = setUp([''])
  const seconds: number[] = []
  host.check.mockImplementation(() => {
    seconds.push(Date.now() / 1000)
    return Promise.reject(Object.assign(new Error(), { status: seconds.length < 6 ? 500 : 405 }))
  })
  reconciler.setExecuting(true)
  await pass(600_000)
  reconciler.pauseChecks()
  await check()
  // The waits are 5, 10, 20, 30 and 30 s. The sixth call gets status 405, after which neither the
  // poller nor a direct check asks again.
  expect(seconds).toEqual([0, 5, 15, 35, 65, 95])
  expect(host.onError).toHaveBeenCalledTimes(5)
  expect(host.onUnsupported).toHaveBeenCalledTimes(1)
})

test('invalidations are debounced, for 1.5 s at most, and reach the ancestors', async () => {
  const { reconciler, reloaded } = setUp(['', 'a', 'a/b', 'ab'])
  for (let call = 0; call < 5; call++) {
    expect(reloaded()).toEqual([])
    reconciler.invalidate(['a/b/c.py'])
    await pass(300)
  }
  // Calls came at 0, 300, 600, 900 and 1200 ms, so the debounce would end at 1600 ms, but the
  // longest wait ends at 1500. "a/b" still waits for one of the two slots, and "ab" is no
  // ancestor.
  expect(reloaded()).toEqual(['', 'a'])
  await pass(1000)
  expect(reloaded()).toEqual(['', 'a', 'a/b'])
})

test('two reloads run at once, and a path queued during its own reload runs again after it', async () => {
  const { reconciler, reloaded } = setUp(['a', 'b', 'c'])
  reconciler.queueDirectories(['a', 'b'], true)
  // "a" is already being reloaded and stays pending, while "c" waits for a slot.
  reconciler.queueDirectories(['a', 'c'], true)
  expect(reloaded()).toEqual(['a', 'b'])
  await pass(1000)
  expect(reloaded().sort()).toEqual(['a', 'a', 'b', 'c'])
})

test('a failed reload is retried once, after 5 s or when work resumes', async () => {
  const { host, reconciler, reloaded } = setUp(['a'])
  host.refresh.mockResolvedValue(false)
  reconciler.invalidate(undefined, true)
  await pass(4999)
  expect(reloaded()).toHaveLength(1)
  await pass(60_000)
  expect(reloaded()).toHaveLength(2)

  // A new invalidation gives the path a fresh retry. The host is inactive when this reload fails,
  // so no timer is set and the path waits for resumeChecks.
  reconciler.invalidate(undefined, true)
  host.active.mockReturnValue(false)
  await pass(60_000)
  expect(reloaded()).toHaveLength(3)
  host.active.mockReturnValue(true)
  reconciler.resumeChecks()
  expect(reloaded()).toHaveLength(4)
})

test('a response after a pause is ignored, and nothing runs after dispose', async () => {
  const { reconciler, reloaded } = setUp(['a', 'b', 'c'], { a: { revision: '2' } })
  void reconciler.reconcile()
  reconciler.pauseChecks()
  await pass(1000)
  expect(reloaded()).toEqual([])

  reconciler.invalidate(undefined, true)
  reconciler.dispose()
  await pass(1000)
  // "a" and "b" had started before dispose, while "c" was still waiting for a slot and never runs.
  expect({ reloaded: reloaded(), timerCount: vi.getTimerCount() }).toEqual({ reloaded: ['a', 'b'], timerCount: 0 })
})
