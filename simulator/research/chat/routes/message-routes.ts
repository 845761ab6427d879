/*
 * Turns requests into calls on a conversation, its agent and the store. Handlers look up the store
 * and the conversation anew through `at` or `storeOf` and keep nothing between requests. Where a
 * request needs checking, the helpers at the end or a look at the conversation's state come first
 * and throw a refusal, so the handler's own changes start only after the checks have passed.
 */
import type { FastifyInstance, FastifyRequest } from 'fastify'
import { Conversation, type Question } from '../conversation'
import { Breach, conflict, missing } from '../../refusal'
import type { ConversationStore } from '../conversation-store'
import type { Answer, UserInput } from '../runs/run-events'
import { shorten } from '../scripts/text'
import { conversationOf, type StoreOf } from './session-routes'

type Submission = Question & { delivery_mode: 'queue' | 'steer' }

/** A changed question with this word is answered in a conversation of its own. */
const ELSEWHERE = /另起会话/

/** Sending, editing, queueing, stopping, rating, branching and answering in a conversation. */
export function registerMessageRoutes(api: FastifyInstance, storeOf: StoreOf): void {
  // A parameter that the route's path lacks comes back as an empty string, so `message` and
  // `input` mean something only under routes that name them.
  const at = (request: FastifyRequest) => {
    const store = storeOf(request)
    const conversation = conversationOf(store, request)
    const { message = '', input = '' } = request.params as { message?: string; input?: string }
    return { store, conversation, agent: store.agentOf(conversation), message, input }
  }

  api.post('/sessions/start', async (request) => {
    const store = storeOf(request)
    // Checked before the conversation is made, so that a bad reference leaves no empty
    // conversation in the store.
    const question = questionOf(request, store)
    const conversation = new Conversation(shorten(question.text, 24))
    store.add(conversation)
    const submission = store.agentOf(conversation).submit(question, 'queue')
    return { session: conversation.summary(), submission }
  })
  api.post('/sessions/:id/messages', async (request) => {
    const { store, agent } = at(request)
    return agent.submit(questionOf(request, store), (request.body as Submission).delivery_mode)
  })
  // Both act on the last question only. A retry goes straight to the agent, while a resend either
  // moves to a conversation of its own or replaces the last turn.
  for (const action of ['resend', 'retry'] as const) {
    api.post(`/sessions/:id/messages/:message/${action}`, async (request) => {
      const { store, conversation, agent, message } = at(request)
      const question = questionOf(request, store)
      // The last turn has to be settled and nothing may wait behind it, since a resend takes that
      // turn away.
      if (conversation.isBusy || conversation.waiting.length > 0) throw conflict('session_busy')
      const isLast = conversation.lastQuestion?.id === message
      if (!isLast) throw conflict(action === 'retry' ? 'message_retry_not_latest' : 'message_not_latest')
      if (action === 'retry') return { run_id: agent.retry(question) }
      // Has to come before the pop below: a question that continues elsewhere leaves the last turn
      // here in place.
      if (ELSEWHERE.test(question.text)) return store.continueElsewhere(conversation, question)
      conversation.turns.pop()
      conversation.changePath()
      return { run_id: agent.answer(question) }
    })
  }
  api.post('/sessions/:id/abort', async (request, reply) => {
    const { conversation, agent } = at(request)
    const asked = request.body as { user_input_id: string; version: number } | null | undefined
    // The body is optional. With one, the stop goes through only if the named request is still
    // pending in that very version, so a stop sent from an outdated view is refused before it
    // reaches the agent.
    if (asked) checkInput(conversation, asked.user_input_id, asked.version)
    agent.stop()
    return reply.code(204).send()
  })

  api.delete('/sessions/:id/queue/:message', async (request, reply) => {
    const { conversation, message } = at(request)
    // `queued` throws for an unknown message, so `indexOf` cannot give -1 here, with which
    // `splice` would take out the last message instead.
    conversation.queue.splice(conversation.queue.indexOf(queued(conversation, message)), 1)
    conversation.touch()
    return reply.code(204).send()
  })
  api.post('/sessions/:id/queue/:message/steer', async (request, reply) => {
    const { conversation, message } = at(request)
    if (!conversation.active) throw conflict('session_no_active_run')
    // `queued` returns the very object that is in the queue, so the mode changes in place and the
    // message keeps its position.
    queued(conversation, message).delivery_mode = 'steer'
    return reply.code(204).send()
  })
  api.post('/sessions/:id/queue/resume', async (request, reply) => {
    at(request).agent.resumeQueue()
    return reply.code(204).send()
  })

  api.put('/sessions/:id/feedback', async (request, reply) => {
    const { run_id, rating } = request.body as { run_id: string; rating: 'up' | 'down' | null }
    const { ratings, turns } = at(request).conversation
    // The run may belong to any turn, not just the last; a rating for an unknown id would
    // otherwise stay in the map unseen.
    if (!turns.some(({ runs }) => runs.some(({ id }) => id === run_id))) throw new Breach('unknown run')
    if (rating) ratings.set(run_id, rating)
    else ratings.delete(run_id)
    return reply.code(204).send()
  })
  api.post('/sessions/:id/operations', async (request) => {
    const { store, conversation, agent } = at(request)
    const { action, through_turn_id } = request.body as { action: 'clone' | 'fork'; through_turn_id?: string }
    if (conversation.isBusy || conversation.waiting.length > 0) throw conflict('session_busy')
    const { turns } = conversation
    if (turns.length === 0) throw conflict('session_clone_history_unavailable')
    // A clone takes all turns, a fork those up to and including the anchor. If the anchor is the
    // third of five turns, `last` is 2 and the slice below holds three. An anchor that is absent
    // or unknown gives -1 and is refused.
    const last = action === 'fork' ? turns.findIndex(({ id }) => id === through_turn_id) : turns.length - 1
    if (last < 0) throw conflict('session_fork_anchor_unavailable')
    return agent.copy(action, turns.slice(0, last + 1), (copy) => store.add(copy))
  })

  api.get('/sessions/:id/user-inputs', async (request) => {
    const { inputs: requests, isBlocked: blocked } = at(request).conversation
    return { requests, blocked }
  })
  api.post('/sessions/:id/user-inputs/:input/answer', async (request) => {
    const { conversation, agent, input } = at(request)
    const { version, answers } = request.body as { version: number; answers: Record<string, Answer> }
    // The inner check runs first, so an outdated request is a conflict before its answers are
    // looked at, and they are then compared with the questions of the request found.
    checkAnswers(checkInput(conversation, input, version), answers)
    return agent.answerInput(answers)
  })
}

