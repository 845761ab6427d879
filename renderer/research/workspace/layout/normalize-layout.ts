/*
 * Turns a stored layout of any accepted version into the current shape. The navigator is settled
 * first, since an unknown value there rejects the whole layout. Tabs are then migrated and
 * validated, and the active key is matched against those that remain. Other fields are clamped,
 * filtered or given defaults on their own, so one bad entry does not cost the rest.
 */
import { normalizePaneRatios, type PaneRatios } from '@/renderer/research/foundation/kit/dividers/pane-ratios'
import type { ResourceReference } from '@/renderer/research/foundation/records/resources'
import { assetKey } from '@/renderer/research/foundation/resource-rules'
import {
  boundedText,
  clampNavigatorWidth,
  clampPanelWidth,
  DEFAULT_SPLIT_RATIO,
  isBuiltinSkillPath,
  migrateSkillPath,
  safeRelativePath,
  WORKBENCH_LAYOUT_LIMITS as LIMITS,
  type WorkbenchLayout,
} from './layout-rules'
import { isFiniteNumber, isRecord } from '@/renderer/utils/values'
import { normalizeWorkbenchTab } from './normalize-tab'

const FILE_KEY_PREFIX = 'personal:file:'

/**
 * The cut comes before validation, so invalid entries use up places too. Anything but a list
 * counts as empty.
 */
const firstOf = (list: unknown, limit: number): unknown[] => (Array.isArray(list) ? list.slice(0, limit) : [])

/** Renaming a skill folder can turn two stored entries into the same one. */
const withoutMigrationDuplicates = <Item>(items: Item[], pathOf: (item: Item) => string) =>
  items.filter(
    (item, at) =>
      !isBuiltinSkillPath(pathOf(item)) || items.findIndex((other) => pathOf(other) === pathOf(item)) === at,
  )

function migrateTab(tab: unknown): unknown {
  // Only a file tab whose path is absent or equal to its id is rewritten. Setting both on a tab
  // where they differ would hide the mismatch from the validation that follows.
  if (!isRecord(tab) || tab.kind !== 'file' || typeof tab.id !== 'string' || (tab.path ?? tab.id) !== tab.id) return tab
  const path = migrateSkillPath(tab.id)
  return { ...tab, id: path, path }
}

function normalizeTabs(stored: unknown, version: number): ResourceReference[] {
  // Tabs are migrated before they are validated, and a rejected one becomes an empty list that
  // `flatMap` drops. Version 1 keeps file tabs only.
  const tabs = firstOf(stored, LIMITS.tabs)
    .flatMap((tab) => normalizeWorkbenchTab(migrateTab(tab)) ?? [])
    .filter(({ kind }) => version > 1 || kind === 'file')
  // Runs on migrated paths, where the first of two equal skill tabs stays. Repeated paths outside
  // the built-in skill folders are left alone.
  return withoutMigrationDuplicates(tabs, ({ path }) => path ?? '')
}

function normalizeActiveKey(stored: unknown, tabs: readonly ResourceReference[]): string | null {
  // The key gets the same folder rename as the tabs, or it would no longer match its own tab. A
  // key without a remaining tab gives null.
  let key = boundedText(stored, LIMITS.activeKey)
  if (key?.startsWith(FILE_KEY_PREFIX)) key = FILE_KEY_PREFIX + migrateSkillPath(key.slice(FILE_KEY_PREFIX.length))
  return tabs.map(assetKey).find((kept) => kept === key) ?? null
}

function paneRatios(stored: unknown, split: number): PaneRatios {
  const { files, factors, strategies } = isRecord(stored) ? stored : ({} as Record<string, unknown>)
  const isShare = (value: unknown): value is number => isFiniteNumber(value) && value >= 0
  // One bad share discards all three. The older split then stands in: 0.5 gives files 0.5 and the
  // other two panes 0.25 each.
  const isUsable = isShare(files) && isShare(factors) && isShare(strategies)
  return normalizePaneRatios(
    isUsable ? { files, factors, strategies } : { files: split, factors: (1 - split) / 2, strategies: (1 - split) / 2 },
  )
}

/** Which panes the stored navigator showed; undefined for a value that its version never wrote. */
function storedNavigator(value: unknown, version: number) {
  if (value === null) return null
  // `artifacts` is accepted before version 3 and `factors` from version 3 on, never both in one
  // version.
  if (value !== 'files' && value !== 'both' && value !== (version < 3 ? 'artifacts' : 'factors')) return undefined
  // Version 1 shows both panes whatever single pane it had stored.
  if (version === 1 || value === 'both') return 'both'
  return value === 'files' ? 'files' : 'factors'
}

/** Validates, bounds and migrates a stored layout. A bad tab or number is dropped or replaced, never fatal. */
export function normalizeWorkbenchLayout(state: unknown, version: number): WorkbenchLayout | undefined {
  if (!isRecord(state) || typeof state.open !== 'boolean') return undefined
  const navigator = storedNavigator(state.navigator, version)
  // Null means a hidden navigator and is valid, so only undefined may reject the layout.
  if (navigator === undefined) return undefined

  const { navigator_split_ratio: storedSplit } = state
  const split = isFiniteNumber(storedSplit) ? Math.min(1, Math.max(0, storedSplit)) : DEFAULT_SPLIT_RATIO
  const tabs = normalizeTabs(state.tabs, version)
  const collapsed = isRecord(state.navigator_collapsed) ? state.navigator_collapsed : {}
  const expanded = firstOf(state.expanded_paths, LIMITS.expandedPaths).flatMap(
    (path) => safeRelativePath(path, true) ?? [],
  )

  // A navigator that showed a single pane becomes `both` with the other pane collapsed:
  // `artifacts` in version 2 is read as `factors`, which collapses files. Strategies collapse only
  // by their own stored flag.
  return {
    tabs,
    active_key: normalizeActiveKey(state.active_key, tabs),
    open: state.open,
    width: clampPanelWidth(state.width),
    navigator: navigator && 'both',
    navigator_width: clampNavigatorWidth(state.navigator_width),
    navigator_split_ratio: split,
    navigator_pane_ratios: paneRatios(state.navigator_pane_ratios, split),
    navigator_collapsed: {
      files: navigator === 'factors' || collapsed.files === true,
      factors: navigator === 'files' || collapsed.factors === true,
      strategies: collapsed.strategies === true,
    },
    expanded_paths: withoutMigrationDuplicates(expanded.map(migrateSkillPath), (path) => path),
    suppressed_auto: firstOf(state.suppressed_auto, LIMITS.suppressedKeys).flatMap(
      (key) => boundedText(key, LIMITS.suppressedKey) ?? [],
    ),
    manual_focus_run_id: boundedText(state.manual_focus_run_id) ?? null,
  }
}
