/*
 * Builds workspace entries and directory pages for tests, with defaults that the fields argument
 * can override.
 */
import type { WorkspaceDirectoryPage, WorkspaceEntry } from '@/renderer/research/foundation/records/workspace'

/**
 * For a/b.md the name is b.md. Without a slash lastIndexOf gives -1, so the slice starts at 0 and
 * keeps the whole path.
 */
export const file = (path: string, fields: Partial<WorkspaceEntry> = {}): WorkspaceEntry => ({
  path,
  name: path.slice(path.lastIndexOf('/') + 1),
  type: 'file',
  ...fields,
})

export const directory = (path: string, fields: Partial<WorkspaceEntry> = {}) =>
  file(path, { type: 'directory', ...fields })

export const page = (
  path: string,
  entries: WorkspaceEntry[],
  fields: Partial<WorkspaceDirectoryPage> = {},
): WorkspaceDirectoryPage => ({ path, entries, has_more: false, ...fields })
