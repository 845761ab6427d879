/*
 * Runs the composables for batches, actions and the candidate drawer together on a factor host,
 * without mounting a component. `openPanel` replaces the requests by ones that stay pending, and
 * answers the first detail request. Each test then settles later calls by their number and feeds
 * events in through `send`, so it controls the exact order of answers and events. Work under way
 * is kept outside the panel, which is why some tests leave a panel or open a second one.
 */
import { afterEach, expect, it, vi } from 'vitest'
import { computed, effectScope, shallowReactive, toRefs } from 'vue'
import { factorsApi } from '@/renderer/research/foundation/endpoints/factors-api'
import type { ResearchEvent } from '@/renderer/research/foundation/events/research-event'
import type { ResearchEventStreamOptions } from '@/renderer/research/foundation/events/stream'
import type { ResearchAsset } from '@/renderer/research/foundation/records/assets'
import type { FactorAnalysis } from '@/renderer/research/foundation/records/runs'
import type { TuningTask } from '@/renderer/research/foundation/records/tunings'
import { stubPage } from '@/renderer/research/foundation/testing/helpers'
import { endLogin } from '@/renderer/shell/auth/login-signal'
import { toast } from '@/renderer/ui/overlays/toast'
import { pendingCalls, settle } from '../testing/helpers'
import { defaultSort, factorRows } from './candidate-rows'
import { tuningWorkOf } from './tuning-work'
import { useCandidateDrawer } from './use-candidate-drawer'
import { useTuningActions } from './use-tuning-actions'
import { useTuningBatches } from './use-tuning-batches'

/**
 * Vitest moves `vi.mock` above the imports, so the array its factory uses has to be hoisted as
 * well.
 */
const streams = vi.hoisted(() => [] as ResearchEventStreamOptions<TuningTask>[])
vi.mock('@/renderer/research/foundation/events/subscriptions', () => ({
  // Records the options of each subscription, through which tests send values and see whether the
  // stream was aborted.
  subscribeFactorTuningEvents: (_id: string, options: ResearchEventStreamOptions<TuningTask>) => streams.push(options),
}))
afterEach(() => {
  vi.restoreAllMocks().useRealTimers()
  endLogin()
})

const CANDIDATE = { trial_id: 'c0', run_id: 'r0', status: 'succeeded', score: 0.04 }
const BATCH = { id: 't1', factor_id: 'f', status: 'succeeded', candidates: [CANDIDATE] }

/**
 * `detail` is the answer to the first detail request; the batch list holds `BATCH` regardless.
 */
async function openPanel(detail: TuningTask = BATCH) {
  stubPage()
  // Emptied in place, because the mock keeps its reference to this very array.
  streams.length = 0
  const details = pendingCalls<TuningTask>()
  const applies = pendingCalls<unknown>()
  const reruns = pendingCalls<TuningTask>()
  const runs = pendingCalls<FactorAnalysis>()
  vi.spyOn(factorsApi, 'tunings').mockResolvedValue([BATCH])
  vi.spyOn(factorsApi, 'tuningDetail').mockImplementation(details.request)
  vi.spyOn(factorsApi, 'applyTuning').mockImplementation(applies.request)
  vi.spyOn(factorsApi, 'rerunTuning').mockImplementation(reruns.request)
  vi.spyOn(factorsApi, 'runDetail').mockImplementation(runs.request)

  const asset = { id: 'f', title: '动量', source_revision: 3, config_revision: 8 } as ResearchAsset
  // Reactive at the top level, so a test can switch `active` or replace `asset` as a whole, but a
  // change inside the asset would go unseen.
  const host = shallowReactive({
    kind: 'factor' as const,
    asset,
    active: true,
    disabled: false,
    readOnly: false,
  })
  // Stands in for a component: stopping the scope ends the watchers of the composables, as leaving
  // the panel would.
  const scope = effectScope()
  const panel = scope.run(() => {
    const batches = useTuningBatches(host)
    const rows = computed(() => factorRows(batches.task.value ?? {}, defaultSort('factor')))
    return {
      ...batches,
      ...useTuningActions(host, batches, rows),
      rows,
      drawer: useCandidateDrawer(host, batches, rows, () => {}),
    }
  })!
  // The list has to arrive before the detail is requested; without this wait there would be no
  // first call to answer.
  await settle()
  await details.calls[0].resolve(detail)
  // Goes to the latest stream, since a re-read may have opened a new one.
  const send = (value: TuningTask, event: Partial<ResearchEvent>) =>
    streams.at(-1)!.onValue(value, event as ResearchEvent)
  return {
    ...panel,
    close: () => scope.stop(),
    host,
    send,
    details: details.calls,
    applies: applies.calls,
    reruns: reruns.calls,
    runs: runs.calls,
  }
}

