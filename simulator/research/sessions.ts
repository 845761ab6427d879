/*
 * Keeps each user's conversations in memory and serves them over HTTP, with paging, search, read
 * marks, renaming, pinning and deletion. A user's list is made from the edition's subjects and
 * questions when it is first needed. The routes change the stored objects directly, so the next
 * request sees a change without a separate save. None of them touches `updated_at`, so renaming or
 * pinning does not move a conversation in the order.
 */
import { randomUUID } from 'node:crypto'
import type { FastifyInstance, FastifyRequest } from 'fastify'
import type { Edition, ResearchContext } from './editions'

export interface SessionActivity {
  state: 'running' | 'queued' | 'awaiting_approval' | 'idle'
  revision: number
  completion_seq: number
  /**
   * The answer counts as unseen while this is lower than `completion_seq`.
   */
  read_completion_seq: number
  last_completion: { status: string; root_turn_id: string } | null
}

export interface Session {
  id: string
  title: string
  pinned: boolean
  updated_at: string
  active_run_id: string | null
  current_path_id: string | null
  path_revision: string
  source_channel: string | null
  activity: SessionActivity
}

const HOUR_MS = 3_600_000

/** The conversations of each user, in memory. */
export class Sessions {
  private readonly byUser = new Map<number, Session[]>()

  constructor(private readonly edition: Edition) {}

  /** Newest first. */
  of(userId: number): Session[] {
    let sessions = this.byUser.get(userId)
    if (!sessions) this.byUser.set(userId, (sessions = demoSessions(this.edition)))
    // Sorts the stored array itself. The times are all UTC in the same ISO format, so comparing
    // them as text puts them in order of time.
    return sessions.sort((a, b) => b.updated_at.localeCompare(a.updated_at))
  }

  remove(userId: number, id: string): void {
    this.byUser.set(
      userId,
      this.of(userId).filter((session) => session.id !== id),
    )
  }
}

/** Enough for a second page of the list. */
function demoSessions({ subjects, questions }: Edition): Session[] {
  // One title for each pair, grouped by question: 2 questions and 3 subjects give 6 titles.
  const titles = questions.flatMap((question) => subjects.map((subject) => `${subject}：${question}`))
  // The ages are 1, 6, 11 hours and so on, so the list starts out newest first. The third is
  // pinned, and positions 5, 16, 27 and so on come from `feishu`.
  return titles.map((title, at) => ({
    id: randomUUID(),
    title,
    pinned: at === 2,
    updated_at: new Date(Date.now() - (at * 5 + 1) * HOUR_MS).toISOString(),
    active_run_id: null,
    current_path_id: randomUUID(),
    path_revision: '1',
    source_channel: at % 11 === 5 ? 'feishu' : null,
    activity: {
      state: 'idle',
      revision: 1,
      completion_seq: 1,
      // The second newest has an answer that nobody has seen yet.
      read_completion_seq: at === 1 ? 0 : 1,
      last_completion: { status: 'completed', root_turn_id: randomUUID() },
    },
  }))
}

export function registerSessions(api: FastifyInstance, { edition, userOf }: ResearchContext): void {
  const sessions = new Sessions(edition)
  const listOf = (request: FastifyRequest) => sessions.of(userOf(request).id)
  // Searches the user's own list, so another user's id gives the same 404 as an unknown one.
  // Fastify takes the reply's status from `statusCode`.
  const sessionOf = (request: FastifyRequest): Session => {
    const { id } = request.params as { id: string }
    const session = listOf(request).find((candidate) => candidate.id === id)
    if (session) return session
    throw Object.assign(new Error('session not found'), { statusCode: 404 })
  }

  api.get('/sessions', async (request) => {
    // The cursor is a position among the unpinned matches. With 70 of them and a limit of 30, the
    // pages return the cursors 30, 60 and then null. Pinned matches come on top of the limit, with
    // the first page only.
    const { limit = '30', cursor = '0', q = '' } = request.query as Record<string, string | undefined>
    const found = listOf(request).filter(({ title }) => title.toLowerCase().includes(q.toLowerCase()))
    const others = found.filter(({ pinned }) => !pinned)
    const end = Number(cursor) + Number(limit)
    const hasMore = end < others.length
    return {
      pinned_sessions: cursor === '0' ? found.filter(({ pinned }) => pinned) : [],
      sessions: others.slice(Number(cursor), end),
      next_cursor: hasMore ? String(end) : null,
      has_more: hasMore,
    }
  })
  api.post('/sessions/activity', async (request) => {
    const { session_ids: ids = [] } = request.body as { session_ids?: string[] }
    // Unknown ids are left out, and the answer follows the order of the list, not that of the
    // request.
    const known = listOf(request).filter(({ id }) => ids.includes(id))
    return { sessions: known.map(({ id, activity }) => ({ id, activity })) }
  })
  api.post('/sessions/:id/read', async (request) => {
    const { activity } = sessionOf(request)
    const { completion_seq: seen } = request.body as { completion_seq: number }
    // The mark can neither pass the last completion nor go back. With `completion_seq` 1 and a
    // mark of 0, a `seen` of 5 gives 1, and a later 0 leaves it at 1.
    activity.read_completion_seq = Math.max(activity.read_completion_seq, Math.min(seen, activity.completion_seq))
    activity.revision++
    return { activity }
  })
  api.patch('/sessions/:id', async (request) => {
    const { title, pinned } = request.body as Partial<Session>
    // Comparing with `undefined` lets `pinned: false` and an empty title through. An absent field
    // yields `false`, which `Object.assign` ignores, and other fields of the body are not copied.
    return Object.assign(sessionOf(request), title !== undefined && { title }, pinned !== undefined && { pinned })
  })
  api.delete('/sessions/:id', async (request, reply) => {
    // `sessionOf` throws the 404 for an unknown id before anything is removed.
    sessions.remove(userOf(request).id, sessionOf(request).id)
    return reply.code(204).send()
  })
}
