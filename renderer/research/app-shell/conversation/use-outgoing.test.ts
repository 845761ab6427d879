import { expect, test } from 'vitest'
import { shallowReactive } from 'vue'
import type { ConversationEntry } from '@/renderer/research/conversation-engine/runs/logical-turns'
import { normalizeRun } from '@/renderer/research/conversation-engine/runs/normalize-run'
import type { MessageSnapshot } from '@/renderer/research/conversation-engine/session/contract'
import { queueWithOutgoing, useOutgoing, withOutgoing, type Outgoing } from './use-outgoing'

/**
 * Has no run_id, as before the service accepts it. Tests spread it and override single fields.
 */
const snapshot: MessageSnapshot = {
  request_id: 'q1',
  text: '查基差',
  model_id: 'm1',
  delivery_mode: 'queue',
  status: 'sending',
  created_at: '2026-01-05T06:00:00Z',
}
const queue = { messages: [], paused: false, active_run_id: null }
/**
 * With nothing busy, queued or unloaded, a message in status sending becomes a row, not a queue
 * item.
 */
const idle = { sessionUnavailable: false, snapshots: [] as MessageSnapshot[], busy: false, queue, hasNewer: false }
const earlier: ConversationEntry = { kind: 'metric', run: normalizeRun({ id: 'r1', status: 'completed' }) }
const begun: ConversationEntry = {
  kind: 'metric',
  run: normalizeRun({ id: 'r2', status: 'queued' }),
}
/**
 * Reduces a message to its text and a run to its id, so one list shows their relative order.
 */
const rows = (entries: ConversationEntry[]) =>
  entries.map((entry) => (entry.kind === 'message' ? entry.message.content : entry.run.id))

/**
 * The base queue is empty, so the result holds just the texts that queueWithOutgoing added.
 */
const queued = (outgoing: readonly Outgoing[]) => queueWithOutgoing(queue, outgoing).messages.map(({ text }) => text)

test('each sent message has a row, before the run that it starts, until the conversation holds it', () => {
  const conversation = shallowReactive({ ...idle, snapshots: [snapshot] })
  const outgoing = useOutgoing(conversation)
  expect(rows(withOutgoing([earlier], outgoing.value))).toEqual(['r1', '查基差'])
  // Accepted: the run exists, but the conversation has not been read again yet. Another message is sent meanwhile.
  const next = { ...snapshot, request_id: 'q2', text: '再画图' }
  // q1 now names run r2, so its row goes before r2. q2 is still sending while the agent is busy,
  // so it joins the queue.
  Object.assign(conversation, { busy: true, snapshots: [{ ...snapshot, status: 'accepted', run_id: 'r2' }, next] })
  expect(rows(withOutgoing([earlier, begun], outgoing.value))).toEqual(['r1', '查基差', 'r2'])
  expect(queued(outgoing.value)).toEqual(['再画图'])
  // An uncertain message is dropped from both places.
  conversation.snapshots = [{ ...snapshot, status: 'uncertain' }]
  expect(outgoing.value).toEqual([])
  // Opened again: is its agent busy?
  Object.assign(conversation, { snapshots: [snapshot], sessionUnavailable: true })
  // The same sending snapshot gave a row above, but while the session is unavailable it is left
  // out.
  expect(outgoing.value).toEqual([])
})

// Each case changes one condition of the idle setup. The last two are accepted messages, for which
// the busy state is not consulted.
test.each([
  ['the agent is busy', { busy: true }, {}],
  ['it is sent from far back', { hasNewer: true }, {}],
  ['it was accepted without a run', {}, { status: 'accepted' }],
  ['it steers a run', {}, { status: 'accepted', run_id: 'r1', delivery_mode: 'steer' }],
] as const)('a message is shown in the queue when %s', (_, state, fields) => {
  const conversation = shallowReactive({ ...idle, ...state, snapshots: [{ ...snapshot, ...fields }] })
  const outgoing = useOutgoing(conversation)
  expect(rows(withOutgoing([earlier], outgoing.value))).toEqual(['r1'])
  expect(queued(outgoing.value)).toEqual(['查基差'])
})
