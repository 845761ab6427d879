import { markForUser } from '@/renderer/research/foundation/errors/user-text'
import type { WorkspaceDirectoryPage } from '@/renderer/research/foundation/records/workspace'

/** Directory path → everything loaded of that directory. */
export type DirectoryTrees = Record<string, WorkspaceDirectoryPage>

/** Without a prototype, because a directory may be named "constructor" or "__proto__". */
export const byPath = <Value>(): Record<string, Value> => Object.create(null) as Record<string, Value>

export function valueAtPath<Value>(record: Readonly<Record<string, Value>>, path: string): Value | undefined {
  // Read before the test, so that a reactive record tracks a key that it does not have yet.
  const value = record[path]
  return Object.hasOwn(record, path) ? value : undefined
}

export const nextPageOffset = (directory: WorkspaceDirectoryPage): number =>
  directory.next_offset ?? directory.entries.length

/** Joins the pages of one directory, given in ascending order of offset. */
export function mergeDirectoryPages(path: string, pages: readonly WorkspaceDirectoryPage[]): WorkspaceDirectoryPage {
  if (pages.length === 0 || pages.some((page) => page.path !== path)) {
    throw markForUser(new Error('目录读取结果归属不一致。'))
  }
  if (new Set(pages.map((page) => page.revision ?? null)).size > 1) {
    throw markForUser(new Error('目录在读取期间已变化，请刷新后重试。'))
  }
  const entries = new Map(pages.flatMap((page) => page.entries).map((entry) => [entry.path, entry]))
  return { ...pages[pages.length - 1], path, entries: [...entries.values()] }
}
