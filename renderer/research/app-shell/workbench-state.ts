import { shallowReactive } from 'vue'

/** Workbench state that outlives its view. */
export interface WorkbenchMemory {
  open: boolean
  /** Stays mounted while hidden. */
  mounted: boolean
  width: number
  /** What the agent's runs have produced, newest last. */
  updates: readonly object[]
  tasks: readonly object[]
  /** Runs whose workbench the user has closed: their later results do not open it again. */
  dismissedRuns: readonly string[]
}

const closed = () => ({ open: false, mounted: false, updates: [], tasks: [] })

export type WorkbenchState = ReturnType<typeof createWorkbenchState>

export function createWorkbenchState() {
  const state = shallowReactive<WorkbenchMemory>({ ...closed(), width: 580, dismissedRuns: [] })
  return Object.assign(state, {
    /** Called when leaving the conversation. */
    close: () => void Object.assign(state, closed()),
    capture: (): WorkbenchMemory => {
      const { open, mounted, width, updates, tasks, dismissedRuns } = state
      return { open, mounted, width, updates, tasks, dismissedRuns }
    },
    restore: (memory: WorkbenchMemory) => void Object.assign(state, memory),
  })
}
