/*
 * Builds keys for resources and decides, from the text alone, whether a path lies in a dated
 * artifact directory. Both paths must first pass as plain relative ones; the directory's shape and
 * date come next, the prefix and segments last.
 */
import type { ResourceReference } from './records/resources'

/** Identifies a workbench tab or an open resource. */
export const assetKey = ({ workspace_id, kind, id }: Pick<ResourceReference, 'workspace_id' | 'kind' | 'id'>): string =>
  `${workspace_id || 'personal'}:${kind}:${id}`

const isPlainRelativePath = (value: unknown): value is string =>
  typeof value === 'string' &&
  value.length <= 2048 &&
  !/^\/|[\\:]/.test(value) &&
  ![...value].some((character) => character < ' ' || character === '\x7f')

function isCalendarDate(date: string): boolean {
  const parsed = new Date(`${date}T00:00:00Z`)
  // 2026-02-30 either fails to parse or becomes 2026-03-02, which no longer starts with the input.
  // The NaN test comes first because toISOString throws on an invalid date.
  return !date.startsWith('0000') && !Number.isNaN(parsed.getTime()) && parsed.toISOString().startsWith(date)
}

/** True when `path` lies inside `taskDir`, which must be "artifacts/YYYY-MM-DD/name". */
export function isInArtifactTaskDir(taskDir: unknown, path: unknown): boolean {
  if (!isPlainRelativePath(taskDir) || !isPlainRelativePath(path)) return false
  const date = /^artifacts\/(\d{4}-\d{2}-\d{2})\/[^./][^/]*$/.exec(taskDir)?.[1]
  if (!date || !isCalendarDate(date)) return false
  return path.startsWith(`${taskDir}/`) && path.split('/').every((segment) => !['', '.', '..'].includes(segment))
}
