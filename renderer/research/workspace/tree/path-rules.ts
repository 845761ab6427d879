import type { WorkspaceEntry } from '@/renderer/research/foundation/records/workspace'

const SKILLS = 'Skills'
const CUSTOM_SKILLS = 'Skills/CustomSkills'
const OFFICIAL_SKILLS = 'Skills/YuneSkills'
const PROTECTED_PATHS = ['AGENTS.md', 'artifacts', 'knowledge', 'uploads', SKILLS, CUSTOM_SKILLS, OFFICIAL_SKILLS]
const HIDDEN_ROOTS = ['.state', '.local', '.yune', '.git']

/** A listed entry, an open document or a tab. */
type ReadOnlyMarks = { read_only?: boolean; source?: string } | null | undefined

export const isSameOrInside = (path: string, other: string): boolean => path === other || path.startsWith(`${other}/`)

/** Where a path is after `from` was relocated or, without a target, deleted: undefined when it has gone, too. */
export function pathAfter(path: string, from: string, to?: string): string | undefined {
  if (!isSameOrInside(path, from)) return path
  return to === undefined ? undefined : to + path.slice(from.length)
}

export const parentPath = (path: string): string => path.slice(0, Math.max(0, path.lastIndexOf('/')))

export const childPath = (parent: string, name: string): string => (parent ? `${parent}/${name}` : name)

/** From the top down, the path itself included and the root left out. */
export const pathPrefixes = (path: string): string[] =>
  path ? path.split('/').map((_, at, segments) => segments.slice(0, at + 1).join('/')) : []

const isSkillRootPath = (path: string): boolean => path === SKILLS || path === CUSTOM_SKILLS

export const isOfficialSkillPath = (path: string): boolean => isSameOrInside(path, OFFICIAL_SKILLS)

/** These cannot be renamed, moved or deleted; what lies inside them can. */
export const isProtectedWorkspacePath = (path: string): boolean => PROTECTED_PATHS.includes(path)

export const isReadOnlyWorkspacePath = (path: string, ...records: ReadOnlyMarks[]): boolean =>
  isOfficialSkillPath(path) ||
  records.some((record) => record?.read_only === true || record?.source === 'official_skill')

export const showsReadOnlyMark = (entry: WorkspaceEntry): boolean =>
  !isSkillRootPath(entry.path) && isReadOnlyWorkspacePath(entry.path, entry)

export const isUnfinishedEntry = (entry: WorkspaceEntry | null | undefined): boolean =>
  Boolean(entry?.incomplete || entry?.operation_pending)

export function isVisibleWorkspaceEntry({ path }: { path: string }): boolean {
  // Listings are not validated, and an entry without a path cannot be shown.
  if (typeof path !== 'string' || path === '') return false
  const segments = path.split('/')
  return !HIDDEN_ROOTS.includes(segments[0]) && !segments[segments.length - 1].startsWith('.')
}

export const isDraggableEntry = (entry: WorkspaceEntry): boolean =>
  entry.type !== 'unsupported' &&
  !showsReadOnlyMark(entry) &&
  !isProtectedWorkspacePath(entry.path) &&
  !isUnfinishedEntry(entry)

/** A read-only or unfinished directory closes everything inside it; a read-only skill root closes only itself. */
export function isUnwritableTargetDirectory(
  path: string,
  lookup: (path: string) => WorkspaceEntry | null | undefined,
): boolean {
  if (isSameOrInside(path, SKILLS) && !isSameOrInside(path, CUSTOM_SKILLS)) return true
  return ['', ...pathPrefixes(path)].some((prefix) => {
    const entry = lookup(prefix)
    if (isUnfinishedEntry(entry)) return true
    return (prefix === path || !isSkillRootPath(prefix)) && isReadOnlyWorkspacePath(prefix, entry)
  })
}

export function targetDirectoryOf(path: string | null | undefined, isDirectory: (path: string) => boolean): string {
  if (!path) return ''
  return isDirectory(path) ? path : parentPath(path)
}

/** The paths in the given order, without those that a directory of the list already covers. */
export function collapseNestedPaths(paths: readonly string[], order: readonly string[]): string[] {
  const distinct = new Set(paths.filter(Boolean))
  const positions = new Map(order.map((path, at) => [path, at]))
  const positionOf = (path: string) => positions.get(path) ?? order.length
  return [...distinct]
    .filter((path) => !pathPrefixes(parentPath(path)).some((prefix) => distinct.has(prefix)))
    .sort((a, b) => positionOf(a) - positionOf(b) || a.localeCompare(b))
}

export function isValidEntryName(name: string): boolean {
  const isForbidden = (character: string) => character === '/' || character === '\\' || character < ' '
  return !['', '.', '..'].includes(name.trim()) && ![...name].some(isForbidden)
}
