/*
 * Tracks which candidate the drawer has open and which run it may show. A strategy row hands over
 * its run id at once, while a factor row goes through the watcher, which calls confirmRun and
 * publishes the run id only after the fetched detail matches the row, the factor and the batch. A
 * failed confirmation ends as failed or schedules another attempt by raising a counter that the
 * watcher also observes. Changing the kind, asset, batch, active flag or sign-in closes the
 * drawer.
 */
import { computed, ref, watch, type Ref } from 'vue'
import { factorsApi } from '@/renderer/research/foundation/endpoints/factors-api'
import type { FactorAnalysis } from '@/renderer/research/foundation/records/runs'
import { signInIdentityKey, useSignInChange } from '@/renderer/research/foundation/sign-in-identity'
import { errorText } from '@/renderer/research/results/records/readers'
import type { CandidateRow } from './candidate-rows'
import { isTerminalState } from './records/candidates'
import type { TuningBatches, TuningHost } from './use-tuning-batches'

const RETRY_MS = 1500

/**
 * A strategy row needs its run, because nothing later fills in the run id. A factor row may open
 * without one and wait for it.
 */
export const isOpenable = (kind: TuningHost['kind'], row: CandidateRow): boolean =>
  row.id !== '' && (kind === 'factor' || row.run !== '')

/**
 * Fields the run leaves out count as matching: without a batch id it takes the expected taskId,
 * and without candidate_index it takes the row's own index. With row.index 3, both "3" and a
 * missing index pass, while 2 fails.
 */
function isRunOfCandidate(run: FactorAnalysis, row: CandidateRow, factorId: string, taskId: string): boolean {
  const batchId = run.tuning_id || run.tuning_task_id || run.parent_tuning_id || taskId
  return (
    run.id === row.run &&
    run.factor_id === factorId &&
    batchId === taskId &&
    Number(run.candidate_index ?? row.index) === row.index
  )
}

/** Which candidate's run the drawer shows. A factor's run is shown only once it is confirmed to be that candidate's. */
export function useCandidateDrawer(
  host: TuningHost,
  { assetId, selectedTaskId, task }: Pick<TuningBatches, 'assetId' | 'selectedTaskId' | 'task'>,
  rows: Readonly<Ref<CandidateRow[]>>,
  onClose: () => void,
) {
  const candidateId = ref('')
  const runId = ref('')
  const status = ref<'' | 'waiting' | 'loading' | 'failed'>('')
  const error = ref('')
  const retries = ref(0)
  // Looked up in the live rows by id, so a refreshed row brings its new run and state along. It is
  // undefined when the row has gone, although the drawer still counts as open.
  const candidate = computed(() =>
    candidateId.value ? rows.value.find(({ id }) => id === candidateId.value) : undefined,
  )

  function openCandidate(row: CandidateRow): void {
    if (!host.active || !isOpenable(host.kind, row)) return
    candidateId.value = row.id
    if (host.kind === 'strategy') runId.value = row.run
  }

  function closeCandidate(): void {
    candidateId.value = ''
    runId.value = ''
    error.value = ''
    status.value = ''
    onClose()
  }
  watch([() => host.kind, () => host.active, assetId, selectedTaskId], closeCandidate)
  useSignInChange(closeCandidate)

  async function confirmRun(row: CandidateRow, signal: AbortSignal): Promise<void> {
    const identityKey = signInIdentityKey()
    // An answer is dropped when the attempt was aborted or when the sign-in changed while the
    // request was under way.
    const isCurrent = () => !signal.aborted && signInIdentityKey() === identityKey
    try {
      const run = await factorsApi.runDetail(row.run, signal)
      if (!isCurrent()) return
      if (!isRunOfCandidate(run, row, assetId.value, selectedTaskId.value))
        throw new Error('候选运行详情与当前因子、批次或组合不匹配。')
      runId.value = row.run
      status.value = ''
    } catch (failure) {
      if (!isCurrent()) return
      error.value = errorText(failure)
      // The run of a candidate that is still pending may simply not exist yet.
      status.value = isTerminalState((candidate.value ?? row).state) ? 'failed' : 'waiting'
      if (status.value === 'failed') return
      // Raising the counter wakes the watcher below, which starts a whole new attempt.
      const timer = setTimeout(() => retries.value++, RETRY_MS)
      // Without this, a closed drawer or a newer attempt would still be followed by the old
      // timer's retry.
      signal.addEventListener('abort', () => clearTimeout(timer))
    }
  }

  // Each change of candidate, run, batch event number or retry count first aborts the attempt
  // before it, so at most one confirmation is current.
  watch([candidateId, () => candidate.value?.run, () => task.value?.event_seq, retries], (_now, _before, onCleanup) => {
    const row = candidate.value
    // A run that is already confirmed stays on screen, so further batch events do not send the
    // drawer back to loading.
    if (host.kind !== 'factor' || !candidateId.value || (row?.run && row.run === runId.value)) return
    runId.value = ''
    error.value = ''
    status.value = row?.run ? 'loading' : 'waiting'
    if (!row?.run) return
    const attempt = new AbortController()
    onCleanup(() => attempt.abort())
    void confirmRun(row, attempt.signal)
  })

  const state = computed(() => ({
    open: candidateId.value !== '',
    candidate: candidate.value,
    runId: runId.value,
    status: status.value,
    error: error.value,
  }))
  return { state, openCandidate, closeCandidate, retry: () => retries.value++ }
}

export type CandidateDrawerState = ReturnType<typeof useCandidateDrawer>['state']['value']
