/*
 * Checks the pure rules that decide which rows, questions and actions a conversation page offers.
 * Small builders supply complete records, so each test spells out just the fields its rule depends
 * on. The messages and runs are tied together by run id, with "r1" as the default on both sides.
 */
import { describe, expect, test } from 'vitest'
import type { ConversationMessage, UserInputRequest } from '@/renderer/research/foundation/records/sessions'
import type { ConversationEntry } from '@/renderer/research/conversation-engine/runs/logical-turns'
import { normalizeRun } from '@/renderer/research/conversation-engine/runs/normalize-run'
import { canEditMessage, findResendMessage, shownUserInput, visibleEntries } from './page-rules'

/**
 * The content defaults to the id, so a message is not blank unless a test makes it so.
 */
const message = (id: string, part: Partial<ConversationMessage> = {}): ConversationMessage => ({
  id,
  role: 'user',
  content: id,
  run_id: 'r1',
  ...part,
})
/**
 * Runs are failed unless stated otherwise, which is the state a retry starts from.
 */
const run = (part = {}) => normalizeRun({ id: 'r1', status: 'failed', ...part })
const shownAs = (entries: ConversationEntry[]) =>
  entries.map((entry) => (entry.kind === 'message' ? entry.message.id : entry.run.id))

test('an answer gets its own row only when its run has no text blocks', () => {
  const rows: ConversationEntry[] = [
    { kind: 'message', message: message('question') },
    { kind: 'message', message: message('steered', { delivery_mode: 'steer' }) },
    { kind: 'message', message: message('old answer', { role: 'assistant', run_id: 'old' }) },
    { kind: 'message', message: message('empty', { role: 'assistant', run_id: 'old', content: ' ' }) },
    { kind: 'message', message: message('answer', { role: 'assistant' }) },
    { kind: 'metric', run: run() },
  ]
  // The run "r1" marks its message boundaries, so its answer appears through the run's row and
  // gets none of its own. The run "old" is not in the map, so its answer keeps a row, though the
  // blank one does not. The steered message is left out as well.
  const runs = new Map([['r1', run({ message_boundaries: true })]])
  expect(shownAs(visibleEntries(rows, runs))).toEqual(['question', 'old answer', 'r1'])
})

describe('the question above the composer', () => {
  const input = (id: string, part: Partial<UserInputRequest>): UserInputRequest => ({
    id,
    session_id: 's',
    run_id: 'r1',
    root_turn_id: 'r1',
    version: 1,
    questions: [],
    status: 'answered',
    ...part,
  })
  const open = input('open', { status: 'pending' })
  const underWay = input('under way', { delivery_state: 'resuming' })
  const consumed = input('consumed', { delivery_state: 'consumed' })
  const failed = input('failed', { delivery_state: 'failed' })
  const elsewhere = input('elsewhere', { delivery_state: 'failed', root_turn_id: 'r0' })
  // The one run on display belongs to turn "r1". A failed delivery from "r0" therefore concerns a
  // turn that is not shown here.
  const entries: ConversationEntry[] = [{ kind: 'metric', run: run() }]
  // A pending question is picked when there is one, then an answer still being delivered, then a
  // failed delivery of the turn on display. A consumed answer, or a failure from another turn,
  // leaves nothing to show.
  test.each([
    [[consumed, failed, underWay, open], 'open'],
    [[consumed, failed, underWay], 'under way'],
    [[consumed, elsewhere, failed], 'failed'],
    [[consumed, elsewhere], undefined],
  ])('picks the right one, case %#', (inputs, shown) => {
    // The callback says whether a notice was dismissed; here none was.
    expect(shownUserInput({ inputs, entries }, () => false)?.id).toBe(shown)
  })
  test('a dismissed notice stays dismissed', () => {
    expect(shownUserInput({ inputs: [failed], entries }, () => true)).toBeUndefined()
  })
})

test('only the last user message can be edited, and only when idle', () => {
  const queue = { messages: [], paused: false, active_run_id: null }
  const rest = { busy: false, queue, blocked: false, contextBlocked: false }
  // The first message is expressly marked editable and is refused all the same, because a later
  // user message follows it. The last has no such mark, merely an unverified capability, and is
  // accepted even with an answer after it.
  const first = message('first', { can_edit: true })
  const last = message('last', { edit_capability_state: 'unverified' })
  const messages = [first, last, message('answer', { role: 'assistant' })]
  expect(canEditMessage({ ...rest, messages }, last)).toBe(true)
  expect(canEditMessage({ ...rest, messages }, first)).toBe(false)
  expect(canEditMessage({ ...rest, messages, busy: true }, last)).toBe(false)
})

// The columns are the case, the run to retry, the latest run if one is given and the id of the
// message to send again.
test.each([
  ['the first real question of the turn', run(), undefined, 'question'],
  ['nothing for a run that succeeded', run({ status: 'completed' }), undefined, undefined],
  ['nothing for a command', run({ command: 'compact' }), undefined, undefined],
  ['nothing for an earlier turn', run(), run({ id: 'r2' }), undefined],
])('retrying a failed run: %s', (_, failed, latest, found) => {
  // Three messages come before the right one: one from another run, one that steered a run under
  // way and one that is blank. The search must pass over them all.
  const messages = [
    message('before', { run_id: 'r0' }),
    message('steered', { delivery_mode: 'steer' }),
    message('blank', { content: ' ' }),
    message('question'),
  ]
  expect(findResendMessage(failed, messages, latest)?.id).toBe(found)
  // A following message from run "r3" means the conversation has moved on, so even the first case,
  // which found "question" above, now finds nothing.
  expect(findResendMessage(failed, [...messages, message('next', { run_id: 'r3' })], latest)).toBeUndefined()
})
