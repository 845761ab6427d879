import type { FastifyInstance, FastifyRequest } from 'fastify'
import { Conversation, type Question } from '../conversation'
import { conflict, missing } from '../../refusal'
import type { Answer } from '../runs/run-events'
import { shorten } from '../scripts/text'
import { conversationOf, type StoreOf } from './session-routes'

type Submission = Question & { request_id: string; delivery_mode?: 'queue' | 'steer' }

/** Sending, editing, queueing, stopping, rating, branching and answering in a conversation. */
export function registerMessageRoutes(api: FastifyInstance, storeOf: StoreOf): void {
  const at = (request: FastifyRequest) => {
    const store = storeOf(request)
    const conversation = conversationOf(store, request)
    const { message = '', input = '' } = request.params as { message?: string; input?: string }
    return { store, conversation, agent: store.agentOf(conversation), message, input }
  }

  api.post('/sessions/start', async (request) => {
    const store = storeOf(request)
    const question = request.body as Submission
    const started = store.once(question, () => {
      const conversation = new Conversation(shorten(question.text, 24))
      store.add(conversation)
      return { conversation, submission: store.agentOf(conversation).submit(question, 'queue') }
    })
    return { session: started.conversation.summary(), submission: started.submission }
  })
  api.post('/sessions/:id/messages', async (request) => {
    const { store, agent } = at(request)
    const question = request.body as Submission
    return store.once(question, () => agent.submit(question, question.delivery_mode ?? 'queue'))
  })
  for (const action of ['resend', 'retry'] as const) {
    api.post(`/sessions/:id/messages/:message/${action}`, async (request) => {
      const { store, conversation, agent, message } = at(request)
      const question = request.body as Submission
      return store.once(question, () => {
        if (conversation.isBusy || conversation.queue.length > 0) throw conflict('session_busy')
        const isLast = conversation.lastQuestion?.id === message
        if (!isLast) throw conflict(action === 'retry' ? 'message_retry_not_latest' : 'message_not_latest')
        if (action === 'retry') return { run_id: agent.retry(question) }
        conversation.turns.pop()
        conversation.changePath()
        return { run_id: agent.answer(question) }
      })
    })
  }
  api.post('/sessions/:id/abort', async (request, reply) => {
    const { conversation, agent } = at(request)
    const asked = request.body as { user_input_id: string; version: number } | undefined
    if (asked) checkInput(conversation, asked.user_input_id, asked.version)
    agent.stop()
    return reply.code(204).send()
  })

  api.delete('/sessions/:id/queue/:message', async (request, reply) => {
    const { conversation, message } = at(request)
    conversation.queue.splice(conversation.queue.indexOf(queued(conversation, message)), 1)
    conversation.touch()
    return reply.code(204).send()
  })
  api.post('/sessions/:id/queue/:message/steer', async (request, reply) => {
    const { conversation, message } = at(request)
    if (!conversation.active) throw conflict('session_no_active_run')
    queued(conversation, message).delivery_mode = 'steer'
    return reply.code(204).send()
  })
  api.post('/sessions/:id/queue/resume', async (request, reply) => {
    at(request).agent.resumeQueue()
    return reply.code(204).send()
  })

  api.put('/sessions/:id/feedback', async (request, reply) => {
    const { run_id, rating } = request.body as { run_id: string; rating: 'up' | 'down' | null }
    const { ratings } = at(request).conversation
    if (rating) ratings.set(run_id, rating)
    else ratings.delete(run_id)
    return reply.code(204).send()
  })
  api.post('/sessions/:id/operations', async (request) => {
    const { store, conversation, agent } = at(request)
    const body = request.body as { request_id: string; action: 'clone' | 'fork'; through_turn_id?: string }
    return store.once(body, () => {
      if (conversation.isBusy || conversation.queue.length > 0) throw conflict('session_busy')
      const { turns } = conversation
      if (turns.length === 0) throw conflict('session_clone_history_unavailable')
      const last = body.action === 'fork' ? turns.findIndex(({ id }) => id === body.through_turn_id) : turns.length - 1
      if (last < 0) throw conflict('session_fork_anchor_unavailable')
      return agent.copy(body.action, turns.slice(0, last + 1), (copy) => store.add(copy))
    })
  })

  api.get('/sessions/:id/user-inputs', async (request) => {
    const { inputs: requests, isBlocked: blocked } = at(request).conversation
    return { requests, blocked }
  })
  api.post('/sessions/:id/user-inputs/:input/answer', async (request) => {
    const { store, conversation, agent, input } = at(request)
    const body = request.body as { request_id: string; version: number; answers: Record<string, Answer> }
    return store.once(body, () => {
      checkInput(conversation, input, body.version)
      return agent.answerInput(body.answers)
    })
  })
}

function checkInput({ inputs }: Conversation, id: string, version: number): void {
  const input = inputs.find((candidate) => candidate.id === id)
  if (!input) throw missing('runtime_user_input_mismatch')
  if (input.status !== 'pending' || input.version !== version) throw conflict('session_request_conflict')
}

function queued({ queue }: Conversation, id: string) {
  const message = queue.find((candidate) => candidate.id === id)
  if (!message) throw conflict('message_delivery_started')
  return message
}
