/*
 * Tests how run records are combined: several runs into one logical turn, turns with messages into
 * rows, and fetched pages into the runs already held. Records come either from fold, which plays
 * events through the real reducer, or from small builders that fill in only what a case needs.
 * Many expectations compare ids in order, because position and absence of duplicates are the main
 * things at stake. Some use toBe, where the same object must be returned and not an equal copy.
 */
import { describe, expect, test } from 'vitest'
import type { ConversationMessage } from '@/renderer/research/foundation/records/sessions'
import { fold, second, type Event } from './testing/helpers'
import { buildConversationEntries, mergeTurnRuns } from './logical-turns'
import { liveRunMessages, mergeProcessPage, mergeRunMaps } from './merging'
import { normalizeRun } from './normalize-run'
import type {
  ConversationRun,
  ProcessItem,
  RunSource,
  TimelineBlock,
} from '@/renderer/research/foundation/records/conversation-run'

/**
 * The map keeps the order of the arguments, which several tests choose to differ from the order of
 * time.
 */
const mapOf = (...runs: ConversationRun[]) => new Map(runs.map((run) => [run.id, run]))
const run = (id: string, at: number, fields: Partial<RunSource> = {}) =>
  normalizeRun({ id, status: 'running', created_at: second(at), ...fields })
const idsOf = (list: readonly { id: string }[]) => list.map(({ id }) => id)
const text = (id: string, message_id: string, seq: number, content = ''): TimelineBlock => ({
  id,
  message_id,
  seq,
  content,
  kind: 'text',
  status: 'completed',
  duration_ms: null,
})
const step = (id: string): ProcessItem => ({
  id,
  kind: 'thinking',
  content: '',
  status: 'completed',
  duration_ms: null,
})

describe('a logical turn of several runs', () => {
  const usage = { type: 'usage', usage: { input: 1, output: 2, cacheRead: 0, cacheWrite: 0 } }
  const question: Event = {
    type: 'tool_start',
    tool_call_id: 'q',
    name: 'ask',
    detail: { kind: 'user_input', status: 'pending' },
  }
  const say = (delta: string): Event => ({ type: 'text_delta', message_id: 'm', delta })
  // fold numbers these events 1 to 4, so the text block has seq 2 and the question seq 3. The run
  // is suspended with the question still pending.
  const asked = fold([usage, say('你好'), question, { type: 'suspended' }], { id: 'r1', root_turn_id: 't' })
  // The second run starts a minute later and shares the root turn id, which is what joins it to
  // the first.
  const goesOn = { id: 'r2', root_turn_id: 't', created_at: second(60) }
  const detail = { kind: 'user_input', status: 'answered' }
  const answered = { type: 'tool_end', tool_call_id: 'q', name: 'ask', detail }

  test('is one record: shared items appear once, at their first position', () => {
    // This run repeats message m with longer text and ends the call q that the first run opened.
    // Only 'x' is new, and having no message id it becomes 'text-3'.
    const later = fold([say('你好，世界'), answered, { type: 'text_delta', delta: 'x' }], goesOn)
    // The later run is put in first, so the expected order of included_run_ids cannot come from
    // the map.
    const runs = mapOf(later, asked)
    const turn = mergeTurnRuns(runs).get('t')!
    expect(turn).toMatchObject({ id: 't', status: 'running', included_run_ids: ['r1', 'r2'], created_at: second(0) })
    // Shared blocks keep the first run's id and seq but show the later content and status. The new
    // block had seq 3 in its own run and is renumbered to 8, behind the blocks of the first run.
    expect(turn.timeline.map(({ id, seq, status, content }) => [id, seq, status, content])).toEqual([
      ['r1:text:m:0', 2, 'completed', '你好，世界'],
      ['r1:tool:q', 3, 'completed', ''],
      ['r2:text-3', 8, 'running', 'x'],
    ])
    expect(turn.timeline[1].detail).toEqual({ kind: 'user_input', status: 'answered' })
    // A new map holding the same run objects must give the identical turn object.
    expect(mergeTurnRuns(new Map(runs)).get('t')).toBe(turn)
  })

  test('sums only the figures that every run reports', () => {
    // Each usage event counts 1 + 2 = 3 tokens, so two runs give 6 tokens and 2 requests.
    const whole = mergeTurnRuns(mapOf(asked, fold([usage, { type: 'completed' }], goesOn))).get('t')!
    expect(whole).toMatchObject({ duration_ms: expect.any(Number), usage: { total_tokens: 6, request_count: 2 } })
    // The second run has reported no usage and has not ended, so the token total and the duration
    // are null, while the request count still covers the one known request.
    const open = mergeTurnRuns(mapOf(asked, fold([], goesOn))).get('t')!
    expect(open).toMatchObject({ duration_ms: null, usage: { total_tokens: null, request_count: 1 } })
  })

  test('with one run is that run, unless the service sends turn-level data', () => {
    expect(mergeTurnRuns(mapOf(asked)).get('t')).toBe(asked)
    // The logical_status field alone is enough to turn a single run into a merged record with the
    // turn's id.
    const turn = mergeTurnRuns(mapOf({ ...asked, logical_status: 'running' })).get('t')
    expect(turn).toMatchObject({ id: 't', status: 'running', included_run_ids: ['r1'] })
  })
})

