import type { PlainObject } from '@/renderer/research/foundation/records/plain-object'
import { isRecord } from '@/renderer/utils/values'

// The layouts as they are stored. This part loads with the first page; the rules of a layout come with the workbench.

const WORKBENCH_LAYOUT_KEY_PREFIX = 'yune-next.workbench.v1:'
export const WORKBENCH_LAYOUT_VERSION = 3
const LONGEST_TEXT = 1_048_576

/** Layouts that local storage refused, and keys that it would not remove. */
const memoryLayouts = new Map<string, string>()
const clearedLayoutKeys = new Set<string>()

const workbenchLayoutKey = (userId: string, sessionId: string): string | undefined =>
  userId && sessionId
    ? `${WORKBENCH_LAYOUT_KEY_PREFIX}${encodeURIComponent(userId)}:${encodeURIComponent(sessionId)}`
    : undefined

function parse(key: string): PlainObject {
  try {
    const text = memoryLayouts.get(key) ?? localStorage.getItem(key)
    const record: unknown = text && text.length <= LONGEST_TEXT && JSON.parse(text)
    return isRecord(record) ? record : {}
  } catch {
    // An unreadable layout counts as none.
    return {}
  }
}

export function readStoredLayout(
  userId: string,
  sessionId: string,
): { version: number; state: PlainObject } | undefined {
  const key = workbenchLayoutKey(userId, sessionId)
  if (!key || clearedLayoutKeys.has(key)) return undefined
  const { version, state } = parse(key)
  return (version === 1 || version === 2 || version === 3) && isRecord(state) ? { version, state } : undefined
}

/** Whether the user left the workbench open; undefined when nothing is stored. */
export function wasWorkbenchOpen(userId: string, sessionId: string): boolean | undefined {
  const open = readStoredLayout(userId, sessionId)?.state.open
  return typeof open === 'boolean' ? open : undefined
}

export function writeStoredLayout(userId: string, sessionId: string, state: object): void {
  const key = workbenchLayoutKey(userId, sessionId)
  if (!key) return
  const text = JSON.stringify({ version: WORKBENCH_LAYOUT_VERSION, state })
  clearedLayoutKeys.delete(key)
  try {
    localStorage.setItem(key, text)
    memoryLayouts.delete(key)
  } catch {
    memoryLayouts.set(key, text)
  }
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
