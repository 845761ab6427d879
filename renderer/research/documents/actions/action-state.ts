import { onScopeDispose, shallowReactive } from 'vue'
import { t } from '@/renderer/research/foundation/i18n'
import type { ExpectedRevisions, ResearchAssetKind } from '@/renderer/research/foundation/records/assets'
import { commandOn, reasonOrUnknown, tellUnseen } from '@/renderer/research/foundation/unseen-failure'
import { errorText } from '@/renderer/research/results/records/readers'
import { loginSignal } from '@/renderer/shell/auth/login-signal'

/** "apply": the service writes a tuning's parameters into the document. */
export type BusyAction = 'run' | 'restore' | 'version' | 'apply'
export type RestoreTarget = 'version' | 'run'

/** A restore whose outcome is not known yet. Only the very same request may follow it. */
export interface PendingRestore {
  target: RestoreTarget
  id: string
  request: ExpectedRevisions
}

export type ActionState = ReturnType<typeof useActionState>

export function commandName(action: BusyAction, kind: ResearchAssetKind): string {
  if (action === 'version') return t('保存为版本', '儲存為版本', 'Save as version')
  if (action !== 'run') return t('恢复', '復原', 'Restore')
  return kind === 'factor' ? t('运行分析', '執行分析', 'Run analysis') : t('运行回测', '執行回測', 'Run backtest')
}

/** `titleOf` says which document a failure belongs to that comes while the document is closed or not on screen. */
export function useActionState(kind: ResearchAssetKind, titleOf: () => string, isOnScreen = () => true) {
  const state = shallowReactive({
    busy: null as BusyAction | null,
    error: '',
    /** Repeats the action that failed. */
    retry: undefined as (() => unknown) | undefined,
    pendingRestore: null as PendingRestore | null,
    /** False once the document has closed or shows another asset: an action then stops at its next step. */
    isAlive: true,
    perform,
    fail,
  })
  onScopeDispose(() => (state.isAlive = false))

  /** An empty text ends an earlier failure. */
  function fail(error: string, retry?: () => unknown): void {
    Object.assign(state, { error, retry })
  }

  /** Runs one action at a time and shows its failure. */
  async function perform(action: BusyAction, work: () => Promise<void>): Promise<void> {
    if (state.busy) return
    const [title, login] = [titleOf(), loginSignal()]
    state.busy = action
    fail('')
    try {
      await work()
    } catch (error) {
      fail(reasonOrUnknown(error, errorText(error)), () => perform(action, work))
      if ((state.isAlive && isOnScreen()) || login.aborted) return
      // A restore adds to the service's error what can be done in the document.
      const cause = (error as Error).cause ?? error
      tellUnseen(commandOn(commandName(action, kind), title), cause, errorText(cause))
    } finally {
      state.busy = null
    }
  }

  return state
}