it("refuses another factor's batch", async () => {
  // The list shows the batch under the right factor, but its detail names another one, so it must
  // be neither shown nor subscribed to.
  const { task, error } = await openPanel({ ...BATCH, factor_id: 'other' })
  expect({ task: task.value, error: error.value, streams }).toEqual({
    task: undefined,
    error: '无法确认此调优批次属于当前资产。',
    streams: [],
  })
})

it('re-reads once per reset, and never goes back to an older state', async () => {
  const running = { ...BATCH, status: 'running' }
  const { task, tasks, details, send } = await openPanel(running)
  // The second reset comes while the first re-read is still pending and must not start another.
  send(running, { source_seq: 4, reset: true, cursor: 'x' })
  send(running, { source_seq: 5, reset: true, cursor: 'x' })
  send(BATCH, { source_seq: 12 })
  // An event about another batch, though its number is higher, must leave the selected one alone.
  send({ id: 't2', status: 'failed' }, { source_seq: 13 })
  // This answer was overtaken by event 12. Its "running" must not replace "succeeded", but its
  // objective is new and is kept.
  await details[1].resolve({ ...running, objective: 'sharpe' })
  expect(details).toHaveLength(2)
  expect(task.value).toMatchObject({ status: 'succeeded', event_seq: 12, objective: 'sharpe' })
  expect(tasks.value).toMatchObject([{ status: 'succeeded' }])
})

it('reads an active batch anew when its stream has fallen silent, and follows a new stream', async () => {
  vi.useFakeTimers()
  const { task, loading, details } = await openPanel({ ...BATCH, status: 'running' })
  // Half a minute without an event starts the re-read, which stays in the background and shows no
  // loading state.
  await vi.advanceTimersByTimeAsync(30_000)
  expect(loading.value).toBe(false)
  await details[1].resolve(BATCH)
  expect(task.value?.status).toBe('succeeded')
  // The first stream was aborted and a second one opened after the re-read.
  expect(streams.map(({ signal }) => signal?.aborted)).toEqual([true, false])
  // The batch has ended, so more silence must not lead to a third read.
  await vi.advanceTimersByTimeAsync(60_000)
  expect(details).toHaveLength(2)
})

it('applies a candidate once, and retries with the same request id', async () => {
  const { apply, rows, actionError, applies, details, canApplyCandidate } = await openPanel()
  // Read from the shared record for this factor, not from the panel.
  const { isApplying } = toRefs(tuningWorkOf('factor', 'f'))
  void apply(rows.value[0])
  // Called while the first request is pending, so it must send nothing.
  void apply(rows.value[0])
  await applies[0].reject(new Error('网络异常'))
  expect({ applyCount: applies.length, error: actionError.value, isApplying: isApplying.value }).toEqual({
    applyCount: 1,
    error: '网络异常',
    isApplying: false,
  })

  void apply(rows.value[0])
  // Comparing all the arguments covers the request id too, which a retry has to repeat. The
  // revisions are those of the host's asset.
  expect(applies[1].args).toEqual(applies[0].args)
  expect(applies[1].args).toMatchObject([
    't1',
    { trial_id: 'c0', expected_source_revision: 3, expected_config_revision: 8 },
  ])
  expect(isApplying.value).toBe(true)
  await applies[1].resolve({})
  expect(isApplying.value).toBe(false)
  // A successful apply reads the batch again, and its applied state rules out applying a second
  // time.
  await details[1].resolve({ ...BATCH, apply: { status: 'applied' } })
  expect(canApplyCandidate(rows.value[0])).toBe(false)
})

it('says that a stop has failed for as long as the batch runs', async () => {
  const running = { ...BATCH, status: 'running' }
  const { cancel, actionError, send } = await openPanel(running)
  const stops = pendingCalls<TuningTask>()
  vi.spyOn(factorsApi, 'cancelTuning').mockImplementation(stops.request)
  void cancel()
  await stops.calls[0].reject(new Error('网络异常'))
  // An event that still says "running" must not wipe the message.
  send(running, { source_seq: 4 })
  await settle()
  expect(actionError.value).toBe('网络异常')

  void cancel()
  // The batch ends before the second failure arrives. There is nothing left to stop, so no message
  // remains.
  send({ ...BATCH, status: 'cancelled' }, { source_seq: 5 })
  await stops.calls[1].reject(new Error('网络异常'))
  expect(actionError.value).toBe('')
})

