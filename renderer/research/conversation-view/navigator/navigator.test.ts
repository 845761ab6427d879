/*
 * Tests the projection of messages and runs into rounds, and the geometry that places markers on
 * the rail and finds the one under the pointer. The projection tests compare list identity as well
 * as content, since an unchanged list must stay the same array. The geometry tests use plain
 * numbers and need no page.
 */
import { expect, test } from 'vitest'
import { fold, type Event } from '@/renderer/research/conversation-engine/runs/testing/helpers'
import type { ConversationRun } from '@/renderer/research/foundation/records/conversation-run'
import type { ConversationMessage } from '@/renderer/research/foundation/records/sessions'
import { navigatorHitTest, navigatorMarkerPositions } from './rail-geometry'
import { projectConversationTurns } from './turn-projection'

const message = (id: string, more: Partial<ConversationMessage> = {}): ConversationMessage => ({
  id,
  role: 'user',
  content: id,
  ...more,
})
const byId = (...runs: ConversationRun[]) => new Map(runs.map((run) => [run.id, run]))
const answer = (delta: string): Event[] => [
  { type: 'text_delta', message_id: 'm', content_index: 0, delta },
  { type: 'completed', final_message_id: 'm' },
]

// The 58 old messages, the legacy one and the turn r1 make 60 rounds, so the 50 that are kept
// start at ordinal 11. Run r2 names r1 as its root, which puts both questions in one round.
test('a round holds the questions of one logical turn, steering last; only the last 50 rounds are kept', () => {
  const old = Array.from({ length: 58 }, (_, at) => message(`old${at}`))
  const messages = [
    ...[...old, message('legacy'), message('reply', { role: 'assistant' })],
    message('steer', { run_id: 'r1', delivery_mode: 'steer' }),
    ...[message('first', { run_id: 'r1' }), message('second', { run_id: 'r2' })],
  ]
  const runs = byId(fold([{ type: 'suspended' }]), fold(answer('好'), { id: 'r2', root_turn_id: 'r1' }))
  const rounds = projectConversationTurns().project(messages, runs)
  expect({ roundCount: rounds.length, ordinal: rounds[0].ordinal }).toEqual({ roundCount: 50, ordinal: 11 })
  expect(rounds.slice(-2)).toMatchObject([
    { id: 'message:legacy', answerLabel: '历史回复', answers: [{ key: 'message:reply' }] },
    {
      id: 'turn:r1',
      answerLabel: '最终回答',
      questions: ['first', 'second', 'steer'].map((revision) => ({ revision })),
    },
  ])
})

test('the list changes only when a round reads differently', () => {
  const { project } = projectConversationTurns()
  const messages = [message('q', { run_id: 'r1' })]
  const running = project(messages, byId(fold([])))
  expect(project([...messages], byId(fold(answer('好').slice(0, 1))))).toBe(running)
  const done = project(messages, byId(fold(answer('好'))))
  expect(project(messages, byId(fold(answer('好'))))).toBe(done)
  expect(project(messages, byId(fold(answer('不好'))))[0].answers).toEqual([{ key: 'answer:r1', revision: 'final:2' }])
})

// On a 200 px rail 168 px are usable; three markers 12 px apart span 24, so the first sits at 16 +
// 144 / 2 = 88.
test('markers are centred, or squeezed to fit', () => {
  expect(navigatorMarkerPositions(3, 200)).toEqual([88, 100, 112])
  expect(navigatorMarkerPositions(20, 200).at(-1)).toBeCloseTo(184)
})

// At y 91, the midpoint of 88 and 94, the lower marker wins; y 100 lies past 94 + 4 and before 112
// - 4, hence -1.
test.each([
  [31, 88, undefined],
  [16, 83, undefined],
  [16, 85, 0],
  [16, 91, 1],
  [16, 100, -1],
  [16, 116, 2],
])('a pointer at %i, %i hits %s', (x, y, index) => {
  expect(navigatorHitTest(x, y, { left: 0, top: 0, width: 32, height: 200 }, [88, 94, 112])?.index).toBe(index)
})
