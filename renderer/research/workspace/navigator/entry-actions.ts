/*
 * Decides what opening or clicking a workspace entry does, by its state and type. A plain click
 * selects and then opens, and opening passes directories on to the toggle.
 */
import type { WorkspaceEntry } from '@/renderer/research/foundation/records/workspace'
import { isUnfinishedEntry } from '../tree/path-rules'
import type { WorkbenchModel } from '../use-workbench'

/** Among search results a directory leads back into the tree. */
export function toggleEntry({ tree }: WorkbenchModel, path: string): void {
  if (!tree.search.hasQuery) tree.toggleDirectory(path)
  else if (tree.isDirectory(path) && !tree.isUnfinished(path)) void tree.revealDirectory(path)
}

export function openEntry(model: WorkbenchModel, entry: WorkspaceEntry, pin = true): void {
  // Tested before the type, so that a half-copied directory is not expanded either.
  if (isUnfinishedEntry(entry)) model.status.show('此复制尚未完成，请使用原请求恢复。')
  else if (entry.type === 'directory') toggleEntry(model, entry.path)
  else if (entry.type === 'file') void model.openWorkspaceFile(entry.path, pin)
}

export function selectEntry(model: WorkbenchModel, entry: WorkspaceEntry, event: MouseEvent): void {
  model.tree.select(entry.path, event)
  // A click with a modifier only changes the selection. A plain one opens without pinning.
  if (entry.type !== 'unsupported' && !event.ctrlKey && !event.metaKey && !event.shiftKey)
    openEntry(model, entry, false)
}
