import { postHostMessage } from '@/renderer/research/foundation/embedding'
import { sessionsApi } from '@/renderer/research/foundation/endpoints/sessions-api'
import type { ResearchSession } from '@/renderer/research/foundation/records/sessions'
import { errorText, withNewerActivity, type SessionCore } from './core'

export function createSessionList(core: SessionCore) {
  const { state } = core
  let latestLoad = 0

  core.onClear(() => latestLoad++)

  async function loadSessions(more = false): Promise<void> {
    if (!core.userId || (more && !state.listHasMore)) return
    const load = ++latestLoad
    const isLatest = () => !core.isOver && load === latestLoad
    state.listLoading = true
    state.listSearching = !more && state.search.trim() !== ''
    state.listLoadingMore = more
    state.listError = ''
    try {
      const page = await sessionsApi.sessions(more ? state.listCursor : null, state.search)
      if (!isLatest() || !core.isTokenCurrent) return
      const listed = [...(more ? state.sessions : []), ...(page.pinned_sessions ?? []), ...page.sessions]
      state.sessions = joinSessions(listed, state.sessions)
      state.listCursor = page.next_cursor ?? null
      state.listHasMore = page.has_more
    } catch (error) {
      if (isLatest() && core.isTokenCurrent) state.listError = errorText(error)
    } finally {
      if (isLatest()) {
        state.listLoading = state.listSearching = state.listLoadingMore = false
        postSessionSummaries()
      }
    }
  }

  async function updateSession(sessionId: string, patch: { title?: string; pinned?: boolean }): Promise<void> {
    await sessionsApi.update(sessionId, patch)
    await loadSessions()
    if (state.session?.id === sessionId) state.session = { ...state.session, ...patch }
  }

  async function removeSession(sessionId: string): Promise<void> {
    await sessionsApi.remove(sessionId)
    if (state.session?.id === sessionId) await core.operations.newSession()
    await loadSessions()
  }

  /** The client's side menu shows the list too. */
  function postSessionSummaries(): void {
    postHostMessage({
      type: 'corvane:sessions',
      items: state.sessions.map(summaryOf),
      loading: state.listLoading,
      hasMore: state.listHasMore,
      activeId: state.session?.id ?? null,
    })
  }

  return { loadSessions, updateSession, removeSession, postSessionSummaries }
}

/** Deduplicates sessions, keeping the first position and the latest data. */
function joinSessions(listed: readonly ResearchSession[], held: readonly ResearchSession[]): ResearchSession[] {
  const heldById = new Map(held.map((session) => [session.id, session]))
  const joined = new Map(listed.map((session) => [session.id, session]))
  return [...joined.values()].map((session) => withNewerActivity(session, heldById.get(session.id)))
}

const summaryOf = ({ id, title, pinned, activity }: ResearchSession) => ({
  id,
  title,
  pinned: Boolean(pinned),
  activityStatus: activity?.state ?? 'idle',
  unreadCompletion: (activity?.completion_seq ?? 0) > (activity?.read_completion_seq ?? 0),
  unreadFailure: activity?.last_completion?.status === 'failed',
})
