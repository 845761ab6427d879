/*
 * Takes the polling through three requests on a fake clock: one with jobs, one that fails and one
 * with the finished job. The spies replace the endpoint methods, so the real dynamic imports still
 * run.
 */
import { expect, onTestFinished, test, vi } from 'vitest'
import { effectScope } from 'vue'
import { factorsApi } from '@/renderer/research/foundation/endpoints/factors-api'
import { strategiesApi } from '@/renderer/research/foundation/endpoints/strategies-api'
import { useResearchActivities } from './use-research-activities'

/**
 * The defaults match the mounted session `s1` and its active run `r1`.
 */
const job = (id: string, status: string, session_id = 's1', chat_run_id = 'r1') => ({
  id,
  status,
  strategy_id: 'st',
  strategy_title: '双均线',
  origin: { session_id, chat_run_id },
})
const jobs = (...runs: object[]) => ({ runs, tunings: [] }) as never

test('a job of the active run is reported once; a failed request keeps its jobs; polling ends with the page', async () => {
  vi.useFakeTimers()
  onTestFinished(() => void vi.useRealTimers())
  vi.spyOn(factorsApi, 'sessionAnalyses').mockResolvedValue(jobs())
  const backtests = vi
    .spyOn(strategiesApi, 'sessionBacktests')
    .mockResolvedValueOnce(jobs(job('b1', 'running'), job('foreign', 'running', 's2'), job('b0', 'failed', 's1', 'r0')))
    .mockRejectedValueOnce(new Error('down'))
    .mockResolvedValue(jobs(job('b1', 'completed')))
  const onNew = vi.fn()
  const scope = effectScope()
  const activities = scope.run(() =>
    useResearchActivities(
      () => 'u',
      () => 's1',
      () => 'r1',
      onNew,
    ),
  )!
  const statuses = () => activities.value.map(({ id, status }) => `${id} ${status}`)

  const waitForPoll = async () => {
    await vi.advanceTimersByTimeAsync(5000)
    // The module with the requests is imported in real time.
    await vi.dynamicImportSettled()
  }

  await vi.dynamicImportSettled()
  await waitForPoll()
  // The second request has failed by now, so these jobs come from the first. The `foreign` job is
  // left out because its session is `s2`.
  expect(statuses()).toEqual(['b1 running', 'b0 failed'])
  await waitForPoll()
  // A successful response replaces the list, so `b0` is gone.
  expect(statuses()).toEqual(['b1 completed'])
  const reference = { kind: 'strategy', id: 'st', strategy_id: 'st', workspace_id: 'personal', title: '双均线' }
  // `b0` belongs to `r0`, which is not active, and `b1` is not reported again when it completes.
  expect(onNew).toHaveBeenCalledExactlyOnceWith({ ...reference, run_id: 'b1', view_tab: 'analyses' }, 'r1')

  scope.stop()
  // Long enough for two idle delays, so a poller that was still running would have made a fourth
  // request.
  await vi.advanceTimersByTimeAsync(30_000)
  expect(backtests).toHaveBeenCalledTimes(3)
})