test('each turn follows its last message; one without messages is placed by start time', () => {
  const message = (id: string, at: number, fields: Partial<ConversationMessage> = {}): ConversationMessage => ({
    id,
    role: 'user',
    content: id,
    created_at: second(at),
    ...fields,
  })
  const messages = [
    message('u1', 1, { run_id: 'r1' }),
    message('a1', 2, { run_id: 'r1', role: 'assistant' }),
    message('steer', 50, { delivery_mode: 'steer' }),
    message('u2', 20),
  ]
  // created_at is removed after normalizing, and the run ends up in the last row.
  const undated = { ...run('r9', 0), created_at: undefined }
  const runs = mapOf(undated, run('r3', 30), run('r2', 10), run('r1', 1))
  const rows = buildConversationEntries(messages, runs).map((row) =>
    row.kind === 'message' ? row.message.id : row.run.id,
  )
  // r1 follows its last message, a1. r2 started at 10 and goes before u2, sent at 20; the steering
  // message of second 50 does not hold it back. r3 started at 30 and comes after u2.
  expect(rows).toEqual(['u1', 'a1', 'r1', 'steer', 'r2', 'u2', 'r3', 'r9'])
})

describe('a fetched page', () => {
  // By default the held run is the active one; passing null merges the page into a run that is not
  // live.
  const merge = (held: ConversationRun, page: RunSource, active: string | null = 'r') =>
    mergeRunMaps(mapOf(held), mapOf(normalizeRun(page)), active).get('r')!
  const streamed = run('r', 0, { last_seq: 9, timeline: [text('text:m:0', 'm', 3, 'live')], process: [step('a')] })

  test('never moves the live run backwards, but can end it', () => {
    const older = {
      id: 'r',
      status: 'running',
      last_seq: 5,
      timeline: [text('text:k:0', 'k', 1)],
      process: [step('b')],
    }
    // The page stands at seq 5 and the stream at 9. The page may add earlier blocks and steps and
    // fill in website_sources, but last_seq stays 9.
    const kept = merge(streamed, { ...older, website_sources: ['x'] })
    expect(kept).toMatchObject({ last_seq: 9, status: 'running', website_sources: ['x'] })
    expect(idsOf(kept.timeline)).toEqual(['text:k:0', 'text:m:0'])
    expect(idsOf(kept.process)).toEqual(['b', 'a'])
    // Without a last_seq the page cannot be placed against the stream, so its blocks and steps are
    // not taken.
    const unnumbered = merge(streamed, { ...older, last_seq: undefined })
    expect(idsOf(unnumbered.timeline)).toEqual(['text:m:0'])
    expect(idsOf(unnumbered.process)).toEqual(['a'])
    // A terminal status is accepted even from a page with a lower last_seq, and the result then
    // carries the page's 5.
    expect(merge(streamed, { ...older, status: 'completed' })).toMatchObject({ status: 'completed', last_seq: 5 })
  })

  test('that ends a run unseen keeps its finished steps, and offers those that were missed', () => {
    const tool = (id: string, seq: number, status: TimelineBlock['status']): TimelineBlock => ({
      ...text(id, '', seq),
      kind: 'tool',
      status,
    })
    // The three blocks cover a finished tool, a half-received text and a tool still running when
    // the stream was lost.
    const timeline = [tool('tool:a', 1, 'completed'), text('text:m:0', 'm', 2, 'par'), tool('tool:b', 3, 'running')]
    const final = { message_boundaries: true, final_message_id: 'm', timeline: [text('text:m:0', 'm', 2, 'partial')] }
    const page = { id: 'r', status: 'completed', last_seq: 12, duration_ms: 7, process_has_more: true, ...final }
    const merged = merge({ ...streamed, timeline, process_loaded: true }, page)
    expect(merged).toMatchObject({ status: 'completed', process_has_more: true, duration_ms: 7 })
    // The flag is cleared although the held run had it set, because steps up to seq 12 may not
    // have been seen.
    expect(merged.process_loaded).toBeFalsy()
    // The finished tool stays, the running one goes, and the text is replaced by the page's full
    // version.
    expect(merged.timeline.map(({ id, content }) => id + content)).toEqual(['tool:a', 'text:m:0partial'])
  })

  test('adds the final answer without duplicating it', () => {
    const tool: TimelineBlock = { ...text('tool:c', '', 2), kind: 'tool' }
    const ended = {
      ...streamed,
      status: 'completed',
      timeline: [tool, text('text-3', 'm', 3), text('text-4', 'other', 4)],
    }
    const final = {
      message_boundaries: true,
      final_message_id: 'm',
      final_summary: { text: 's', source: 'model' as const },
    }
    const page = { id: 'r', status: 'failed', last_seq: 9, ...final, timeline: [text('text:m:0', 'm', 5, 'final')] }
    const merged = merge(ended, page, null)
    expect(merged).toMatchObject({ status: 'failed', ...final })
    // Both 'text-3' and the page's block carry message m, and only the page's one remains.
    // 'text-4' belongs to another message and is kept.
    expect(idsOf(merged.timeline)).toEqual(['tool:c', 'text-4', 'text:m:0'])
  })

  test('without a final message replaces streamed text only with its own', () => {
    const stopped = { ...streamed, status: 'cancelled' }
    const page = { id: 'r', status: 'cancelled', last_seq: 9, message_boundaries: true }
    // The page brings no text of its own, so the streamed text is the only copy and must survive.
    expect(idsOf(merge(stopped, page, null).timeline)).toEqual(['text:m:0'])
    // Once the page has a text block, the streamed one is dropped, even though the two belong to
    // different messages.
    expect(idsOf(merge(stopped, { ...page, timeline: [text('x', 'n', 1)] }, null).timeline)).toEqual(['x'])
  })

  test.each(['completed', 'unknown'])('keeps steps that were already loaded of a run that is %s', (status) => {
    const loaded = {
      ...streamed,
      status,
      process_loaded: true,
      process_has_more: true,
      process_cursor: 'c2',
    }
    const merged = merge(loaded, { id: 'r', status, last_seq: 12, process_has_more: false }, null)
    // The page says there are no more steps, yet the held paging state wins. It describes how far
    // the loaded steps reach, and losing the cursor 'c2' would cut off the rest.
    expect(merged).toMatchObject({ last_seq: 12, process_loaded: true, process_has_more: true, process_cursor: 'c2' })
    expect(idsOf(merged.process)).toEqual(['a'])
  })

  test('drops runs it does not list, except the running turn', () => {
    const held = mapOf(run('old', 0), run('r1', 1, { root_turn_id: 't' }), run('r2', 2, { root_turn_id: 't' }))
    // The active run r2 belongs to turn t, so its sibling r1 is kept too, while 'old' is dropped.
    expect([...mergeRunMaps(held, new Map(), 'r2').keys()]).toEqual(['r1', 'r2'])
    const messages = ['old', 'r1', 'r2', undefined].map((run_id, at): ConversationMessage => ({
      id: `m${at}`,
      role: 'user',
      content: '',
      run_id,
    }))
    // m0 belongs to a run outside the turn, m2 is in the given set and m3 has no run, which leaves
    // m1.
    expect(idsOf(liveRunMessages(messages, 'r2', held, new Set(['m2'])))).toEqual(['m1'])
  })

  test('of steps applies to all runs of the turn', () => {
    const held = mapOf(run('t', 0, { process: [step('a')] }), run('r2', 1, { root_turn_id: 't' }), run('other', 2))
    // Each segment repeats step a, which the held run already has, and adds step b.
    const segment = (run_id: string) => ({ run_id, timeline: [], process: [step('a'), step('b')] })
    const page = {
      path_revision: '1',
      root_turn_id: 't',
      segments: [segment('t'), segment('gone')],
      has_more: true,
      next_cursor: 'n',
    }
    const merged = mergeProcessPage(held, page)
    expect(merged.get('t')).toMatchObject({
      process: [{ id: 'a' }, { id: 'b' }],
      process_count: 2,
      process_cursor: 'n',
    })
    // r2 has no segment of its own but belongs to turn t, so it is marked as loaded as well. The
    // run 'other' is left alone.
    expect([...merged.values()].map(({ process_loaded }) => process_loaded)).toEqual([true, true, undefined])
  })
})
