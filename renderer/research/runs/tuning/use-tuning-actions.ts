import { computed, onScopeDispose, ref, watch, type Ref } from 'vue'
import { labelled, t } from '@/renderer/research/foundation/i18n'
import { randomUuid } from '@/renderer/research/foundation/random-uuid'
import { errorText } from '@/renderer/research/results/records/readers'
import { loginSignal } from '@/renderer/shell/auth/login-signal'
import { toast } from '@/renderer/ui/overlays/toast'
import { isRowApplicable, type CandidateRow } from './candidate-rows'
import { isActiveTuning } from './records/snapshots'
import { tuningApiFor } from './tuning-api'
import type { TuningBatches, TuningHost } from './use-tuning-batches'

interface ActionHost extends TuningHost {
  disabled: boolean
  readOnly: boolean
  onAssetUpdated?: () => unknown
  onTune?: (assetId: string) => unknown
}

/** Start, stop, rerun and apply; one at a time. */
export function useTuningActions(host: ActionHost, batches: TuningBatches, rows: Readonly<Ref<CandidateRow[]>>) {
  const { assetId, task, selectedTaskId } = batches
  const api = () => tuningApiFor(host.kind)
  /** "start", "cancel", "rerun", or the id of the candidate that is being applied. */
  const busyAction = ref('')
  /** Unlike a failed read, it stays when the batch's events go on. */
  const actionError = ref('')
  watch([selectedTaskId, () => isActiveTuning(task.value)], () => (actionError.value = ''))

  /** Aborted when the panel turns to another asset or goes away. */
  let ownership = new AbortController()
  watch([() => host.kind, assetId], () => {
    ownership.abort()
    ownership = new AbortController()
    busyAction.value = ''
    actionError.value = ''
  })
  onScopeDispose(() => ownership.abort())

  /** A retry carries the id of the request that failed, so the service never carries it out twice. */
  const requestIds = new Map<string, string>()
  function requestIdFor(key: string): string {
    const id = requestIds.get(key) ?? randomUuid()
    requestIds.set(key, id)
    return id
  }

  async function whileBusy(name: string, action: (signal: AbortSignal) => unknown): Promise<void> {
    const { signal } = ownership
    const login = loginSignal()
    busyAction.value = name
    actionError.value = ''
    try {
      await action(signal)
    } catch (failure) {
      if (!signal.aborted) actionError.value = errorText(failure)
      else if (!login.aborted) toast.error(labelled(t('参数调优', '參數調優', 'Parameter tuning'), errorText(failure)))
    } finally {
      if (!signal.aborted) busyAction.value = ''
    }
  }

  async function runTuningAction(
    name: string,
    action: (taskId: string, signal: AbortSignal) => Promise<unknown>,
  ): Promise<void> {
    if (!task.value || busyAction.value || host.readOnly) return
    await whileBusy(name, async (signal) => {
      await action(selectedTaskId.value, signal)
      if (!signal.aborted) await batches.follow()
    })
  }

  const isFree = computed(() => host.active && !host.disabled && !host.readOnly && !busyAction.value)
  const canStart = computed(() => isFree.value && host.onTune !== undefined)
  const canApplyCandidate = (row: CandidateRow) =>
    isFree.value && !!task.value && isRowApplicable(host.kind, task.value, rows.value, row)

  const cancel = () =>
    runTuningAction('cancel', async (taskId) => {
      try {
        await api().cancelTuning(taskId)
      } catch (failure) {
        // The batch may have ended before the response failed. Of one that has been left, that is not known.
        if (taskId !== selectedTaskId.value || isActiveTuning(task.value)) throw failure
      }
    })

  const rerun = () =>
    runTuningAction('rerun', async (taskId, signal) => {
      const key = `rerun:${taskId}`
      const batch = await api().rerunTuning(taskId, requestIdFor(key))
      requestIds.delete(key)
      if (!signal.aborted) batches.addRerun(batch, taskId)
    })

  async function apply(row: CandidateRow): Promise<void> {
    if (!canApplyCandidate(row)) return
    await runTuningAction(row.id, async (taskId, signal) => {
      const { source_revision: source, config_revision: config } = host.asset
      await api().applyCandidate(taskId, row.id, {
        request_id: requestIdFor(`apply:${taskId}:${row.id}:${source}:${config}`),
        expected_source_revision: source,
        expected_config_revision: config,
      })
      if (!signal.aborted) await host.onAssetUpdated?.()
    })
  }

  async function startTuning(): Promise<void> {
    if (canStart.value) await whileBusy('start', () => host.onTune?.(assetId.value))
  }

  return { busyAction, actionError, canStart, canApplyCandidate, cancel, rerun, apply, startTuning }
}
