import { until } from '@vueuse/core'
import { holdTexts } from '@/renderer/research/foundation/open-texts'
import { commandOn, tellUnseen } from '@/renderer/research/foundation/unseen-failure'
import { loginSignal } from '@/renderer/shell/auth/login-signal'
import { sentence, type SentenceName } from '../sentences'
import type { BusyAction } from './contract'
import { errorText, isRefused, type SessionCore } from './core'
import { conversationShowing, wayTo } from './on-screen'
import type { Refreshing } from './refreshing'
import { busyActions, forgetFailures } from './state'

/** Marks a conversation as busy until the returned function is called, or another action takes over. */
export function holdBusy(conversationId: string, name: BusyAction): () => void {
  const action = { name }
  busyActions.set(conversationId, action)
  // The service may have begun long before its response comes.
  conversationShowing(conversationId)?.refreshing.scheduleRefresh()
  return () => {
    if (busyActions.get(conversationId) === action) busyActions.delete(conversationId)
  }
}

/** Reloads a conversation that a request has changed, if it is on the screen by now. */
export async function showChange(conversationId: string, full = true): Promise<void> {
  const shown = conversationShowing(conversationId)
  if (!shown) return
  const { state, derived } = shown.core
  shown.refreshing.dropRefresh()
  if (state.session) return shown.refreshing.refresh(full, false)
  // What is being loaded may be from before the change. One failure is no reason for a notice here, either.
  for (let attempt = 0; attempt < 2 && derived.sessionUnavailable; attempt++) {
    if (conversationShowing(conversationId) === shown) await shown.opening.open(conversationId)
  }
}

interface BusyOptions {
  /** Of the conversation that it is about; by default the open one. */
  title?: string
  /** How to reload the session afterwards. */
  full?: boolean
  rethrow?: boolean
  /** It does not wait for what the conversation is busy with, whose response may be slow. */
  isUrgent?: boolean
  /** True once the conversation shows the result, also after a response that was lost. */
  isDone?: () => boolean
  /** True when the caller shows why the action failed, so that the conversation need not say it too. */
  isTold?: () => boolean
}

export type BusyActions = ReturnType<typeof createBusyActions>

/** Allows one user action on the open session at a time. */
export function createBusyActions(core: SessionCore, refreshing: Refreshing) {
  const { state, derived } = core

  /** True when the action succeeded; false when it failed or had to wait for another one. */
  async function runBusyAction(
    name: BusyAction,
    /** What a notice calls it once its conversation has been left. */
    command: SentenceName,
    action: () => Promise<unknown>,
    options: BusyOptions = {},
  ): Promise<boolean> {
    const { full = true, rethrow = false, isUrgent = false, isDone, isTold = () => false } = options
    const title = options.title ?? state.session?.title ?? ''
    const isBusy = derived.busyAction !== ''
    if (isBusy && !isUrgent) return false
    const { conversationId } = core
    const way = wayTo(state.composerSessionId, state.draftId)
    const login = loginSignal()
    const release = isBusy ? () => {} : holdBusy(conversationId, name)
    forgetFailures(state)
    refreshing.dropRefresh()
    try {
      await action()
      await showChange(conversationId, full)
      return true
    } catch (error) {
      const text = errorText(error)
      const shown = conversationShowing(conversationId)?.core
      if (!isTold() && shown?.page.isShown()) shown.state.error = text
      else if (!isTold() && !login.aborted) tellUnseen(commandOn(sentence(command), title), error, text, way)
      if (isDone && !isRefused(error) && core.conversationId === conversationId) void forgetOnceDone(text, isDone)
      // It may have been carried out all the same.
      void holdTexts(conversationShowing(conversationId)?.refreshing.refresh(full, false))
      if (rethrow) throw error
      return false
    } finally {
      release()
    }
  }

  async function forgetOnceDone(text: string, isDone: () => boolean): Promise<void> {
    const isOpen = core.captureSession()
    await until(() => state.error !== text || !isOpen() || isDone()).toBe(true, { flush: 'pre' })
    if (isOpen() && state.error === text) state.error = ''
  }

  return { runBusyAction }
}
