/**
 * Reads the page, conversation, draft and library item out of an href, and builds new hrefs by
 * changing one of them. The builders resolve their input against a placeholder origin, edit the
 * path and query, and return only path, query and hash, so a host in the input is lost. They ask
 * the parser for the current page or conversation before they touch the path, since the answer
 * depends on it. On the chat page the conversation id belongs in the path, on other pages in the
 * `session` query.
 */
export type ResearchPage = 'chat' | 'market' | 'profile' | 'factors' | 'strategies' | 'schedules'
export type LibraryPage = 'factors' | 'strategies'
type FactorView = (typeof FACTOR_VIEWS)[number]

/** The state encoded in the app's URL: the page, the conversation and, in a library, the open item. */
export interface ResearchUrlState {
  page: ResearchPage
  sessionId: string | null
  draftId: string | null
  /** The path is a conversation path with an invalid id. */
  invalidSessionPath: boolean
  /**
   * Left out, rather than null, when no item is open.
   */
  libraryId?: string
  factorView?: FactorView
  factorVersionId?: string
}

const FACTOR_VIEWS = ['code', 'analyses', 'history', 'versions', 'tuning'] as const
const CONTROL_CHARACTER = /[\u0000-\u001f\u007f-\u009f]/

/** A base for parsing relative URLs; it never appears in a result. */
export const PLACEHOLDER_ORIGIN = 'https://research.invalid'

/** Query parameters that older URLs used for the open item. */
const LEGACY_LIBRARY_QUERY_KEYS: Record<LibraryPage, string> = { factors: 'factor', strategies: 'strategy' }

/**
 * Gives exactly one slash at either end: `yune` becomes `/yune/` and a blank base `/`. Applying it
 * twice changes nothing, so builders can pass a normalised base on to each other.
 */
export const normalizeBasePath = (base?: string): string => `/${base?.trim() ?? ''}/`.replace(/\/+/g, '/')

export const toResearchUrl = (url: URL | string): URL => new URL(url, PLACEHOLDER_ORIGIN)

/** The path after the base: empty for the base itself, no value for a path outside it. */
export function pathAfterBase(path: string, base: string): string | null {
  // `/yune` is the base `/yune/` without its last slash. `/yunes` stays outside because the prefix
  // test includes that slash.
  if (base !== '/' && path === base.slice(0, -1)) return ''
  return path.startsWith(base) ? path.slice(base.length) : null
}

/** @public */
export const isResearchRootPath = (path: string): boolean => pathAfterBase(path, '/') === ''

/**
 * Only libraries are recognised by their first segment; the other pages need the whole path to
 * match. Unknown paths and those outside the base count as chat.
 */
function pageOfPath(relativePath: string | null): ResearchPage {
  const path = relativePath?.replace(/\/+$/, '') ?? ''
  if (path === 'market' || path === 'schedules') return path
  if (path === 'profile' || path === 'settings') return 'profile'
  const library = path.split('/', 1)[0]
  if (library === 'factors' || library === 'strategies') return library
  return path === 'strategy' ? 'strategies' : 'chat'
}

/** Decodes an id from a path, unless it could span more than one segment. */
export function decodeSingleSegment(text: string): string | null {
  const segment = text.replace(/\/$/, '')
  if (segment === '' || segment.includes('/')) return null
  try {
    const decoded = decodeURIComponent(segment)
    // Checked after decoding, because `a%2Fb` holds no slash until it becomes `a/b`.
    return /[/\\]/.test(decoded) || CONTROL_CHARACTER.test(decoded) ? null : decoded
  } catch {
    // Invalid percent-encoding.
    return null
  }
}

function sessionIdFromChatPath(relativePath: string): { sessionId: string | null; invalid: boolean } {
  // `chat` without an id is invalid, and so is `chat/`, whose empty segment decodes to null. Any
  // other path simply holds no conversation.
  if (relativePath === 'chat') return { sessionId: null, invalid: true }
  if (!relativePath.startsWith('chat/')) return { sessionId: null, invalid: false }
  const sessionId = decodeSingleSegment(relativePath.slice('chat/'.length))
  return { sessionId, invalid: sessionId === null }
}

/**
 * An empty value, as in `?draft=`, reads as no value.
 */
const queryValue = (url: URL, key: string): string | null => url.searchParams.get(key) || null

function factorViewOf(url: URL): FactorView | undefined {
  return FACTOR_VIEWS.find((view) => view === url.searchParams.get('factor_view'))
}

export function setOrDeleteQuery(url: URL, key: string, value: string | null): void {
  if (value === null) url.searchParams.delete(key)
  else url.searchParams.set(key, value)
}

function isOnPage(url: URL, base: string, page: ResearchPage): boolean {
  // Chat is excluded since it is also the answer for unknown paths, which must not be kept as if
  // they were chat pages.
  return page !== 'chat' && pageOfPath(pathAfterBase(url.pathname, base)) === page
}

