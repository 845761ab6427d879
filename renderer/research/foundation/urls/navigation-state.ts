/*
 * Splits a research URL into a visible address and a navigation entry, and joins the two again on
 * reading. A navigation writes the entry into the history state first, then copies it to a
 * per-window map and to session storage under the same id. On reading, the history entry decides
 * which copy belongs to it. If there is a location adapter, both directions go through it and no
 * entry is made.
 */
import { getLocationAdapter } from '../embedding'
import { randomUuid } from '../random-uuid'
import { isRecord } from '@/renderer/utils/values'
import { PLACEHOLDER_ORIGIN, relativeHref } from './research-url'

// Inside the client the router holds the whole URL. Without it, the selection is kept in the history entry and in
// session storage instead of the address bar.

const MANAGED_NAVIGATION_PARAMETERS = [
  'session',
  'draft',
  'factor',
  'run',
  'factor_view',
  'factor_version',
  'tuning_id',
  'strategy',
  'strategy_run',
  'strategy_view',
  'strategy_tuning_id',
]

const STATE_KEY = '__yuneNavigationStateV1'
const ORIGINAL_STATE_KEY = '__yuneNavigationOriginalStateV1'
const STORAGE_PREFIX = 'yune:navigation:v1:'

type Parameter = [key: string, value: string]

export interface ResearchNavigationEntry {
  version: 1
  entryId: string
  path: string
  /** Entries are not bound to a user: always null, and always pending. */
  owner: string | null
  pending: boolean
  parameters: Parameter[]
}

/**
 * Held weakly by window, so the copies do not keep a closed window alive.
 */
const rememberedEntries = new WeakMap<Window, Map<string, ResearchNavigationEntry>>()

const storageKeyOf = (entryId: string) => `${STORAGE_PREFIX}entry:${entryId}`
const isManaged = (key: unknown) => MANAGED_NAVIGATION_PARAMETERS.includes(key as string)
const managedParametersOf = (url: URL) => [...url.searchParams].filter(([key]) => isManaged(key))

/**
 * History state and storage can hold anything, so the value is rebuilt field by field. A wrong
 * version, an empty id or a non-boolean `pending` rejects the whole entry, whereas a bad parameter
 * pair is merely dropped.
 */
function acceptEntry(value: unknown): ResearchNavigationEntry | null {
  if (!isRecord(value) || value.version !== 1) return null
  const { entryId, path, owner, pending } = value
  if (typeof entryId !== 'string' || !entryId || typeof path !== 'string' || typeof pending !== 'boolean') return null
  if (owner !== null && typeof owner !== 'string') return null
  const parameters = (Array.isArray(value.parameters) ? value.parameters : [])
    .filter((pair) => Array.isArray(pair) && pair.length === 2 && isManaged(pair[0]) && typeof pair[1] === 'string')
    .map(([key, text]): Parameter => [key, text])
  return { version: 1, entryId, path, owner, pending, parameters }
}

/** The query's raw segments without the managed ones, so that their encoding stays as it was. */
const visibleSegmentsOf = (url: URL): string[] =>
  url.search
    .slice(1)
    .split('&')
    .filter((segment) => {
      // Parsing decodes the key, so `%66actor=abc` is recognised as `factor`. An empty segment, as
      // in `a=1&&b=2`, has no key and is left out.
      const [key] = new URLSearchParams(segment).keys()
      return key !== undefined && !isManaged(key) && key !== 'channel_id'
    })

const withQuery = (url: URL, segments: string[]) =>
  url.pathname + (segments.length ? `?${segments.join('&')}` : '') + url.hash

function readStoredEntry(view: Window, entryId: string): ResearchNavigationEntry | null {
  try {
    return acceptEntry(JSON.parse(view.sessionStorage.getItem(storageKeyOf(entryId)) ?? 'null'))
  } catch {
    // The history entry alone will do.
    return null
  }
}

export function readNavigationEntry(view: Window): ResearchNavigationEntry | null {
  const state: unknown = view.history.state
  const entry = isRecord(state) ? acceptEntry(state[STATE_KEY]) : null
  if (!entry) return null
  // The copy in memory is tried before the stored one. Both id and path must match, or a selection
  // made on another path would appear here.
  const copy = [rememberedEntries.get(view)?.get(entry.entryId), readStoredEntry(view, entry.entryId)].find(
    (stored) => stored?.entryId === entry.entryId && stored.path === entry.path,
  )
  if (!copy) return entry
  // The copy's parameters fill in only when the history entry has none; the two lists are never
  // merged.
  const { parameters } = entry.parameters.length > 0 ? entry : copy
  return { ...entry, owner: copy.owner, pending: copy.pending, parameters }
}

function storeNavigationEntry(view: Window, entry: ResearchNavigationEntry): void {
  const entries = rememberedEntries.get(view) ?? new Map<string, ResearchNavigationEntry>()
  // Cloned so that later changes to the caller's entry cannot reach the remembered one.
  rememberedEntries.set(view, entries.set(entry.entryId, structuredClone(entry)))
  try {
    view.sessionStorage.setItem(storageKeyOf(entry.entryId), JSON.stringify(entry))
  } catch {
    // The copy in memory lasts until the page is reloaded.
  }
}

export function navigateResearchUrl(
  address: URL | string,
  mode: 'push' | 'replace',
  state?: unknown,
  view: Window = window,
): void {
  const adapter = getLocationAdapter()
  if (adapter) return adapter.write(relativeHref(new URL(address, adapter.href())), mode === 'replace')

  const url = new URL(address, view.location?.href || PLACEHOLDER_ORIGIN)
  // Replacing keeps the current id, so the stored copy is overwritten. A push takes a new id,
  // which leaves the earlier entry's selection intact for going back.
  const entryId = (mode === 'replace' && readNavigationEntry(view)?.entryId) || randomUuid()
  const entry: ResearchNavigationEntry = {
    version: 1,
    entryId,
    path: url.pathname,
    owner: null,
    pending: true,
    parameters: managedParametersOf(url),
  }
  // Only `undefined` keeps the present state; an explicit null is a state of its own.
  const previous: unknown = state === undefined ? view.history.state : state
  // The entry needs an object to sit in. Fields of an existing object are kept beside it, and any
  // other state, such as the string 'earlier', moves under its own key.
  const next = {
    ...(isRecord(previous) ? previous : { [ORIGINAL_STATE_KEY]: previous ?? null }),
    [STATE_KEY]: entry,
  }
  view.history[mode === 'replace' ? 'replaceState' : 'pushState'](next, '', withQuery(url, visibleSegmentsOf(url)))
  storeNavigationEntry(view, entry)
}

/** The absolute URL with the selection put back. What the address bar still shows wins, key by key. */
export function currentResearchHref(view: Window = window): string {
  const adapter = getLocationAdapter()
  if (adapter) return adapter.href()

  const url = new URL(view.location.href)
  const entry = readNavigationEntry(view)
  const stored = entry?.pending && entry.owner === null ? entry.parameters : []
  // With `?factor=b` in the address bar and `factor=a`, `run=r1` stored, the result is
  // `run=r1&factor=b`. Only these pairs are encoded anew; the visible segments stay raw.
  const pairs = [...stored.filter(([key]) => !url.searchParams.has(key)), ...managedParametersOf(url)]
  const segments = pairs.map((pair) => pair.map(encodeURIComponent).join('='))
  return url.origin + withQuery(url, [...visibleSegmentsOf(url), ...segments])
}