const UNAVAILABLE = 'workspace_reference_unavailable'

/** What the message refers to must exist. */
function questionOf(request: FastifyRequest, { user }: ConversationStore): Question {
  const question = request.body as Question
  for (const { kind, path } of question.workspace_references ?? []) {
    // The kind has to match too: a path that exists as something else is refused like one that
    // does not exist.
    if (user.workspace.typeOf(path) !== kind) throw new Breach(`no such ${kind}: ${path}`, UNAVAILABLE)
  }
  for (const { kind, id } of question.asset_references ?? []) {
    if (!user.library.has(kind, id)) throw new Breach(`no such ${kind}: ${id}`, UNAVAILABLE)
  }
  return question
}

/**
 * Tells two refusals apart: an unknown id is missing, while a known request that is settled or has
 * another version by now is a conflict. Callers get the pending request itself.
 */
function checkInput({ inputs }: Conversation, id: string, version: number): UserInput {
  const input = inputs.find((candidate) => candidate.id === id)
  if (!input) throw missing('runtime_user_input_mismatch')
  if (input.status !== 'pending' || input.version !== version) throw conflict('session_request_conflict')
  return input
}

/** Every question is either skipped or answered: with one of its options, several, or the user's own words. */
function checkAnswers({ questions, allow_skip }: UserInput, answers: Record<string, Answer>): void {
  const ids = questions.map(({ id }) => id)
  const unknown = Object.keys(answers).find((id) => !ids.includes(id))
  if (unknown) throw new Breach(`no such question: ${unknown}`)
  for (const { id, options, multi_select } of questions) {
    // A question left out of the answers counts as an empty answer and is refused, even where
    // skipping is allowed: a skip has to be stated.
    const { selected_option_ids: chosen = [], custom_text = null, skipped = false } = answers[id] ?? {}
    if (!chosen.every((option) => options.some((own) => own.id === option))) throw new Breach(`no such option of ${id}`)
    // The user's own words count as one choice. One option plus own words gives 2, which is fine
    // for a multiple choice but refused for a single one.
    const given = chosen.length + (custom_text === null ? 0 : 1)
    const isChoice = multi_select ? given > 0 : given === 1
    // A skip must be allowed and come with nothing else, otherwise the answer contradicts itself.
    const isSound = skipped ? allow_skip && given === 0 : isChoice
    if (!isSound) throw new Breach(`empty or contradictory answer to ${id}`)
  }
}

/**
 * An id that is not in the queue gets the same conflict whether its message was delivered, was
 * removed or never existed.
 */
function queued({ queue }: Conversation, id: string) {
  const message = queue.find((candidate) => candidate.id === id)
  if (!message) throw conflict('message_delivery_started')
  return message
}
