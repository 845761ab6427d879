/*
 * Drives the run detail composable with reads that are settled by hand and streams that only
 * record their options. The tests send events in chosen orders between those reads, to check which
 * source wins: the record on screen, a read, an event or an action's response. They also cover
 * when streams open, end and are replaced.
 */
import { afterEach, expect, it, vi } from 'vitest'
import { effectScope, ref } from 'vue'
import type { ResearchEvent } from '@/renderer/research/foundation/events/research-event'
import type { ResearchEventStreamOptions } from '@/renderer/research/foundation/events/stream'
import type { FactorAnalysis } from '@/renderer/research/foundation/records/runs'
import { pendingCalls, settle } from '../testing/helpers'
import { runApiFor } from './run-api'
import { useRunDetail } from './use-run-detail'

// The spies sit on the shared API object and one test fakes the clock; both would leak into later
// tests.
afterEach(() => void vi.restoreAllMocks().useRealTimers())

/**
 * Runs the composable in its own effect scope, so a test can end it like an unmount. Reads and
 * streams are listed in the order they were begun.
 */
function followAnalysis() {
  const { calls: reads, request } = pendingCalls<FactorAnalysis>()
  const streams: ResearchEventStreamOptions<FactorAnalysis>[] = []
  vi.spyOn(runApiFor('factor'), 'detail').mockImplementation(request)
  vi.spyOn(runApiFor('factor'), 'subscribe').mockImplementation((_id, options) => {
    streams.push(options)
    return { close() {}, getCursor: () => null }
  })
  const id = ref('a')
  const active = ref(true)
  const scope = effectScope()
  const detail = scope.run(() => useRunDetail('factor', id, active))!

  let cursor = 0
  function send(value: FactorAnalysis, more: Partial<ResearchEvent> = {}) {
    // By default an event is a full snapshot with the next cursor, c1 first; `more` overrides
    // single fields.
    const event = {
      protocol: 2,
      id: id.value,
      kind: 'factor_analysis',
      event: 'snapshot',
      base_cursor: null,
      cursor: `c${++cursor}`,
      value,
      ...more,
    }
    // Goes to the newest stream, so a read must have opened one first.
    streams.at(-1)!.onValue(value, event as ResearchEvent)
  }
  return { ...detail, id, active, scope, reads, streams, send }
}

const RUNNING = { id: 'a', status: 'running', attempt: 1, metrics: { sharpe: 1 } }

it('keeps results that an event leaves empty, until a new attempt begins', async () => {
  const { run, reads, send } = followAnalysis()
  await reads[0].resolve(RUNNING)
  // The patch really sets the metrics to an empty object; they survive because the attempt is
  // still 1.
  send({}, { event: 'patch', base_cursor: 'c0', ops: [{ op: 'set', path: ['metrics'], value: {} }] })
  expect(run.value?.metrics).toEqual({ sharpe: 1 })
  expect(reads).toHaveLength(1)
  send({ id: 'a', status: 'queued', attempt: 2 })
  // Attempt 2 has no results yet, and those of attempt 1 must not be shown as its own.
  expect(run.value).toEqual({ id: 'a', status: 'queued', attempt: 2 })
})

it('re-reads the results when their versions move, and applies only the newest read', async () => {
  const { run, resultsLoading, reads, send } = followAnalysis()
  await reads[0].resolve(RUNNING)
  // The versions go from none to 1 and then to 2, so two re-reads start and the second replaces
  // the first.
  send({}, { result_versions: { metrics: 1 } })
  send({ progress: { percent: 80 } }, { result_versions: { metrics: 2 } })
  await reads[1].resolve({ ...RUNNING, metrics: { sharpe: 2 } })
  expect({ metrics: run.value?.metrics, resultsLoading: resultsLoading.value }).toEqual({
    metrics: { sharpe: 1 },
    resultsLoading: true,
  })

  // The re-read is behind on progress, 10 against 80, so only its metrics are taken.
  await reads[2].resolve({ ...RUNNING, progress: { percent: 10 }, metrics: { sharpe: 3 } })
  expect(run.value).toMatchObject({ progress: { percent: 80 }, metrics: { sharpe: 3 } })
  expect(resultsLoading.value).toBe(false)
  send({ status: 'succeeded' })
  // Success alone calls for one more read of the results.
  expect(reads).toHaveLength(4)
})

it('shows no run but the selected one', async () => {
  const { run, error, id, reads, streams } = followAnalysis()
  id.value = 'b'
  await settle()
  // Answers the read for the run that was left, so it has no effect.
  await reads[0].resolve(RUNNING)
  // This read was for b but brings a, which is refused before any stream opens.
  await reads[1].resolve(RUNNING)
  expect({ run: run.value, error: error.value, streams }).toEqual({
    run: undefined,
    error: '返回的研究运行与当前选择不一致。',
    streams: [],
  })
})

it('follows nothing while inactive or after unmounting', async () => {
  const { run, loading, active, scope, reads, streams } = followAnalysis()
  await reads[0].resolve(RUNNING)
  active.value = false
  await settle()
  expect({ run: run.value, loading: loading.value, aborted: streams[0].signal?.aborted }).toEqual({
    run: RUNNING,
    loading: false,
    aborted: true,
  })
  // Becoming active again reads the run once more and opens a second stream.
  active.value = true
  await settle()
  await reads[1].resolve(RUNNING)
  scope.stop()
  expect(streams[1].signal?.aborted).toBe(true)
})

it('does not let a slow cancel response revive a run that has ended', async () => {
  const { run, merge, reads, send } = followAnalysis()
  await reads[0].resolve(RUNNING)
  merge({ ...RUNNING, cancel_requested: true })
  expect(run.value?.cancel_requested).toBe(true)
  send({ status: 'cancelled' })
  // Still says running for the same attempt, so it is ignored after the cancelled event.
  merge({ ...RUNNING, cancel_requested: true })
  expect(run.value?.status).toBe('cancelled')
})

it('reads an active run anew, unseen, when its stream has fallen silent, and follows a new stream', async () => {
  vi.useFakeTimers()
  const { run, loading, reads, streams, send, catchUp } = followAnalysis()
  await reads[0].resolve(RUNNING)
  await vi.advanceTimersByTimeAsync(29_000)
  send({ progress: { percent: 40 } })
  await vi.advanceTimersByTimeAsync(29_000)
  // After 58 seconds there is still no new read, because the event at 29 seconds restarted the
  // silence timer.
  expect(reads).toHaveLength(1)

  await vi.advanceTimersByTimeAsync(1000)
  // The catch-up read has begun, but it must not show as loading.
  expect(loading.value).toBe(false)
  // The stream was only slow: what it brings is newer than the read.
  send({ progress: { percent: 60 } })
  await reads[1].resolve(RUNNING)
  // The event aborted the read, so neither its record nor a new stream follows from it.
  expect({ progress: run.value?.progress, streams: streams.length }).toEqual({ progress: { percent: 60 }, streams: 1 })

  await vi.advanceTimersByTimeAsync(30_000)
  await reads[2].reject(new Error('网络异常'))
  // Even a failed read replaces the stream: the first is aborted and the second is open.
  expect(streams.map(({ signal }) => signal?.aborted)).toEqual([true, false])
  void catchUp()
  await reads[3].resolve({ ...RUNNING, status: 'succeeded' })
  expect(run.value?.status).toBe('succeeded')
  await vi.advanceTimersByTimeAsync(60_000)
  void catchUp()
  // The run has ended, so neither the timer nor a direct call reads it again.
  expect(reads).toHaveLength(4)
})
