/*
 * Runs the user's commands on tuning batches, one at a time for each asset. Every command passes
 * through whileBusy, which writes its name and its failure into the work record for the host's
 * kind and asset; that record outlives this composable, so a remounted panel still sees a running
 * command. Cancel, rerun and apply go through runTuningAction, which follows the batch again
 * afterwards, while starting is left to the host's onTune. A rerun that finishes after its panel
 * has gone is parked in the record and picked up by the watcher.
 */
import { computed, onScopeDispose, watch, type Ref } from 'vue'
import { labelled, t } from '@/renderer/research/foundation/i18n'
import { commandOn, reasonOrUnknown, tellUnseen } from '@/renderer/research/foundation/unseen-failure'
import { errorText } from '@/renderer/research/results/records/readers'
import { loginSignal } from '@/renderer/shell/auth/login-signal'
import { isRowApplicable, type CandidateRow } from './candidate-rows'
import { isActiveTuning } from './records/snapshots'
import { tuningApiFor } from './tuning-api'
import { tuningWorkOf } from './tuning-work'
import type { TuningBatches, TuningHost } from './use-tuning-batches'

interface ActionHost extends TuningHost {
  disabled: boolean
  readOnly: boolean
  onTune?: (assetId: string) => unknown
}

/**
 * Any other action name is a candidate id, because apply passes row.id as its name.
 */
function commandName(action: string): string {
  if (action === 'start') return t('运行参数调优', '執行參數調優', 'Run parameter tuning')
  if (action === 'cancel') return t('停止调优', '停止調優', 'Stop tuning')
  if (action === 'rerun') return t('重新运行本次调优', '重新執行本次調優', 'Run this tuning again')
  return t('应用此参数', '套用此參數', 'Apply these parameters')
}

/** Start, stop, rerun and apply; one at a time. */
export function useTuningActions(host: ActionHost, batches: TuningBatches, rows: Readonly<Ref<CandidateRow[]>>) {
  const { assetId, task, selectedTaskId } = batches
  const api = () => tuningApiFor(host.kind)
  // Follows the host's current asset. Code that awaits must therefore keep the record it began
  // with, or its result would land on another asset.
  const work = computed(() => tuningWorkOf(host.kind, assetId.value))
  const busyAction = computed(() => work.value.busyAction)
  let isAlive = true
  onScopeDispose(() => {
    isAlive = false
    // The user has seen it.
    clearError()
  })

  // The failure of an action stays when the batch's events go on.
  watch(
    () => task.value && `${selectedTaskId.value}:${isActiveTuning(task.value)}`,
    (_, before) => before && clearError(),
  )
  function clearError(): void {
    work.value.error = ''
  }

  // The record is captured before the action starts, so the error and the end of the busy state
  // reach the asset that the command was for, even if the panel now shows another.
  async function whileBusy(name: string, action: (isShown: () => boolean) => unknown): Promise<void> {
    const started = work.value
    // Taken before the wait: when this login has ended by the time of the failure, no notice is
    // raised for it.
    const login = loginSignal()
    const command = commandOn(commandName(name), host.asset.title ?? '')
    const isShown = () => isAlive && work.value === started
    Object.assign(started, { busyAction: name, error: '' })
    try {
      await action(isShown)
    } catch (failure) {
      const reason = reasonOrUnknown(failure, errorText(failure))
      const isSeen = isShown() && host.active
      // A failure that was not on screen carries the command's name, since the user may read it
      // much later.
      started.error = isSeen ? reason : labelled(commandName(name), reason)
      if (!isSeen && !login.aborted) tellUnseen(command, failure, reason)
    } finally {
      started.busyAction = ''
    }
  }

  async function runTuningAction(
    name: string,
    action: (taskId: string, isShown: () => boolean) => Promise<unknown>,
  ): Promise<void> {
    // A second command is ignored while one is busy. host.disabled is not checked here, only in
    // isFree, so it holds back start and apply but not cancel and rerun.
    if (!task.value || busyAction.value || host.readOnly) return
    await whileBusy(name, async (isShown) => {
      await action(selectedTaskId.value, isShown)
      // batches describes the asset now shown, so it is followed only if that is still the one
      // acted on. A failed action never gets this far.
      if (isShown()) await batches.follow()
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
    runTuningAction('rerun', async (taskId, isShown) => {
      const started = work.value
      const key = `rerun:${taskId}`
      const batch = await api().rerunTuning(taskId, started.requestIdFor(key))
      // Dropped only after success: a failed rerun is retried under the same id, while the next
      // deliberate rerun of this batch gets a new one.
      started.requestIds.delete(key)
      if (isShown()) batches.addRerun(batch, taskId)
      else started.rerun = { batch, taskId }
    })
  // Collects a parked rerun. It runs immediately too, because the rerun may have arrived before
  // this panel was mounted.
  watch(
    () => work.value.rerun,
    (rerun) => {
      if (!rerun) return
      // Emptied before use so that the rerun is added once; the watcher then wakes with undefined
      // and returns.
      work.value.rerun = undefined
      batches.addRerun(rerun.batch, rerun.taskId)
      void batches.follow()
    },
    { immediate: true },
  )

  async function apply(row: CandidateRow): Promise<void> {
    if (!canApplyCandidate(row)) return
    await runTuningAction(row.id, async (taskId) => {
      const started = work.value
      // Both revisions are part of the request key. If the asset moves from revisions 4 and 7 to 4
      // and 8, the key changes and so does the request id, while a retry at 4 and 7 repeats the
      // old id. The key is kept after success.
      const { source_revision: source, config_revision: config } = host.asset
      started.isApplying = true
      try {
        await api().applyCandidate(taskId, row.id, {
          request_id: started.requestIdFor(`apply:${taskId}:${row.id}:${source}:${config}`),
          expected_source_revision: source,
          expected_config_revision: config,
        })
      } finally {
        started.isApplying = false
      }
    })
  }

  async function startTuning(): Promise<void> {
    // Needs no selected batch, hence whileBusy directly. The busy state lasts until whatever
    // onTune returns has settled.
    if (canStart.value) await whileBusy('start', () => host.onTune?.(assetId.value))
  }

  return {
    busyAction,
    actionError: computed(() => work.value.error),
    clearError,
    canStart,
    canApplyCandidate,
    cancel,
    rerun,
    apply,
    startTuning,
  }
}
