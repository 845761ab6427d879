import { onScopeDispose, watch } from 'vue'
import { workspaceApi } from '@/renderer/research/foundation/endpoints/workspace-api'
import { taskFiles } from './feed/resource-feed'
import { isEdited } from './files/file-document'
import type { FileDocuments } from './files/use-file-documents'
import type { FileSaves } from './files/use-file-saves'
import type { LiveLayout } from './layout/use-workbench-layout'
import type { Directories } from './navigator/use-directories'
import type { FileTree } from './navigator/use-file-tree'
import { filePathOf } from './tabs/tab-rules'
import { parentPath, pathPrefixes } from './tree/path-rules'
import { WorkspaceTreeReconciler } from './tree/reconciler'
import { useRevisionTick } from './use-revision-tick'
import type { WorkbenchProps } from './workbench-props'

export interface WorkspaceSyncOptions {
  props: WorkbenchProps
  layout: LiveLayout
  directories: Directories
  tree: FileTree
  files: FileDocuments
  saves: FileSaves
  /** The user's operation on several files runs. It reads the directories that it has changed itself. */
  isOperating(): boolean
}

/** Loads the restored tree and tabs, and keeps them in step with a workspace that the agent and others change. */
export function useWorkspaceSync({
  props,
  layout,
  directories,
  tree,
  files,
  saves,
  isOperating,
}: WorkspaceSyncOptions) {
  const shownDirectories = () => [...new Set(['', ...layout.expanded_paths])]
  const openPaths = () => layout.tabs.flatMap((tab) => filePathOf(tab) ?? [])

  /** A file in a new folder appears only once the nearest listing above it is read again. */
  function directoriesAbove(path: string): string[] {
    const unlisted = pathPrefixes(path).filter((prefix) => !directories.listedEntry(prefix))
    return [parentPath(path), ...unlisted.map(parentPath).filter(directories.pageOf)]
  }

  /** Reads the given paths' directories and documents again; without paths, every shown directory. */
  function invalidateWorkspace(paths: readonly string[] = []): void {
    tree.search.retry()
    const stale = paths.length > 0 ? paths.flatMap(directoriesAbove) : shownDirectories()
    for (const directory of new Set(stale)) void directories.loadDirectory(directory)
    for (const path of paths) if (files.get(path)) void files.refresh(path)
  }

  function reconcileWorkspace(): void {
    invalidateWorkspace()
    for (const path of [...files.documents.keys()]) void files.refresh(path)
  }

  /** The user's reload, which also ends the comparison with the agent's change. */
  async function reloadFile(path: string): Promise<void> {
    const file = files.get(path)
    if (file?.unconfirmed) return props.executing ? undefined : files.settleProposal(path)
    if (file) file.diff = undefined
    await files.reload(path)
  }

  const reconciler = new WorkspaceTreeReconciler({
    getDirectories: () =>
      shownDirectories()
        .filter((path) => path === '' || directories.pageOf(path))
        .map((path) => ({ path, revision: directories.pageOf(path)?.revision })),
    check: workspaceApi.treeRevisions,
    active: () => !!props.open && !document.hidden,
    refresh: (path) => directories.loadDirectory(path),
    onMissing: (paths) => paths.forEach(tree.forgetDirectory),
  })
  onScopeDispose(() => reconciler.dispose())

  useRevisionTick(
    () => !!props.executing || directories.directoriesToRepeat().length > 0,
    () => {
      if (!props.open) return
      // A long listing that changes while it is read would fail.
      if (!isOperating()) {
        for (const path of directories.directoriesToRepeat()) void directories.loadDirectory(path)
        void reconciler.reconcile()
      }
      if (!props.executing) void files.checkOpenFileRevisions(openPaths())
    },
  )

  watch(
    () => props.executing,
    (isExecuting) => {
      if (isExecuting) return
      reconcileWorkspace()
      for (const [path, document] of files.documents) if (isEdited(document)) saves.scheduleAutosave(path)
    },
    // After the updates that came with the end of the run.
    { flush: 'post' },
  )
  // A failed or cancelled run never confirms its proposals. It may also end while it waits for the user.
  watch(
    [() => props.executing, () => props.activeRunId],
    ([isExecuting]) => {
      if (!isExecuting) for (const path of files.documents.keys()) void files.settleProposal(path)
    },
    { flush: 'post' },
  )
  watch(() => props.refreshVersion, reconcileWorkspace)
  watch(
    () => props.tasks,
    (tasks = []) => {
      const paths = tasks.flatMap(taskFiles).map(({ path }) => path)
      if (paths.length > 0) invalidateWorkspace(paths)
    },
  )

  invalidateWorkspace()
  openPaths().forEach(files.open)

  return { invalidateWorkspace, reconcileWorkspace, reloadFile }
}
