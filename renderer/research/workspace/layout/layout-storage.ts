import type { PlainObject } from '@/renderer/research/foundation/records/plain-object'
import { isRecord } from '@/renderer/utils/values'
import { WORKBENCH_LAYOUT_LIMITS, type WorkbenchLayout } from './layout-rules'
import { normalizeWorkbenchLayout } from './normalize-layout'

const WORKBENCH_LAYOUT_KEY_PREFIX = 'yune-next.workbench.v1:'
const WORKBENCH_LAYOUT_VERSION = 3
/** A stored layout is rewritten on load when normalising changed one of these. */
const MIGRATED_FIELDS = [
  'navigator',
  'navigator_collapsed',
  'navigator_pane_ratios',
  'tabs',
  'expanded_paths',
  'active_key',
] as const

/** Layouts that local storage refused, and keys that it would not remove. */
const memoryLayouts = new Map<string, string>()
const clearedLayoutKeys = new Set<string>()

const workbenchLayoutKey = (userId: string, sessionId: string): string | undefined =>
  userId && sessionId
    ? `${WORKBENCH_LAYOUT_KEY_PREFIX}${encodeURIComponent(userId)}:${encodeURIComponent(sessionId)}`
    : undefined

function write(key: string, state: WorkbenchLayout): void {
  const text = JSON.stringify({ version: WORKBENCH_LAYOUT_VERSION, state })
  clearedLayoutKeys.delete(key)
  try {
    localStorage.setItem(key, text)
    memoryLayouts.delete(key)
  } catch {
    memoryLayouts.set(key, text)
  }
}

function read(key: string): PlainObject {
  try {
    const text = memoryLayouts.get(key) ?? localStorage.getItem(key)
    const record: unknown = text && text.length <= WORKBENCH_LAYOUT_LIMITS.storedText && JSON.parse(text)
    return isRecord(record) ? record : {}
  } catch {
    // An unreadable layout counts as none.
    return {}
  }
}

export function loadWorkbenchLayout(userId: string, sessionId: string): WorkbenchLayout | undefined {
  const key = workbenchLayoutKey(userId, sessionId)
  if (!key || clearedLayoutKeys.has(key)) return undefined
  const { version, state } = read(key)
  if ((version !== 1 && version !== 2 && version !== 3) || !isRecord(state)) return undefined
  const layout = normalizeWorkbenchLayout(state, version)
  if (!layout) return undefined
  const isChanged = MIGRATED_FIELDS.some((field) => JSON.stringify(state[field]) !== JSON.stringify(layout[field]))
  if (version < WORKBENCH_LAYOUT_VERSION || isChanged) write(key, layout)
  return layout
}

export function saveWorkbenchLayout(userId: string, sessionId: string, layout: WorkbenchLayout): void {
  const key = workbenchLayoutKey(userId, sessionId)
  const normalized = normalizeWorkbenchLayout(layout, WORKBENCH_LAYOUT_VERSION)
  if (key && normalized) write(key, normalized)
}

export function clearWorkbenchLayout(userId: string, sessionId: string): void {
  const key = workbenchLayoutKey(userId, sessionId)
  if (!key) return
  memoryLayouts.delete(key)
  try {
    localStorage.removeItem(key)
    clearedLayoutKeys.delete(key)
  } catch {
    clearedLayoutKeys.add(key)
  }
}
