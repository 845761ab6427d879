import { computed, shallowReadonly, shallowRef } from 'vue'
import { notePress } from '@/renderer/utils/note-press'
import type { LiveLayout } from '../layout/use-workbench-layout'
import {
  isOfficialSkillPath,
  isProtectedWorkspacePath,
  isSameOrInside,
  isUnfinishedEntry,
  isUnwritableTargetDirectory,
  parentPath,
  pathAfter,
  pathPrefixes,
  targetDirectoryOf,
} from '../tree/path-rules'
import { useWorkspaceSearch } from '../tree/search/use-workspace-search'
import { applyTreeSelection, visibleTreeOrder, type TreeSelection } from '../tree/tree-selection'
import type { Directories } from './use-directories'

const only = (path: string | null): TreeSelection => ({
  selectedPaths: path ? [path] : [],
  focusedPath: path || null,
  anchorPath: path || null,
})

export type FileTree = ReturnType<typeof useFileTree>

/** What the file pane shows: the expanded directories or a search, and the selection in them. */
export function useFileTree(layout: LiveLayout, directories: Directories, isPanelOpen: () => boolean) {
  const search = useWorkspaceSearch(isPanelOpen)
  const selection = shallowRef(only(null))
  /** A new object asks the file pane to scroll to that row. */
  const revealed = shallowRef<{ path: string; takesFocus: boolean }>()
  /** All rows down to the one that the user has deleted last. Without a selection the arrow keys go on from there. */
  let rowsToDeleted: readonly string[] = []

  const visibleOrder = computed(() =>
    search.hasQuery
      ? visibleTreeOrder(search.tree.pages, search.tree.expanded)
      : visibleTreeOrder(directories.trees.value, layout.expanded_paths),
  )
  const entryOf = (path: string) => search.verified.get(path) ?? directories.listedEntry(path)
  const isDirectory = (path: string) => entryOf(path)?.type === 'directory'
  const isUnwritable = (path: string) => isUnwritableTargetDirectory(path, entryOf)
  const isExpanded = (path: string) => layout.expanded_paths.includes(path)

  function selectOnly(path: string | null): void {
    selection.value = only(path)
    rowsToDeleted = []
  }

  function currentDirectory(): string {
    const { focusedPath, selectedPaths } = selection.value
    return targetDirectoryOf(focusedPath ?? selectedPaths.at(0), isDirectory)
  }

  function expand(...paths: string[]): void {
    const added = paths.filter((path) => !isExpanded(path))
    if (added.length > 0) layout.expanded_paths = [...layout.expanded_paths, ...added]
  }

  /** A directory whose read failed is read again instead of collapsed. */
  function toggleDirectory(path: string): void {
    if (isExpanded(path) && !directories.hasError(path)) {
      layout.expanded_paths = layout.expanded_paths.filter((other) => other !== path)
      return
    }
    expand(path)
    void directories.loadDirectory(path)
  }

  /** Drops what is known of a directory that no longer exists. */
  function forgetDirectory(gone: string): void {
    const isGone = (path: string) => isSameOrInside(path, gone)
    Object.keys(directories.trees.value).filter(isGone).forEach(directories.forget)
    // Every change of the layout is stored at once, and thousands of files may go together.
    if (layout.expanded_paths.some(isGone))
      layout.expanded_paths = layout.expanded_paths.filter((path) => !isGone(path))
  }

  /** The selection follows a relocated path, and loses a deleted one. */
  function followPath(from: string, to?: string): void {
    forgetDirectory(from)
    const { selectedPaths, focusedPath, anchorPath } = selection.value
    const follow = (path: string | null) => (path === null ? null : (pathAfter(path, from, to) ?? null))
    selection.value = {
      selectedPaths: selectedPaths.map(follow).filter((path) => path !== null),
      focusedPath: follow(focusedPath),
      anchorPath: follow(anchorPath),
    }
  }

  async function revealFile(path: string): Promise<void> {
    const hasActed = notePress()
    layout.navigator = 'both'
    const ancestors = pathPrefixes(path).slice(0, -1)
    expand(...ancestors)
    selectOnly(path)
    await Promise.all(
      ancestors
        .filter((ancestor) => !directories.pageOf(ancestor))
        .map((ancestor) => directories.ensureDirectoryLoaded(ancestor)),
    )
    if (!hasActed()) revealed.value = { path, takesFocus: false }
  }

  /** Pages through the parent until it lists the path. */
  async function findListed(path: string): Promise<boolean> {
    const parent = parentPath(path)
    if (!directories.pageOf(parent) && !(await directories.ensureDirectoryLoaded(parent))) return false
    while (!directories.listedEntry(path)) {
      const page = directories.pageOf(parent)
      if (!page?.has_more || !(await directories.ensureDirectoryLoaded(parent, true))) return false
      if (directories.pageOf(parent)?.entries.length === page.entries.length) return false
    }
    return true
  }

  function showFilePane(): void {
    layout.navigator = 'both'
    layout.navigator_collapsed = { ...layout.navigator_collapsed, files: false }
  }

  /** Scrolls to the row and gives it the keyboard. */
  function showRow(path: string): void {
    revealed.value = { path, takesFocus: true }
  }

  /**
   * Ends silently, with the ancestors found so far expanded, when the directory does not exist. For a user who has moved on
   * it is only expanded.
   */
  async function revealDirectory(path: string): Promise<void> {
    const hasActed = notePress()
    search.close()
    showFilePane()
    for (const prefix of pathPrefixes(path)) {
      if (!(await findListed(prefix)) || !isDirectory(prefix)) return
      expand(prefix)
    }
    if (!hasActed()) selectOnly(path)
    await directories.ensureDirectoryLoaded(path)
    if (!hasActed()) showRow(path)
  }

  return {
    search,
    selection: shallowReadonly(selection),
    revealed: shallowReadonly(revealed),
    visibleOrder,
    entryOf,
    isDirectory,
    isUnwritable,
    isExpanded,
    currentDirectory,
    selectOnly,
    expand,
    toggleDirectory,
    forgetDirectory,
    followPath,
    showFilePane,
    revealFile,
    revealDirectory,
    selected: () => selection.value.selectedPaths,
    rowsToDeleted: () => rowsToDeleted,
    isUnfinished: (path: string) => isUnfinishedEntry(entryOf(path)),
    /** Protected or unwritable: it cannot be renamed, moved or deleted. */
    isLocked: (path: string) => isProtectedWorkspacePath(path) || isOfficialSkillPath(path) || isUnwritable(path),
    select(path: string, modifiers: MouseEvent | KeyboardEvent): void {
      selection.value = applyTreeSelection(selection.value, path, visibleOrder.value, modifiers)
    },
    selectAll(): void {
      selection.value = { ...selection.value, selectedPaths: [...visibleOrder.value] }
    },
    /** Before the first request: the row may go before the service has responded. */
    noteDeletion(path: string): void {
      rowsToDeleted = visibleOrder.value.slice(0, visibleOrder.value.indexOf(path) + 1)
    },
    /** Moves on to another row of the selection, which stays as it is. */
    focusSelected(path: string): void {
      selection.value = { ...selection.value, focusedPath: path }
    },
    showRow,
  }
}
