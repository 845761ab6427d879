/*
 * Searches the workspace by path and the skills by name and description, ignoring case and outer
 * blanks in the query. Both functions collect all hits first and cut them to the limit last, which
 * is how they can tell whether the list was truncated.
 */
import { isWithin, nameOf, OFFICIAL_SKILLS, parentOf } from './paths'
import type { Workspace } from './workspace'

/**
 * Undefined texts are passed over, so a skill without a description can still match by name. An
 * empty query matches any text.
 */
const matches = (query: string, ...texts: (string | undefined)[]) =>
  texts.some((text) => text?.toLowerCase().includes(query.trim().toLowerCase()))

/** Hits in the name come before hits elsewhere in the path, shallow entries before deep ones. */
export function searchEntries(workspace: Workspace, query: string, limit: number) {
  // For "report", "a/report.md" ranks 0 + 2 = 2 and "report/x/y.md" ranks 100 + 3 = 103; the lower
  // rank comes first.
  const rank = (path: string) => (matches(query, nameOf(path)) ? 0 : 100) + path.split('/').length
  const found = workspace
    .pathsWithin('')
    .filter((path) => matches(query, path))
    .sort((a, b) => rank(a) - rank(b))
  return { entries: found.slice(0, limit).map((path) => workspace.describe(path)), truncated: found.length > limit }
}

export function searchSkills(workspace: Workspace, query: string, limit: number) {
  // More than three segments means that a skill has its own folder below one of the skill
  // directories, as in "Skills/CustomSkills/name/SKILL.md".
  const found = workspace
    .pathsWithin('Skills')
    .filter((path) => nameOf(path) === 'SKILL.md' && path.split('/').length > 3)
    .map((path) => ({
      source: isWithin(path, OFFICIAL_SKILLS) ? 'official_skill' : 'personal_skill',
      path,
      name: nameOf(parentOf(path)),
      description: /^description: *(.+)$/m.exec(workspace.textOf(path) ?? '')?.[1],
    }))
    .filter(({ name, description }) => matches(query, name, description))
  return { items: found.slice(0, limit), truncated: found.length > limit }
}
