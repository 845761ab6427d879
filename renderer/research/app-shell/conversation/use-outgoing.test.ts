import { expect, test } from 'vitest'
import { shallowReactive } from 'vue'
import type { ConversationEntry } from '@/renderer/research/conversation-engine/runs/logical-turns'
import { normalizeRun } from '@/renderer/research/conversation-engine/runs/normalize-run'
import type { ConversationSession, MessageSnapshot } from '@/renderer/research/conversation-engine/session/contract'
import { queueWithOutgoing, useOutgoing, withOutgoing } from './use-outgoing'

const snapshot: MessageSnapshot = {
  request_id: 'q1',
  text: '查基差',
  model_id: 'm1',
  delivery_mode: 'queue',
  status: 'sending',
  created_at: '2026-01-05T06:00:00Z',
}
const queue = { messages: [], paused: false, active_run_id: null }
const idle = {
  composerId: 's1',
  loading: false,
  snapshots: [] as MessageSnapshot[],
  busy: false,
  busyAction: '' as ConversationSession['busyAction'],
  queue,
}
const earlier: ConversationEntry = { kind: 'metric', run: normalizeRun({ id: 'r1', status: 'completed' }) }
const begun: ConversationEntry = {
  kind: 'metric',
  run: normalizeRun({ id: 'r2', status: 'queued', created_at: snapshot.created_at }),
}
const rows = (entries: ConversationEntry[]) =>
  entries.map((entry) => (entry.kind === 'message' ? entry.message.content : entry.run.id))

test('a sent message is shown optimistically until the service lists it', () => {
  const conversation = shallowReactive({ ...idle })
  const outgoing = useOutgoing(conversation)
  Object.assign(conversation, { snapshots: [snapshot], busyAction: 'send' })
  expect(rows(withOutgoing([earlier], outgoing.value))).toEqual(['r1', '查基差'])
  // Accepted: the run exists, but the conversation has not been reloaded yet.
  Object.assign(conversation, { snapshots: [], busy: true })
  expect(rows(withOutgoing([earlier, begun], outgoing.value))).toEqual(['r1', '查基差', 'r2'])
  expect(queueWithOutgoing(queue, outgoing.value)).toBe(queue)
  conversation.busyAction = ''
  expect(rows(withOutgoing([earlier, begun], outgoing.value))).toEqual(['r1', 'r2'])
})

test.each([
  ['stays open', { busy: true }, {}],
  ['is opened again', { loading: true }, { busy: true, loading: false }],
])('while the agent is busy the message is queued, also if its conversation %s', (_, before, loaded) => {
  const conversation = shallowReactive({ ...idle, ...before })
  const outgoing = useOutgoing(conversation)
  Object.assign(conversation, { snapshots: [snapshot], busyAction: 'send' })
  Object.assign(conversation, loaded)
  expect(rows(withOutgoing([earlier], outgoing.value))).toEqual(['r1'])
  expect(queueWithOutgoing(queue, outgoing.value).messages).toMatchObject([{ text: '查基差', status: 'dispatching' }])
})

test('a conversation never shows the message that was sent in another', () => {
  const conversation = shallowReactive({ ...idle })
  const outgoing = useOutgoing(conversation)
  Object.assign(conversation, { snapshots: [snapshot], busyAction: 'send' })
  // The other conversation is sending a message of its own, and still loads.
  Object.assign(conversation, { loading: true, composerId: 's2', snapshots: [{ ...snapshot, request_id: 'q2' }] })
  expect(outgoing.value).toBeUndefined()
  conversation.loading = false
  expect(outgoing.value?.snapshot.request_id).toBe('q2')
})
