import { onScopeDispose, shallowReactive, shallowRef, type ShallowRef } from 'vue'
import type { UploadRequest, WorkspaceUpload } from '@/renderer/research/foundation/records/uploads'
import type { WorkspaceOperation } from '@/renderer/research/foundation/records/workspace'
import { loginSignal } from '@/renderer/shell/auth/login-signal'
import { followKeptDrafts } from '../files/kept-drafts'
import { loadWorkbenchLayout, saveWorkbenchLayout } from '../layout/layout-storage'
import { tabsAfterPathGone, type Tab } from '../tabs/tab-rules'
import type { AwaitedFile } from './awaited-file'
import type { FileOperationState } from './operation-requests'

export interface WorkspaceUploadRow extends UploadRequest {
  status: 'preparing' | 'uploading' | 'ready' | 'uncertain'
  /** Whole percent. */
  progress: number
  upload_id?: string
  error?: string
  reference?: WorkspaceUpload['reference']
}

export interface Download extends Pick<AwaitedFile, 'request'> {
  /** False when it failed, which the user has been told. */
  isSaved: Promise<boolean>
}

/** A link's tab whose panel has closed before it was known what the link opens. */
interface LeftLookUp {
  tab: Tab
  isFront: boolean
  found: Promise<Tab>
}

/** How the panel on the screen follows the user's work, which may have begun in an earlier panel. */
export interface ShownPanel {
  sessionId: string
  /** Asks about unsaved tabs at or inside the path; false stops the operation. */
  confirmPath(path: string): Promise<boolean>
  /** The path was deleted or, with a target, relocated. */
  onPathGone(path: string, target?: string): void
  /** Each of these requests has deleted or relocated its path, and the directories may have changed. */
  updateTree(gone: readonly WorkspaceOperation[], directories: Iterable<string>): Promise<unknown>
  /** An upload has become this file. */
  onStored(path: string): void
}

/**
 * The uploads, the downloads, the file operation and the look-ups that the user has started. They belong to the login:
 * they go on when their panel closes, and the next panel shows them.
 */
export interface StartedWork {
  userId: string
  /** Aborted when the user signs out. */
  signal: AbortSignal
  uploads: WorkspaceUploadRow[]
  /** The one create, rename, move, copy or delete in progress. */
  operation: ShallowRef<FileOperationState | null>
  /** By their paths. */
  downloads: Map<string, Download>
  /** By conversation. */
  leftLookUps: Map<string, LeftLookUp[]>
  panel: ShownPanel
}

function followStoredTabs(userId: string, sessionId: string, path: string, target?: string): void {
  const layout = loadWorkbenchLayout(userId, sessionId)
  if (!layout) return
  const { tabs, activeKey } = tabsAfterPathGone(layout.tabs, layout.active_key, path, target)
  saveWorkbenchLayout(userId, sessionId, { ...layout, tabs, active_key: activeKey })
}

/** Stands in for a panel that has closed, whose stored tabs and unsaved drafts follow their files. */
const closedPanel = (userId: string, sessionId: string): ShownPanel => ({
  sessionId,
  confirmPath: async () => true,
  onPathGone(path, target) {
    followKeptDrafts(path, target)
    followStoredTabs(userId, sessionId, path, target)
  },
  updateTree: async () => undefined,
  onStored: () => undefined,
})

/** All conversations share one workspace: the shown one follows the path, and so does the one that began the work. */
export function followPath({ userId, panel }: StartedWork, beganIn: string, path: string, target?: string): void {
  panel.onPathGone(path, target)
  if (panel.sessionId !== beganIn) followStoredTabs(userId, beganIn, path, target)
}

let current: StartedWork | undefined

export function useStartedWork(userId: string, panel: ShownPanel): StartedWork {
  const signal = loginSignal()
  if (current?.signal !== signal)
    current = {
      userId,
      signal,
      uploads: shallowReactive([]),
      operation: shallowRef(null),
      downloads: new Map(),
      leftLookUps: new Map(),
      panel,
    }
  const work = current
  work.panel = panel
  onScopeDispose(() => {
    if (work.panel === panel) work.panel = closedPanel(userId, panel.sessionId)
    // It waits for the user, who has turned to something else.
    if (!work.operation.value?.busy) work.operation.value = null
    // The user has seen them.
    const { uploads } = work
    uploads.splice(0, uploads.length, ...uploads.filter(({ status }) => status !== 'ready'))
  })
  return work
}