it('says that a stop has failed whose batch is no longer selected, also after the panel was left', async () => {
  const notify = vi.spyOn(toast, 'error').mockReturnValue()
  const { cancel, actionError, select, details, host } = await openPanel({ ...BATCH, status: 'running' })
  const stops = pendingCalls<TuningTask>()
  vi.spyOn(factorsApi, 'cancelTuning').mockImplementation(stops.request)
  void cancel()
  // The selection moves on while the stop is pending; its failure must still appear in the open
  // panel.
  select('t2')
  await details[1].resolve({ ...BATCH, id: 't2' })
  await stops.calls[0].reject(new Error('网络异常'))
  expect(actionError.value).toBe('网络异常')

  select('t1')
  // Answers the latest detail request, without counting how many were made before it.
  await details.at(-1)!.resolve({ ...BATCH, status: 'running' })
  void cancel()
  // With the panel inactive its own message would go unseen, so the failure has to come as a
  // toast.
  host.active = false
  await stops.calls[1].reject(new Error('网络异常'))
  expect(notify).toHaveBeenCalledOnce()
  host.active = true
  await settle()
  await details.at(-1)!.resolve({ ...BATCH, status: 'running' })
  void cancel()
  // The next asset has no batches, so the change of asset below leaves no detail request to
  // answer.
  vi.mocked(factorsApi.tunings).mockResolvedValue([])
  host.asset = { ...host.asset, id: 'other' }
  await settle()
  await stops.calls[2].reject(new Error('网络异常'))
  // Two of the three failures became toasts; the first was shown in the panel.
  expect(notify.mock.calls).toEqual(Array(2).fill(['停止调优“动量”：网络异常', undefined]))
})

it('reruns with the same request id after a failure, and with a new one after a success', async () => {
  const { rerun, reruns, select, details, busyAction } = await openPanel()
  void rerun()
  await reruns[0].reject(new Error('网络异常'))
  void rerun()
  // The failed rerun is repeated with equal arguments, request id included.
  expect(reruns[1].args).toEqual(reruns[0].args)
  await reruns[1].resolve({ ...BATCH, id: 't2' })
  await details[1].resolve({ ...BATCH, id: 't2' })

  // Goes back to the first batch, so that the last comparison differs in the request id alone.
  select('t1')
  await details[2].resolve(BATCH)
  expect(busyAction.value).toBe('')
  void rerun()
  expect(reruns[2].args).toEqual(['t1', expect.any(String)])
  expect(reruns[2].args).not.toEqual(reruns[0].args)
})

it('selects a rerun that was started before its panel closed, and shows it as under way until then', async () => {
  const left = await openPanel()
  void left.rerun()
  // Stops the panel's scope while its rerun is still pending.
  left.close()
  const { busyAction, selectedTaskId, tasks } = await openPanel()
  expect(busyAction.value).toBe('rerun')
  // The pending request belongs to the first panel, as the second one has call lists of its own.
  // Its answer must still reach the panel now open.
  await left.reruns[0].resolve({ ...BATCH, id: 't2' })
  expect({ busy: busyAction.value, selected: selectedTaskId.value, batches: tasks.value.length }).toEqual({
    busy: '',
    selected: 't2',
    batches: 2,
  })
})

// The first case answers with the expected run; each of the others contradicts the candidate in
// one field, and the run must then be refused.
it.each([
  [{}, 'r0'],
  [{ factor_id: 'other' }, ''],
  [{ parent_tuning_id: 't2' }, ''],
  [{ candidate_index: 1 }, ''],
])("shows a candidate's run only when it is confirmed: %j", async (changes, runId) => {
  const { drawer, rows, runs } = await openPanel()
  drawer.openCandidate(rows.value[0])
  await settle()
  await runs[0].resolve({ id: 'r0', factor_id: 'f', ...changes })
  expect(drawer.state.value).toMatchObject({ runId, status: runId ? '' : 'failed' })
})

it('waits for the run of a pending candidate, until the drawer closes', async () => {
  vi.useFakeTimers()
  // The candidate is still queued, so a missing run is no final failure yet.
  const { drawer, rows, runs } = await openPanel({ ...BATCH, candidates: [{ ...CANDIDATE, status: 'queued' }] })
  drawer.openCandidate(rows.value[0])
  await settle()
  await runs[0].reject(new Error('不存在'))
  expect(drawer.state.value).toMatchObject({ status: 'waiting', error: '不存在' })
  // The next attempt is due within a second and a half.
  await vi.advanceTimersByTimeAsync(1500)
  await runs[1].reject(new Error('不存在'))
  drawer.closeCandidate()
  // Closing the drawer has to end the attempts, so the count stays at two.
  await vi.advanceTimersByTimeAsync(5000)
  expect(runs).toHaveLength(2)
})
