/*
 * Answers the reads of the conversation list and of single conversations, together with small
 * changes: title, pin, read mark and removal. Handlers find their conversation in the store that
 * belongs to the request and leave most of the shaping to the page, cost and resource functions.
 * Query values arrive as strings, so the defaults are strings too and are converted where a number
 * is needed. `StoreOf` and `conversationOf` also serve the message and run routes.
 */
import type { FastifyInstance, FastifyRequest } from 'fastify'
import type { Conversation } from '../conversation'
import { costsOf } from '../costs'
import type { ConversationStore } from '../conversation-store'
import { resourcesOf } from '../resources'
import { processPage, turnPage } from './pages'

/**
 * Called for each request instead of once at registration, so different requests can work on
 * different stores.
 */
export type StoreOf = (request: FastifyRequest) => ConversationStore

/**
 * Fits only routes whose `:id` is that of a conversation; under the run routes the same parameter
 * names a run.
 */
export const conversationOf = (store: ConversationStore, request: FastifyRequest): Conversation =>
  store.find((request.params as { id: string }).id)

/** The conversation list and the reads of one conversation. */
export function registerSessionRoutes(api: FastifyInstance, storeOf: StoreOf): void {
  const find = (request: FastifyRequest) => conversationOf(storeOf(request), request)

  api.get('/sessions', async (request) => {
    const { limit = '30', cursor = '0', q = '' } = request.query as Record<string, string | undefined>
    const found = storeOf(request).all.filter((conversation) => conversation.mentions(q))
    // Only unpinned conversations are paged, so cursor and `has_more` count these alone. With 70
    // of them and a limit of 30, pages start at 0, 30 and 60, and the last one has a null cursor.
    const others = found.filter(({ pinned }) => !pinned)
    const end = Number(cursor) + Number(limit)
    const hasMore = end < others.length
    const summaries = (conversations: Conversation[]) => conversations.map((conversation) => conversation.summary())
    return {
      pinned_sessions: summaries(cursor === '0' ? found.filter(({ pinned }) => pinned) : []),
      sessions: summaries(others.slice(Number(cursor), end)),
      next_cursor: hasMore ? String(end) : null,
      has_more: hasMore,
    }
  })
  api.post('/sessions/activity', async (request) => {
    const { session_ids: ids = [] } = request.body as { session_ids?: string[] }
    // Ids that the store does not know are dropped without an error. The order is that of the
    // store, not of the request, and an id sent twice gives one entry.
    const known = storeOf(request).all.filter(({ id }) => ids.includes(id))
    return { sessions: known.map((conversation) => ({ id: conversation.id, activity: conversation.activity() })) }
  })
  api.post('/sessions/:id/read', async (request) => {
    const conversation = find(request)
    // Marked first, so that the activity returned already takes the read mark into account.
    conversation.markSeen((request.body as { completion_seq: number }).completion_seq)
    return { activity: conversation.activity() }
  })
  api.patch('/sessions/:id', async (request) => {
    const conversation = find(request)
    // A field absent from the body keeps its present value, and other fields of the body are
    // ignored, so a client can change nothing but title and pin here.
    const { title = conversation.title, pinned = conversation.pinned } = request.body as Partial<Conversation>
    return Object.assign(conversation, { title, pinned }).summary()
  })
  api.delete('/sessions/:id', async (request, reply) => {
    storeOf(request).remove(find(request))
    return reply.code(204).send()
  })

  api.get('/sessions/:id', async (request) => {
    const conversation = find(request)
    // Without an active run both its id and its record are sent as null, since undefined fields
    // would vanish from the JSON.
    const { queue, isPaused: paused, active, inputs, isBlocked: blocked } = conversation
    return {
      session: conversation.summary(),
      queue: { messages: queue, paused, active_run_id: active?.id ?? null },
      context: conversation.context(),
      user_inputs: { requests: inputs, blocked },
      active_run: active?.record ?? null,
    }
  })
  api.get('/sessions/:id/turns', async (request) => {
    // `before` is the id of a turn, while the cursor of the step pages below is a number of steps
    // to pass over.
    const { before, limit = '20' } = request.query as { before?: string; limit?: string }
    return turnPage(find(request), before, Number(limit))
  })
  api.get('/sessions/:id/turns/:turn/process', async (request) => {
    const { turn } = request.params as { turn: string }
    const { path_revision = '', cursor = '0', limit = '100' } = request.query as Record<string, string | undefined>
    return processPage(find(request), turn, path_revision, Number(cursor), Number(limit))
  })
  api.get('/sessions/:id/costs', async (request) => {
    return costsOf(find(request), storeOf(request).user.edition.capabilities.currency)
  })
  api.get('/sessions/:id/resources', async (request) => resourcesOf(find(request), storeOf(request).user.workspace))
  // Registers one route for each kind of job. The constant assertion keeps the kinds as literal
  // types instead of widening them to string.
  for (const [jobs, kind] of [
    ['factor-analyses', 'factor'],
    ['strategy-backtests', 'strategy'],
  ] as const) {
    api.get(`/sessions/:id/${jobs}`, async (request) => storeOf(request).user.library.jobsOf(find(request).id, kind))
  }
}
