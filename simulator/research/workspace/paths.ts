/*
 * Holds the rules for workspace paths, which are relative, separated by slashes, and have '' as
 * their root. validPath admits a path from outside; the predicates then tell what may be done with
 * it and compare plain strings, so they rely on that form.
 */
import { Refusal } from '../refusal'

/** The absolute form in which tool steps name workspace files. */
export const WORKSPACE_ROOT = '/home/yune/workspace'
export const OFFICIAL_SKILLS = 'Skills/YuneSkills'
const PERSONAL_SKILLS = 'Skills/CustomSkills'
export const SYSTEM_DIRECTORIES = ['artifacts', 'knowledge', 'uploads', 'Skills', PERSONAL_SKILLS, OFFICIAL_SKILLS]

export const parentOf = (path: string) => path.slice(0, Math.max(0, path.lastIndexOf('/')))
export const nameOf = (path: string) => path.slice(path.lastIndexOf('/') + 1)
export const extensionOf = (path: string) => /\.([^./]+)$/.exec(path)?.[1].toLowerCase() ?? ''
/**
 * The added slash keeps "Skillset" from counting as part of "Skills".
 */
export const isWithin = (path: string, root: string) => root === '' || path === root || path.startsWith(`${root}/`)

export const isProtected = (path: string) => path === 'AGENTS.md' || SYSTEM_DIRECTORIES.includes(path)
/**
 * Covers the "Skills" directory itself as well as everything in it outside the personal skills.
 */
export const isReadOnly = (path: string) => isWithin(path, 'Skills') && !isWithin(path, PERSONAL_SKILLS)

export const isValidName = (name: string) => !['', '.', '..'].includes(name) && !/[\\/\p{Cc}]/u.test(name)

export function validPath(path: unknown): string {
  // Splitting '' yields one empty name, so the root is refused too, as are leading, trailing and
  // doubled slashes.
  if (typeof path === 'string' && path.length <= 2048 && path.split('/').every(isValidName)) return path
  throw new Refusal(422, 'INVALID_PATH')
}
