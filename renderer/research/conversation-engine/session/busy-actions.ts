import type { BusyAction } from './contract'
import { coreShowing, errorText, type BusyOptions, type SessionCore } from './core'
import { busyActions } from './state'

/** Marks a conversation as busy until the returned function is called, or another action takes over. */
export function holdBusy(conversationId: string, name: BusyAction): () => void {
  const action = { name }
  busyActions.set(conversationId, action)
  return () => {
    if (busyActions.get(conversationId) === action) busyActions.delete(conversationId)
  }
}

/** Reloads a conversation that a request has changed, if it is on the screen by now. */
export async function showChange(conversationId: string, full = true): Promise<void> {
  const core = coreShowing(conversationId)
  if (!core) return
  core.operations.dropRefresh()
  if (core.state.session) await core.operations.refresh(full)
  // Its responses may be from before the change.
  else if (core.state.composerSessionId) await core.operations.open(conversationId)
}

/** Allows one user action on the open session at a time. */
export function createBusyActions(core: SessionCore) {
  const { state, derived } = core

  async function runBusyAction(
    name: BusyAction,
    action: () => Promise<unknown>,
    { full = true, rethrow = false }: BusyOptions = {},
  ): Promise<boolean> {
    if (derived.busyAction) return false
    const { conversationId } = core
    const release = holdBusy(conversationId, name)
    state.error = ''
    core.operations.dropRefresh()
    try {
      await action()
      await showChange(conversationId, full)
      return true
    } catch (error) {
      const shown = coreShowing(conversationId)
      if (shown) shown.state.error = errorText(error)
      if (rethrow) throw error
      return false
    } finally {
      release()
    }
  }

  return { runBusyAction }
}
