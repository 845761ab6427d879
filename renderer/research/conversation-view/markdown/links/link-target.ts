/** Answers and tool steps name workspace files under this folder. */
export const WORKSPACE_ROOT_PREFIX = '/home/yune/workspace/'

export const SCHEME = /^[a-z][a-z0-9+.-]*:/i
export const WEB_URL = /^https?:\/\//i
const NATIVE_SCHEME = /^(?:https?|mailto|tel|ircs?|xmpp):/i
/**
 * Control characters and the backslash, which URL parsers read as a slash in web addresses.
 */
const UNFIT_FOR_PATH = /[\u0000-\u001f\u007f\\]/

export type LinkTarget = { kind: 'blocked' } | { kind: 'native' } | { kind: 'file'; path: string }

const BLOCKED: LinkTarget = { kind: 'blocked' }
const NATIVE: LinkTarget = { kind: 'native' }

const isRelative = (path: string) =>
  path !== '' && !path.startsWith('/') && !UNFIT_FOR_PATH.test(path) && !SCHEME.test(path)

/** A normalized path: unlike a reference path it may name hidden files. */
const isWorkspaceRelativePath = (path: string): boolean =>
  isRelative(path) && path.split('/').every((segment) => !['', '.', '..'].includes(segment))

export const withoutQuery = (href: string): string => href.split(/[?#]/, 1)[0]

/** `sourcePath` is the markdown file that holds the link; without it, paths start at the workspace root. */
export function classifyLinkTarget(href: string, sourcePath?: string): LinkTarget {
  if (href === '' || UNFIT_FOR_PATH.test(href)) return BLOCKED
  // Fragments, queries and addresses without a scheme name no workspace file, so they are settled
  // before any path is decoded.
  if (/^(?:#|\?|\/\/)/.test(href)) return NATIVE
  if (SCHEME.test(href)) return NATIVE_SCHEME.test(href) ? NATIVE : BLOCKED

  let path: string | undefined
  try {
    // The query is cut off before decoding, so an encoded %3F or %23 stays part of the file name.
    // A malformed escape such as %zz throws.
    path = decodeURIComponent(withoutQuery(href))
  } catch {
    return BLOCKED
  }
  const isAbsolute = path.startsWith(WORKSPACE_ROOT_PREFIX)
  if (isAbsolute) path = path.slice(WORKSPACE_ROOT_PREFIX.length)
  else if (!sourcePath && path.startsWith('./')) path = path.slice(2)
  // The decoded path is tested again, because a%5cb shows its backslash only now.
  if (!isRelative(path)) return BLOCKED
  if (sourcePath && !isAbsolute) path = resolveAgainst(sourcePath, path)
  // Without a source file, dot segments are not resolved, and "%2e%2e/x" is blocked here.
  return path !== undefined && isWorkspaceRelativePath(path) ? { kind: 'file', path } : BLOCKED
}

function resolveAgainst(sourcePath: string, path: string): string | undefined {
  if (!isWorkspaceRelativePath(sourcePath)) return undefined
  // The file's own name comes off first. From a/b/c.md, "../../d.md" uses up both folders and
  // gives d.md; a third ".." finds none left and gives undefined.
  const segments = sourcePath.split('/').slice(0, -1)
  for (const segment of path.split('/')) {
    if (segment === '' || (segment === '..' && segments.length === 0)) return undefined
    if (segment === '..') segments.pop()
    else if (segment !== '.') segments.push(segment)
  }
  return segments.join('/')
}
