/*
 * Keeps the list of sessions in the shared state and posts a summary of it to the host. There are
 * two ways to read: a load, whose progress and failure are visible, and a silent refresh. A load
 * aborts a running refresh, and a refresh does not start during a load. Both end in the same step,
 * which merges the rows with those held and stores the cursor for the next page.
 */
import { ref, watch } from 'vue'
import { postHostMessage } from '@/renderer/research/foundation/embedding'
import { sessionsApi } from '@/renderer/research/foundation/endpoints/sessions-api'
import type { ResearchSession, SessionListPage } from '@/renderer/research/foundation/records/sessions'
import { readToken } from '@/renderer/research/foundation/requests/core'
import { useLatest } from '@/renderer/utils/use-latest'
import { useListState } from '@/renderer/utils/use-list-state'
import type { ListReading } from './contract'
import { errorText, withNewerActivity, type SessionCore } from './core'

export type SessionList = ReturnType<typeof createSessionList>

export function createSessionList(core: SessionCore) {
  const { state } = core
  /** The rows themselves are part of the state. */
  const listReads = useListState(undefined, errorText)
  const listReading = ref<ListReading>('first')
  core.onClear(listReads.clear)
  const latestRefresh = useLatest()

  /** Another search begins with its first page. */
  const openedPages = (search: string) => (search === state.listPages.search ? state.listPages.count : 1)

  /** Reads the pages that the reader has opened, or opens the next one. */
  async function loadSessions(more = false): Promise<void> {
    if (!readToken() || (more && !state.listHasMore)) return
    latestRefresh.abort()
    const { listCursor, search } = state
    // With two pages open, asking for more gives 3; a changed search gives 1. The count stays
    // raised even if this load fails, so the next full load reads that many pages.
    const count = openedPages(search) + (more ? 1 : 0)
    // At once, as another load may take the place of this one.
    state.listPages = { search, count }
    await listReads.load(
      (signal) => {
        const asked = search.trim() === '' ? 'first' : 'search'
        listReading.value = more ? 'more' : asked
        // Opening more reads a single page after the cursor, while any other load reads all opened
        // pages again from the start.
        return more ? sessionsApi.sessions(listCursor, search, signal) : readPages(search, count, signal)
      },
      (page) => {
        // The token may have changed during the read. The rows go straight into the state, so the
        // list helper gets nothing to hold.
        if (core.isTokenCurrent) show(page, more ? state.sessions : [])
        return undefined
      },
    )
  }

  function show(page: SessionListPage, before: readonly ResearchSession[]): void {
    const listed = [...before, ...(page.pinned_sessions ?? []), ...page.sessions]
    // The rows held so far are passed along so that newer activity is not lost to an older
    // response.
    state.sessions = joinSessions(listed, state.sessions)
    state.listCursor = page.next_cursor ?? null
    state.listHasMore = page.has_more
  }

  /** Shows what has changed elsewhere, in as many pages as before. Nobody waits for it, so it fails without a word. */
  async function refreshSessions(): Promise<void> {
    if (!readToken() || listReads.loading) return
    // After a failed load, the load itself is repeated, so that its visible failure can go away.
    if (listReads.failure) return void listReads.retry()
    const { search, sessions: before } = state
    const read = await latestRefresh((signal) => readPages(search, openedPages(search), signal)).catch(() => undefined)
    if (!read || !core.isTokenCurrent) return
    // A conversation may have begun here meanwhile.
    const begun = state.sessions.filter(({ id }) => !before.some((session) => session.id === id))
    show(read, begun)
    // The watcher below reacts to loads alone, so a refresh has to post for itself.
    postSessionSummaries()
  }

  // Posts when a load ends, whether it succeeded or failed.
  watch(
    () => listReads.loading,
    (isLoading) => {
      if (!isLoading) postSessionSummaries()
    },
    { flush: 'sync' },
  )

  async function updateSession(sessionId: string, patch: { title?: string; pinned?: boolean }): Promise<void> {
    await sessionsApi.update(sessionId, patch)
    await loadSessions()
    // The open session is a separate object from its row, so it gets the patch too. If the update
    // fails, neither changes.
    if (state.session?.id === sessionId) state.session = { ...state.session, ...patch }
  }

  /** The client's side menu shows the list too. */
  function postSessionSummaries(): void {
    postHostMessage({
      type: 'corvane:sessions',
      items: state.sessions.map(summaryOf),
      loading: listReads.loading,
      hasMore: state.listHasMore,
      activeId: state.session?.id ?? null,
    })
  }

  return { listReads, listReading, loadSessions, refreshSessions, updateSession, postSessionSummaries }
}

/** The first pages, as one. */
async function readPages(search: string, count: number, signal: AbortSignal): Promise<SessionListPage> {
  let page = await sessionsApi.sessions(null, search, signal)
  const sessions = [...(page.pinned_sessions ?? []), ...page.sessions]
  // One page is read already, so a count of 3 makes at most two more requests. They run in turn,
  // as each needs the cursor of the one before.
  for (let read = 1; read < count && page.has_more; read++) {
    page = await sessionsApi.sessions(page.next_cursor, search, signal)
    sessions.push(...page.sessions)
  }
  // The cursor and has_more come from the last page read. Pinned sessions are emptied because they
  // already lead the rows.
  return { ...page, pinned_sessions: [], sessions }
}

/** Deduplicates sessions, keeping the first position and the latest data. */
function joinSessions(listed: readonly ResearchSession[], held: readonly ResearchSession[]): ResearchSession[] {
  const heldById = new Map(held.map((session) => [session.id, session]))
  // Setting a key again keeps its place in a map but replaces the value: A1, B, A2 becomes A2, B.
  // Held sessions that are not listed drop out.
  const joined = new Map(listed.map((session) => [session.id, session]))
  return [...joined.values()].map((session) => withNewerActivity(session, heldById.get(session.id)))
}

/**
 * Missing sequence numbers count as 0, so a session without activity is idle with nothing unread;
 * completion 5 with 3 read counts as unread.
 */
const summaryOf = ({ id, title, pinned, activity }: ResearchSession) => ({
  id,
  title,
  pinned: Boolean(pinned),
  activityStatus: activity?.state ?? 'idle',
  unreadCompletion: (activity?.completion_seq ?? 0) > (activity?.read_completion_seq ?? 0),
  unreadFailure: activity?.last_completion?.status === 'failed',
})
