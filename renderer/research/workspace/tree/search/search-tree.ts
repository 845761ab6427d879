/*
 * Builds tree pages from search results by walking each result's path from the top down and adding
 * the verified entry of every step to its parent's page. The walk of a result ends at the first
 * step that fails a test, so nothing appears below an unconfirmed or hidden parent.
 */
import { byPath, type DirectoryTrees } from '../directory-pages'
import { isUnfinishedEntry, isVisibleWorkspaceEntry, parentPath, pathPrefixes } from '../path-rules'
import type { VerifiedEntries } from './verify-results'

export interface SearchTree {
  pages: DirectoryTrees
  expanded: string[]
}

/** The verified results in the service's order, with every directory on the way to them expanded. */
export function buildSearchTree(
  entries: readonly { path: string; type: string }[],
  verified: VerifiedEntries,
): SearchTree {
  const pages: DirectoryTrees = byPath()
  const pageOf = (path: string) => (pages[path] ??= { path, entries: [], has_more: false })
  pageOf('')

  for (const { path, type } of entries) {
    for (const prefix of pathPrefixes(path)) {
      const entry = verified.get(prefix)
      if (!entry || entry.type !== (prefix === path ? type : 'directory') || !isVisibleWorkspaceEntry(entry)) break
      const siblings = pageOf(parentPath(prefix)).entries
      // Results may share parents: "z/b/hit" and "z/hit" both pass "z", which must be listed once.
      if (!siblings.includes(entry)) siblings.push(entry)
      if (isUnfinishedEntry(entry)) break
      if (entry.type === 'directory') pageOf(prefix)
    }
  }
  return { pages, expanded: Object.keys(pages).filter(Boolean) }
}
