import type { BusyAction } from './contract'
import { errorText, type BusyOptions, type SessionCore } from './core'

/** Allows one user action on the open session at a time. */
export function createBusyActions(core: SessionCore) {
  const { state } = core
  let holder = 0

  core.onReset(() => {
    holder++
    state.busyAction = ''
  })

  function takeBusyAction(name: BusyAction): () => void {
    const own = ++holder
    state.busyAction = name
    state.error = ''
    return () => {
      if (own === holder) state.busyAction = ''
    }
  }

  async function runBusyAction(
    name: BusyAction,
    action: () => Promise<unknown>,
    { full = true, rethrow = false }: BusyOptions = {},
  ): Promise<boolean> {
    if (state.busyAction) return false
    const release = takeBusyAction(name)
    const isCurrent = core.capture()
    core.operations.dropRefresh()
    try {
      await action()
      if (isCurrent()) {
        core.operations.dropRefresh()
        await core.operations.refresh(full)
      }
      return true
    } catch (error) {
      if (isCurrent()) state.error = errorText(error)
      if (rethrow) throw error
      return false
    } finally {
      release()
    }
  }

  return { takeBusyAction, runBusyAction }
}
