/*
 * Reduces the service's workspace warnings to known codes with well-formed ids, and derives a code
 * from the message or paths.
 */
import { RUN_WARNINGS, type RunWarning } from '@/renderer/research/foundation/records/conversation-run'
import { isRecord } from '@/renderer/utils/values'
import { oneOf } from './values'

/**
 * The number has no leading zero: "a:workspace-warning:10" matches, "a:workspace-warning:0" does
 * not.
 */
const WARNING_ID = /^[^]+:workspace-warning:[1-9]\d*$/
const MAX_ID = 512

/** The service's warning text when it sends no code. */
const UNARCHIVED_FILES = '本轮在工作区根目录产生了未归档文件，请移入任务目录'

export function normalizeRunWarnings(list: unknown): RunWarning[] {
  const warnings = new Map<string, RunWarning>()
  for (const entry of Array.isArray(list) ? (list as unknown[]) : []) {
    if (!isRecord(entry)) continue
    const { id } = entry
    const code = oneOf(RUN_WARNINGS, entry.code)
    if (!code || typeof id !== 'string' || id.length > MAX_ID || !WARNING_ID.test(id)) continue
    // The first entry with an id wins and keeps its place in the list.
    if (!warnings.has(id)) warnings.set(id, { id, code })
  }
  return [...warnings.values()]
}

export function workspaceWarningCode({ code, message, paths }: Record<string, unknown>): RunWarning['code'] {
  // Paths count just when no code was sent; the exact message decides either way.
  const namesFiles = !code && Array.isArray(paths) && paths.some((path) => typeof path === 'string' && path !== '')
  return message === UNARCHIVED_FILES || namesFiles ? 'workspace_unarchived_files' : 'workspace_archive_failed'
}
