/*
 * Checks how the events of a turn become the timeline's view model. Small helpers build event
 * lists, fold turns them into a run, and project hands that run to projectTimeline, without
 * steering messages unless a test adds some. The tests then compare group kinds, trailing
 * messages, summary, liveness or stage. Elapsed time is tested on its own, since the projection
 * does not contain it.
 */
import { describe, expect, test } from 'vitest'
import { mergeTurnRuns } from '@/renderer/research/conversation-engine/runs/logical-turns'
import { fold, second, type Event } from '@/renderer/research/conversation-engine/runs/testing/helpers'
import type { ConversationRun } from '@/renderer/research/foundation/records/conversation-run'
import { useI18n } from '@/renderer/research/foundation/i18n'
import { processLabel } from './run-texts'
import { elapsedOf, projectTimeline } from './timeline-projection'

const message = (message_id: string, text: string, stop_reason: string): Event[] => [
  { type: 'assistant_message_start' },
  { type: 'text_delta', message_id, content_index: 0, delta: text },
  {
    type: 'assistant_message_end',
    message_id,
    stop_reason,
    blocks: [{ kind: 'text', content_index: 0, content: text }],
  },
]
/**
 * One text and one tool call: on its own this gives a text group and an actions group, and no
 * final answer.
 */
const work: Event[] = [
  ...message('m1', '先看数据。', 'toolUse'),
  { type: 'tool_start', tool_call_id: 't1', name: 'bash', detail: { kind: 'command', command: 'ls' } },
  { type: 'tool_end', tool_call_id: 't1', name: 'bash' },
]
const answer = message('m2', '涨了。', 'stop')
const steer = (id: string, event_seq: number | null) => ({
  id,
  role: 'user' as const,
  content: id,
  delivery_mode: 'steer' as const,
  event_seq,
})

const project = (run: ConversationRun, more: Partial<Parameters<typeof projectTimeline>[0]> = {}) =>
  projectTimeline({ run, steering: [], ...more })
const kinds = ({ processGroups }: ReturnType<typeof project>) => processGroups.map(({ kind }) => kind)

test('an active run shows all steps; a finished one separates the answer from them', () => {
  // Without a completed event the second message still counts as a step, so a text group follows
  // the actions.
  const running = project(fold([...work, ...answer]))
  expect({ isLive: running.isLive, kinds: kinds(running) }).toEqual({
    isLive: true,
    kinds: ['text', 'actions', 'text'],
  })
  // Naming m2 as the final message takes it out of the process groups.
  const done = project(fold([...work, ...answer, { type: 'completed', final_message_id: 'm2' }]))
  expect({ isLive: done.isLive, kinds: kinds(done), copyText: done.copyText }).toEqual({
    isLive: false,
    kinds: ['text', 'actions'],
    copyText: '涨了。',
  })
})

test('steering messages between steps stay inline; trailing ones are shown separately', () => {
  const run = fold([...work, ...answer, { type: 'completed', final_message_id: 'm2' }])
  // Number 3 falls between the text and the tool step, while 99 lies beyond the last step and
  // therefore trails on a finished run.
  const { processGroups, trailing } = project(run, { steering: [steer('early', 3), steer('late', 99)] })
  expect(processGroups.map(({ kind }) => kind)).toEqual(['text', 'steering', 'actions'])
  expect(trailing.map(({ id }) => id)).toEqual(['late'])
})

test('a steering message of a continued turn stays in the run that took it', () => {
  const asked = fold([...work, { type: 'suspended' }], { id: 'r1', root_turn_id: 't' })
  // Each tool step is followed by its steering event, so in the second run the numbers 2 and 4
  // belong to the two steering events.
  const steps = ['a', 'b'].flatMap((id): Event[] => [
    { type: 'tool_end', tool_call_id: id, name: 'read' },
    { type: 'steering_applied' },
  ])
  const events = [...steps, ...answer, { type: 'completed', final_message_id: 'm2' }]
  const goesOn = fold(events, { id: 'r2', root_turn_id: 't', created_at: second(60) })
  const turn = mergeTurnRuns(new Map([asked, goesOn].map((run) => [run.id, run]))).get('t')!
  // The numbers count within r2, so the run id is needed to shift them past the steps of r1.
  // Without that shift, 2 would land among the steps of the first run.
  const later = (id: string, event_seq: number) => ({ ...steer(id, event_seq), run_id: 'r2' })
  const { processGroups, trailing } = project(turn, { steering: [later('early', 2), later('late', 4)] })
  // The first tool step of r2 joins the actions group of r1, because no text or steering message
  // separates them.
  expect(processGroups.map(({ kind }) => kind)).toEqual(['text', 'actions', 'steering', 'actions'])
  expect(trailing.map(({ id }) => id)).toEqual(['late'])
})

describe('without a model answer', () => {
  const summary = (text: string, source = 'fallback') => ({ final_summary: { text, source } })
  // Columns: name, closing event, extra event fields, expected summary, and whether the reply
  // counts as missing. The failed rows differ only in their text: plain words are dropped, a link
  // to a result is kept.
  test.each([
    ['the summary stands in', 'completed', summary('小结', 'model'), '小结', false],
    ['a blank summary is none', 'completed', summary(' '), '', true],
    ['a failed run needs a result behind its summary', 'failed', summary('生成了回测'), '', true],
    [
      'and shows it then',
      'failed',
      summary(`[回测](yune://strategy-backtest/${'a'.repeat(24)})`),
      `[回测](yune://strategy-backtest/${'a'.repeat(24)})`,
      false,
    ],
  ])('%s', (_, type, more, shown, isMissing) => {
    const view = project(fold([...work, { type, ...more }]))
    expect({ summary: view.summary, isReplyMissing: view.isReplyMissing }).toEqual({
      summary: shown,
      isReplyMissing: isMissing,
    })
  })
})

test('a run that asked a question stays live until the answer is delivered', () => {
  const suspended = fold([...work, { type: 'suspended' }])
  expect(project(suspended).isLive).toBe(false)
  expect(project(suspended, { userInputPending: true })).toMatchObject({ isLive: true, stage: 'waiting_user_input' })
  // While the answer is being delivered the run is live but neither working nor waiting, which
  // leaves it without a stage.
  expect(project(suspended, { userInputPending: false, userInputResuming: true })).toMatchObject({
    isLive: true,
    isWorking: false,
    stage: undefined,
  })
})

test('elapsed time of finished and live turns', () => {
  const run = fold(answer)
  const start = Date.parse(run.created_at!)
  // A live turn is measured from its start to the given time, here 65 seconds.
  expect(elapsedOf(run, true, start + 65_000)).toBe(65_000)
  // 102,000 ms is 1 minute and 42 seconds; a null time gives the label without a duration.
  expect(processLabel({ ...run, status: 'completed' }, 102_000, useI18n())).toBe('用时 1 分 42 秒')
  expect(processLabel(run, null, useI18n())).toBe('执行过程')
})
