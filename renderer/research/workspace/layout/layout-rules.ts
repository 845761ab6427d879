/*
 * Holds the shape of a workbench layout, the limits on its lists and texts, and the checks that
 * turn unknown stored values into usable ones. Widths are clamped or replaced, while texts and
 * paths come back unchanged or as undefined, so a caller can drop what fails. Skill paths go
 * through one rename table, which serves both the rewriting and the test for built-in folders.
 */
import { isFiniteNumber } from '@/renderer/utils/values'
import type { NavigatorPane, PaneRatios } from '@/renderer/research/foundation/kit/dividers/pane-ratios'
import {
  clampWidth,
  NAVIGATOR_WIDTH_LIMITS,
  PANEL_WIDTH_LIMITS,
  type WidthLimits,
} from '@/renderer/research/foundation/kit/dividers/width-bounds'
import type { ResourceReference } from '@/renderer/research/foundation/records/resources'

/** How the user left the workbench of one conversation. */
export interface WorkbenchLayout<Tab extends ResourceReference = ResourceReference> {
  tabs: readonly Tab[]
  active_key: string | null
  open: boolean
  width: number
  /** Null while hidden. */
  navigator: 'both' | null
  navigator_width: number
  /** Older layouts have only this; pane ratios are derived from it. */
  navigator_split_ratio: number
  navigator_pane_ratios: PaneRatios
  navigator_collapsed: Record<NavigatorPane, boolean>
  expanded_paths: readonly string[]
  /** Keys of the tabs that the user closed, which the agent's updates must not open again. */
  suppressed_auto: readonly string[]
  manual_focus_run_id: string | null
}

export const WORKBENCH_LAYOUT_LIMITS = {
  tabs: 50,
  expandedPaths: 100,
  suppressedKeys: 200,
  suppressedKey: 2400,
  activeKey: 2200,
  id: 128,
  title: 200,
  language: 40,
  mime: 100,
  path: 2048,
}

export const DEFAULT_SPLIT_RATIO = 0.6

/**
 * A number outside the limits moves to the nearest one; a missing or non-numeric width becomes the
 * initial width.
 */
const storedWidth = (value: unknown, limits: WidthLimits) =>
  isFiniteNumber(value) ? clampWidth(value, limits) : limits.initial

export const clampPanelWidth = (value: unknown): number => storedWidth(value, PANEL_WIDTH_LIMITS)
export const clampNavigatorWidth = (value: unknown): number => storedWidth(value, NAVIGATOR_WIDTH_LIMITS)

/** Undefined when the value is not a short, single-line text. */
export function boundedText(value: unknown, max = WORKBENCH_LAYOUT_LIMITS.id): string | undefined {
  const isValid = typeof value === 'string' && value !== '' && value.length <= max
  return isValid && !/[\u0000-\u001f\u007f]/.test(value) ? value : undefined
}

export function safeRelativePath(value: unknown, allowEmpty = false): string | undefined {
  if (value === '' && allowEmpty) return ''
  const path = boundedText(value, WORKBENCH_LAYOUT_LIMITS.path)
  // Rejects absolute paths, backslashes, colons and `..` segments. Only whole segments count, so
  // `a..b/c` passes and `a/../c` does not.
  return path === undefined || /^\/|[\\:]/.test(path) || path.split('/').includes('..') ? undefined : path
}

const SKILL_FOLDER_RENAMES = new Map([
  ['velko-data', 'yune-data'],
  ['velko-factor', 'yune-factor'],
  ['velko-strategy', 'yune-strategy'],
])
/**
 * Matches only the folder directly below `Skills/YuneSkills/`; the same name elsewhere in a path
 * stays.
 */
const SKILL_FOLDER = /(?<=^Skills\/YuneSkills\/)[^/]+/

/**
 * A folder that is not in the table keeps its name, so migrating a path twice changes nothing
 * more.
 */
export const migrateSkillPath = (path: string): string =>
  path.replace(SKILL_FOLDER, (folder) => SKILL_FOLDER_RENAMES.get(folder) ?? folder)

/**
 * Flattening the map gives old and new names alike, so the answer is the same before and after
 * migration.
 */
export const isBuiltinSkillPath = (path: string): boolean =>
  [...SKILL_FOLDER_RENAMES].flat().includes(SKILL_FOLDER.exec(path)?.[0] ?? '')
