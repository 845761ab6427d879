/*
 * Loads and saves the layout of one user's session, normalising it in both directions so that a
 * caller's layout meets the same rules as a stored one. Loading also writes a migrated layout
 * back, so the next load finds the current form.
 */
import type { WorkbenchLayout } from './layout-rules'
import { normalizeWorkbenchLayout } from './normalize-layout'
import { readStoredLayout, WORKBENCH_LAYOUT_VERSION, writeStoredLayout } from './stored-layouts'

/** A stored layout is rewritten on load when normalising changed one of these. */
const MIGRATED_FIELDS = [
  'navigator',
  'navigator_collapsed',
  'navigator_pane_ratios',
  'tabs',
  'expanded_paths',
  'active_key',
] as const

export function loadWorkbenchLayout(userId: string, sessionId: string): WorkbenchLayout | undefined {
  const stored = readStoredLayout(userId, sessionId)
  if (!stored) return undefined
  const { version, state } = stored
  const layout = normalizeWorkbenchLayout(state, version)
  if (!layout) return undefined
  // Normalising builds new lists and records, so they are compared as JSON rather than by
  // identity.
  const isChanged = MIGRATED_FIELDS.some((field) => JSON.stringify(state[field]) !== JSON.stringify(layout[field]))
  if (version < WORKBENCH_LAYOUT_VERSION || isChanged) writeStoredLayout(userId, sessionId, layout)
  return layout
}

export function saveWorkbenchLayout(userId: string, sessionId: string, layout: WorkbenchLayout): void {
  const normalized = normalizeWorkbenchLayout(layout, WORKBENCH_LAYOUT_VERSION)
  if (normalized) writeStoredLayout(userId, sessionId, normalized)
}
