const WORKSPACE_ROOT = ['home', 'yune', 'workspace']

const UNFIT = /[\\\u0000-\u001f\u007f]|^[a-z][a-z0-9+.-]*:/i

/** A tool's path relative to the user's workspace, or undefined when it points outside. */
export function workspaceRelativePath(path: unknown): string | undefined {
  if (typeof path !== 'string' || UNFIT.test(path)) return undefined
  const segments = path.split('/').filter((segment) => segment !== '' && segment !== '.')
  if (segments.includes('..')) return undefined
  if (path.startsWith('/')) {
    const root = segments.splice(0, WORKSPACE_ROOT.length)
    if (root.join('/') !== WORKSPACE_ROOT.join('/')) return undefined
  }
  return segments.join('/') || undefined
}
