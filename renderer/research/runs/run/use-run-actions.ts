/*
 * Carries out stopping a run and exporting its report, and exposes their progress flags and one
 * shared error text. Both actions read the selection when they start and compare or check it again
 * when they finish, because the user may have moved on meanwhile. A stop continues on its own
 * after that, while an export is aborted.
 */
import { onScopeDispose, ref, watch, type Ref } from 'vue'
import type { ResearchRun } from '@/renderer/research/foundation/records/runs'
import { signInIdentityKey } from '@/renderer/research/foundation/sign-in-identity'
import { commandOn, tellUnseen } from '@/renderer/research/foundation/unseen-failure'
import { cloneJson, errorText, isActiveRunStatus } from '@/renderer/research/results/records/readers'
import { loginSignal } from '@/renderer/shell/auth/login-signal'
import { runApiFor, type RunKind } from './run-api'

interface Selection {
  kind: RunKind
  selectedRunId?: string
  active: boolean
}

interface ShownRun {
  run: Readonly<Ref<ResearchRun | undefined>>
  loading: Readonly<Ref<boolean>>
  merge(response: ResearchRun | undefined): void
}

/** The actions that the run panel carries out itself. `content` is the element whose width the report takes. */
export function useRunActions(selection: Selection, shown: ShownRun, content: Readonly<Ref<HTMLElement | null>>) {
  const cancelling = ref(false)
  const exporting = ref(false)
  const actionError = ref('')

  /** Aborts PDF exports, which draw the panel, when it is hidden or turns to another run. */
  let work = new AbortController()
  watch([() => selection.selectedRunId, () => selection.active], () => {
    work.abort()
    // An aborted controller cannot be reused, so later exports need a new one.
    work = new AbortController()
  })
  // The selection may still look active after disposal, so this flag records that nobody sees the
  // panel any more.
  let isShown = true
  onScopeDispose(() => {
    isShown = false
    work.abort()
  })

  watch(
    () => selection.selectedRunId,
    () => {
      // Lets the newly selected run be stopped while the request for the previous one is still
      // pending.
      cancelling.value = false
      actionError.value = ''
    },
  )

  const isRunActive = () => isActiveRunStatus(shown.run.value?.status)
  // Once the run has ended, it no longer matters that a stop seemed to fail.
  watch(isRunActive, () => (actionError.value = ''))

  async function cancelSelectedRun(): Promise<void> {
    // Copied before the await, since the selection can change while the request is under way.
    const { kind, selectedRunId: runId } = selection
    const run = shown.run.value
    if (!run || !runId || cancelling.value) return
    // Prefers the title field of the kind, such as factor_title, then the general title, then an
    // empty string.
    const command = commandOn(kind === 'factor' ? '取消分析' : '取消回测', run[`${kind}_title`] ?? run.title ?? '')
    const login = loginSignal()
    cancelling.value = true
    actionError.value = ''
    try {
      shown.merge(await runApiFor(kind).cancel(runId))
    } catch (error) {
      if (!isShown || !selection.active || runId !== selection.selectedRunId) {
        // The run may go on, at the user's cost.
        if (!login.aborted) tellUnseen(command, error, errorText(error))
      } else if (isRunActive()) actionError.value = errorText(error)
    } finally {
      // A late response for run A must not clear the flag that now belongs to run B.
      if (runId === selection.selectedRunId) cancelling.value = false
    }
  }

  async function exportRunPdf(): Promise<void> {
    if (!shown.run.value || shown.loading.value || exporting.value) return
    // Keeps the signal of this moment; the variable may hold a newer controller by the time the
    // export fails.
    const { signal } = work
    const request = {
      kind: selection.kind,
      runId: selection.selectedRunId ?? '',
      run: cloneJson(shown.run.value),
      capturedAt: Date.now(),
      panel: content.value,
      identityKey: signInIdentityKey(),
      signal,
    }
    exporting.value = true
    actionError.value = ''
    try {
      const { exportRunReport } = await import('../report/export-report')
      await exportRunReport(request)
    } catch (error) {
      if (!signal.aborted) actionError.value = errorText(error)
    } finally {
      // Reset even after an abort. Until the old export has settled, a new one is refused, also
      // for another run.
      exporting.value = false
    }
  }

  return { cancelling, exporting, actionError, cancelSelectedRun, exportRunPdf }
}