export const relativeHref = (url: URL): string => url.pathname + url.search + url.hash

export function parseResearchUrl(href: URL | string, basePath?: string): ResearchUrlState {
  const url = toResearchUrl(href)
  const path = pathAfterBase(url.pathname, normalizeBasePath(basePath))
  const page = pageOfPath(path)
  const factorView = factorViewOf(url)
  const factorVersionId = queryValue(url, 'factor_version')
  const further = { ...(factorView && { factorView }), ...(factorVersionId && { factorVersionId }) }

  const inPath = page === 'chat' && path !== null ? sessionIdFromChatPath(path) : { sessionId: null, invalid: false }
  // The `session` query is not used as a substitute for a broken path, but a draft is still
  // reported.
  if (inPath.invalid) {
    return { page, sessionId: null, draftId: queryValue(url, 'draft'), invalidSessionPath: true, ...further }
  }
  // The path wins over the query. A draft counts only without a conversation, so
  // `/chat/abc/?draft=d1` gives `abc` and no draft.
  const sessionId = inPath.sessionId ?? queryValue(url, 'session')
  const libraryId = page === 'factors' || page === 'strategies' ? libraryItemOf(url, path ?? '', page) : null
  return {
    page,
    sessionId,
    draftId: sessionId === null ? queryValue(url, 'draft') : null,
    invalidSessionPath: false,
    ...(libraryId !== null && { libraryId }),
    ...further,
  }
}

function libraryItemOf(url: URL, path: string, library: LibraryPage): string | null {
  // The older query key is consulted only if nothing but slashes follows the library's name. An
  // item that cannot be decoded gives null instead.
  const item = path.startsWith(`${library}/`) ? path.slice(library.length + 1) : ''
  return item.replace(/\/+$/, '') === ''
    ? queryValue(url, LEGACY_LIBRARY_QUERY_KEYS[library])
    : decodeSingleSegment(item)
}

/** The current page with another conversation selected, or none. */
export function sessionUrl(href: URL | string, sessionId: string | null, basePath?: string): string {
  const url = toResearchUrl(href)
  const base = normalizeBasePath(basePath)
  const onChat = parseResearchUrl(url, base).page === 'chat'
  if (onChat) url.pathname = chatPath(base, sessionId)
  setOrDeleteQuery(url, 'session', onChat ? null : sessionId)
  url.searchParams.delete('draft')
  url.searchParams.delete('channel_id')
  return relativeHref(url)
}

const chatPath = (base: string, sessionId: string | null) =>
  sessionId === null ? base : `${base}chat/${encodeURIComponent(sessionId)}`

/** Another page with the same conversation selected. */
export function pageUrl(href: URL | string, page: ResearchPage, basePath?: string): string {
  const url = toResearchUrl(href)
  const base = normalizeBasePath(basePath)
  const { sessionId, invalidSessionPath } = parseResearchUrl(url, base)
  url.searchParams.delete('channel_id')
  // A selected conversation and a draft exclude each other.
  if (sessionId !== null) url.searchParams.delete('draft')
  if (page === 'chat') {
    url.pathname = chatPath(base, sessionId)
    url.searchParams.delete('session')
    return relativeHref(url)
  }
  // After an invalid path the id is null, so this removes a `session` that the parser ignored and
  // that would take effect on the new page.
  if (sessionId !== null || invalidSessionPath) setOrDeleteQuery(url, 'session', sessionId)
  // Already on the page, the path stays as it is, so `/factors/f1` keeps its open item.
  if (!isOnPage(url, base, page)) url.pathname = base + page
  return relativeHref(url)
}

/** A library, or one of its items, with the same conversation selected. */
export function libraryUrl(
  href: URL | string,
  library: LibraryPage,
  itemId?: string | null,
  basePath?: string,
): string {
  const base = normalizeBasePath(basePath)
  const url = toResearchUrl(pageUrl(href, library, base))
  // Set in any case, because `pageUrl` keeps the path of an item that is open in the same library.
  url.pathname = base + library + (itemId ? `/${encodeURIComponent(itemId)}` : '')
  // Left in place, the old key would reopen its item once the path names none.
  url.searchParams.delete(LEGACY_LIBRARY_QUERY_KEYS[library])
  return relativeHref(url)
}

/** The URL of a new, unsent conversation. */
export function draftUrl(href: URL | string, draftId: string, basePath?: string): string {
  const url = toResearchUrl(href)
  const base = normalizeBasePath(basePath)
  // Drops a conversation id from the path, which would outrank the draft; other pages keep their
  // path.
  if (parseResearchUrl(url, base).page === 'chat') url.pathname = base
  url.searchParams.delete('session')
  url.searchParams.set('draft', draftId)
  url.searchParams.delete('channel_id')
  return relativeHref(url)
}
