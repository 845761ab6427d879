import { onScopeDispose, shallowReactive } from 'vue'
import type { ExpectedRevisions } from '@/renderer/research/foundation/records/assets'
import { errorText } from '@/renderer/research/results/records/readers'

export type BusyAction = 'run' | 'restore' | 'version'
export type RestoreTarget = 'version' | 'run'

/** A restore whose outcome is not known yet. Only the very same request may follow it. */
export interface PendingRestore {
  target: RestoreTarget
  id: string
  request: ExpectedRevisions
}

export type ActionState = ReturnType<typeof useActionState>

export function useActionState() {
  const state = shallowReactive({
    busy: null as BusyAction | null,
    error: '',
    pendingRestore: null as PendingRestore | null,
    /** False once the document has closed or shows another asset: an action then stops at its next step. */
    isAlive: true,
    perform,
  })
  onScopeDispose(() => (state.isAlive = false))

  /** Runs one action at a time and shows its failure. */
  async function perform(action: BusyAction, work: () => Promise<void>): Promise<void> {
    if (state.busy) return
    state.busy = action
    state.error = ''
    try {
      await work()
    } catch (error) {
      state.error = errorText(error)
    } finally {
      state.busy = null
    }
  }

  return state
}
