/*
 * Works out what a click selects in the file tree, and the flat order of rows that a Shift range
 * is cut from. Both functions leave their arguments unchanged: the caller passes the current
 * selection, the visible paths or the loaded pages, and gets new values back.
 */
import { valueAtPath, type DirectoryTrees } from './directory-pages'
import { isUnfinishedEntry, isVisibleWorkspaceEntry } from './path-rules'

export interface TreeSelection {
  selectedPaths: string[]
  focusedPath: string | null
  /** The fixed end of a range. */
  anchorPath: string | null
}

export interface SelectionModifiers {
  ctrlKey?: boolean
  metaKey?: boolean
  shiftKey?: boolean
}

export function applyTreeSelection(
  selection: TreeSelection,
  path: string,
  visibleOrder: readonly string[],
  { ctrlKey, metaKey, shiftKey }: SelectionModifiers,
): TreeSelection {
  const { selectedPaths, focusedPath, anchorPath } = selection
  const toggles = ctrlKey || metaKey

  if (shiftKey) {
    // An anchor that is no longer visible gives way to the focused path. If that is not visible
    // either, indexOf yields -1 and the click is handled as if Shift were not held.
    const anchor = anchorPath !== null && visibleOrder.includes(anchorPath) ? anchorPath : (focusedPath ?? path)
    const ends = [visibleOrder.indexOf(anchor), visibleOrder.indexOf(path)]
    if (!ends.includes(-1)) {
      // In the order a, b, c, d, with the anchor d and a click on b, the ends are 3 and 1, so the
      // slice from 1 to 4 gives b, c, d.
      const range = visibleOrder.slice(Math.min(...ends), Math.max(...ends) + 1)
      const paths = toggles ? [...new Set([...selectedPaths, ...range])] : range
      return { selectedPaths: paths, focusedPath: path, anchorPath: anchor }
    }
  }

  const others = selectedPaths.filter((selected) => selected !== path)
  const toggled = others.length < selectedPaths.length ? others : [...others, path]
  return { selectedPaths: toggles ? toggled : [path], focusedPath: path, anchorPath: path }
}

/** The paths that ranges and the arrow keys run over, in display order. */
export function visibleTreeOrder(trees: DirectoryTrees, expanded: readonly string[]): string[] {
  const expandedPaths = new Set(expanded)
  const walk = (directory: string): string[] =>
    (valueAtPath(trees, directory)?.entries ?? []).filter(isVisibleWorkspaceEntry).flatMap((entry) => {
      // An expanded directory whose page is not loaded passes this test too, but its walk is empty
      // and it adds only its own path.
      const descends = entry.type === 'directory' && expandedPaths.has(entry.path) && !isUnfinishedEntry(entry)
      return descends ? [entry.path, ...walk(entry.path)] : [entry.path]
    })
  return walk('')
}
