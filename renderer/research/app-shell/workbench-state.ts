import { inject, provide, shallowReactive, type InjectionKey } from 'vue'
import type { InlineReference } from '@/renderer/research/conversation-engine/references/inline-reference'
import type { ResearchActivity } from '@/renderer/research/conversation-view/activities/research-activities'
import type { ToolPreview } from '@/renderer/research/conversation-view/steps/step-paths'
import type { ResourceReference, ResourceTask, ResourceUpdate } from '@/renderer/research/foundation/records/resources'
import type { AssetReference, WorkspaceReference } from '@/renderer/research/foundation/records/sessions'
import type { ExecutingState } from '@/renderer/research/workspace/feed/run-activity'

/** What the conversation, its panels and the composer ask of the workbench. Failures go to the page's notice. */
export interface WorkbenchLink {
  openFileInWorkbench(path: string): void
  openAssetReference(reference: AssetReference): void
  openInlineReference(reference: InlineReference): void
  openToolPreviewInWorkbench(preview: ToolPreview): void
  /** The research jobs of the open session. Reactive. */
  readonly researchActivities: readonly ResearchActivity[]
}

const WORKBENCH_LINK: InjectionKey<WorkbenchLink> = Symbol('workbench-link')

export const provideWorkbenchLink = (link: WorkbenchLink): void => provide(WORKBENCH_LINK, link)

export const useWorkbenchLink = (): WorkbenchLink => inject(WORKBENCH_LINK)!

/** The operations that the mounted workbench exposes. */
export interface WorkbenchView {
  openResource(descriptor: ResourceReference): unknown
  /** Opens the tab at once, and rejects when the look-up of what it shows fails. */
  openLookedUp(tab: ResourceReference, lookUp: () => Promise<ResourceReference>): Promise<void>
  openWorkspaceFile(path: string): unknown
  openWorkspaceReference(reference: WorkspaceReference): unknown
  openToolPreview(preview: ToolPreview): unknown
  invalidateWorkspace(paths: readonly string[]): void
  guardLeave(forTrading?: boolean): Promise<boolean>
}

/** Workbench state that outlives its view. */
export interface WorkbenchMemory {
  open: boolean
  /** Stays true during the closing motion. */
  mounted: boolean
  width: number
  /** What the agent's runs have produced, newest last. */
  updates: readonly ResourceUpdate[]
  tasks: readonly ResourceTask[]
  /** Runs whose workbench the user has closed: their later results do not open it again. */
  dismissedRuns: readonly string[]
}

const closed = () => ({
  open: false,
  mounted: false,
  updates: [],
  tasks: [],
  closedSessionId: null,
  executingState: null,
})

export type WorkbenchState = ReturnType<typeof createWorkbenchState>

export function createWorkbenchState() {
  const state = shallowReactive<WorkbenchMemory>({ ...closed(), width: 580, dismissedRuns: [] })

  function dismissRun(runId: string | null | undefined): void {
    if (runId && !state.dismissedRuns.includes(runId)) state.dismissedRuns = [...state.dismissedRuns, runId]
  }

  return Object.assign(state, {
    /** The conversation whose workbench the user has closed. */
    closedSessionId: null as string | null,
    executingState: null as ExecutingState | null,
    /** Set while the workbench is mounted. */
    view: null as WorkbenchView | null,
    show: () => void Object.assign(state, { open: true, mounted: true }),
    /** The user closed it, so the active run does not open it again. */
    closeWorkbench(sessionId: string, activeRunId: string | undefined): void {
      Object.assign(state, { open: false, closedSessionId: sessionId })
      dismissRun(activeRunId)
    },
    dismissRun,
    /** Called when leaving the conversation. */
    close: () => void Object.assign(state, closed()),
    capture: (): WorkbenchMemory => {
      const { open, mounted, width, updates, tasks, dismissedRuns } = state
      // On the return these are no news, and must not displace the tab that the user left in front.
      const seen = updates.map((update) => ({ ...update, live: false }))
      return { open, mounted, width, updates: seen, tasks, dismissedRuns }
    },
    restore: (memory: WorkbenchMemory) => void Object.assign(state, memory),
  })
}
