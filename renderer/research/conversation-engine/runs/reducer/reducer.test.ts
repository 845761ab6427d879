/*
 * Checks how run events are applied, by folding short event lists into a run record and comparing
 * its timeline, process steps, stage and usage. Expected ids and times follow from an event's
 * position: a delta in third place opens text-3, and a run ended by its fourth event lasts 4000
 * ms. A fold can also continue from an earlier record, which lets several outcomes branch off the
 * same start.
 */
import { describe, expect, test } from 'vitest'
import { second, fold, type Event } from '../testing/helpers'
import type { ConversationRun, TimelineBlock } from '@/renderer/research/foundation/records/conversation-run'
import { applyRunEvent } from './apply-run-event'

/**
 * Missing fields join as empty strings, so a block without an execution status leaves a trailing
 * space that callers may have to trim.
 */
const shown = (run: ConversationRun, ...fields: (keyof TimelineBlock)[]) =>
  run.timeline.map((block) => fields.map((field) => block[field]).join(' '))

const bash = { tool_call_id: 'c1', name: 'bash' }
/**
 * Shares call id c1 with the plain bash events, so that both kinds meet on the same block.
 */
const operation = { tool_call_id: 'c1', operation_id: 'o1', tool: 'bash' }
const text = (message_id: string, content_index: number, delta: string): Event => ({
  type: 'text_delta',
  message_id,
  content_index,
  delta,
})

// The check uses toBe, so an ignored event must hand back the very same object; an equal copy
// would fail.
describe('events that change nothing return the same record', () => {
  // The start event takes number 1, which makes seq 1 a repeat, and the stage at second 30 makes
  // one at second 29 too early.
  const running = fold([{ type: 'started' }, { type: 'stage', stage: { code: 'queued', at: second(30) } }])
  const ended = fold([{ type: 'completed' }], running)
  test.each<[string, ConversationRun, Event]>([
    ['a repeated number', running, { type: 'text_delta', seq: 1, delta: 'x' }],
    ['no number', running, { type: 'text_delta', delta: 'x' }],
    ['a broken number', running, { type: 'text_delta', seq: 1.5, delta: 'x' }],
    ['an earlier stage', running, { type: 'stage', stage: { code: 'thinking', at: second(29) } }],
    ['a stage without time', running, { type: 'stage', stage: { code: 'thinking', at: 'soon' } }],
    ['a stage after the end', ended, { type: 'stage', stage: { code: 'thinking', at: second(99) } }],
    ['a command result after the end', ended, { type: 'command_result', seq: 9, command: 'clone' }],
  ])('%s', (_, run, event) => expect(applyRunEvent(run, event)).toBe(run))

  test('but a type handled elsewhere still counts', () => {
    // Number 2 is new, so last_seq advances even though the timeline stays as it was.
    const next = applyRunEvent(running, { type: 'workspace_changed', seq: 2 })
    expect(next).toMatchObject({ last_seq: 2, timeline: running.timeline })
  })
})

describe('agent output', () => {
  test("follows its message's order, and thinking ends where the answer starts", () => {
    // Index 2 arrives before index 1, yet the blocks come out sorted by index, and the last delta
    // joins the existing "b" to give "bc".
    const run = fold([
      { type: 'thinking_delta', message_id: 'm1', content_index: 0, delta: 'hm' },
      text('m1', 2, 'b'),
      text('m1', 1, 'a'),
      text('m1', 2, 'c'),
    ])
    expect(shown(run, 'id', 'status', 'content')).toEqual([
      'thinking:m1:0 completed hm',
      'text:m1:1 running a',
      'text:m1:2 running bc',
    ])
    // Thinking began at second 1 and the first text arrived at second 2, hence 1000 ms.
    expect(run.timeline[0]).toMatchObject({ finished_at: second(2), duration_ms: 1000 })
    // The process list holds the thinking step alone; streamed text does not appear there.
    expect(run.process).toEqual([expect.objectContaining({ id: 'thinking-1', status: 'completed', content: 'hm' })])
    expect(run.stage?.code).toBe('answering')
  })

  test('without a message id continues the last block until the model reports its usage', () => {
    const parts: Event[] = ['a', 'b'].map((delta) => ({ type: 'text_delta', delta }))
    expect(shown(fold(parts), 'id', 'content')).toEqual(['text-1 ab'])
    // The usage event takes second place, so the next delta cannot join text-1 and opens a block
    // named after its own number, 3.
    expect(shown(fold([parts[0], { type: 'usage' }, parts[1]]), 'id', 'content')).toEqual(['text-1 a', 'text-3 b'])
  })

  test('is replaced by the complete message when it ends', () => {
    // The message lists only index 0 as text, so the block at index 1 disappears, and the image
    // entry adds no block. The other message, m0, must stay running.
    const end = (stop_reason?: string): Event => ({
      type: 'assistant_message_end',
      message_id: 'm1',
      stop_reason,
      blocks: [{ kind: 'text', content_index: 0, content: 'whole' }, { kind: 'image' }],
    })
    const start = [text('m0', 0, 'other'), text('m1', 0, 'who'), text('m1', 1, 'dropped')]
    // No stop reason means completed, "error" means failed and "aborted" means cancelled.
    const statuses = [undefined, 'error', 'aborted'].map((reason) =>
      shown(fold([...start, end(reason)]), 'id', 'status', 'content'),
    )
    expect(statuses).toEqual(
      ['completed', 'failed', 'cancelled'].map((status) => ['text:m0:0 running other', `text:m1:0 ${status} whole`]),
    )
  })

  test('can be applied again to an older record', () => {
    // A block list's index moves on to the newest version, so going back to the older record needs
    // a fresh index. Both blocks must still be found there, although the newer record has removed
    // them.
    const older = fold([text('m1', 0, 'a'), text('m1', 1, 'b')])
    const newer = fold([text('m1', 0, '!'), { type: 'assistant_message_end', message_id: 'm1', blocks: [] }], older)
    expect(newer.timeline).toEqual([])
    expect(shown(fold([text('m1', 1, 'c')], older), 'content')).toEqual(['a', 'bc'])
  })
})

describe('tool steps', () => {
  const start: Event = { type: 'tool_start', ...bash }
  const end: Event = { type: 'tool_end', ...bash }
  const failedEnd: Event = { ...end, is_error: true }
  const began: Event = { type: 'tool_operation_started', ...operation }
  const finished: Event = { type: 'tool_operation_finished', ...operation }
  const made: Event = { ...finished, success: true }
  // The expected text is the status followed by the execution status. A single word means that no
  // operation was tracked for the call, as when bash ends as merely observed.
  test.each<[string, string, Event[]]>([
    ['nobody tracked what bash did', 'observed', [start, end]],
    ['bash failed by itself', 'failed', [start, failedEnd]],
    ['another tool', 'completed', [start, end].map((event) => ({ ...event, name: 'search' }))],
    ['the change was made', 'completed executed', [start, began, made, end]],
    ['made, but bash reports an error', 'failed executed', [start, began, made, failedEnd]],
    ['nothing was said of the outcome', 'uncertain uncertain', [start, began, finished, end]],
    ['the change failed', 'failed failed', [start, began, { ...finished, error: 'no space' }, end]],
    ['the outcome was lost', 'uncertain uncertain', [start, began, { ...began, type: 'tool_operation_uncertain' }]],
    ['the run ended meanwhile', 'uncertain uncertain', [start, began, { type: 'completed' }]],
    ['the run ended before bash did', 'observed', [start, { type: 'completed' }]],
    ['the run was suspended', 'suspended', [start, { type: 'suspended' }]],
  ])('%s: %s', (_, expected, events) => {
    const run = fold(events)
    expect(shown(run, 'status', 'execution_status').map((status) => status.trim())).toEqual([expected])
    // The process item must agree with the block's own status, the first word of the expected
    // text.
    expect(run.process.map(({ status }) => status)).toEqual([expected.split(' ')[0]])
  })

  test('without a call id, an end event closes the latest running call of that tool', () => {
    const [search, read] = ['search', 'read'].map((name): Event => ({ type: 'tool_start', name }))
    // The searches come first and second, the read third. The end event closes the second search,
    // not the read that started last, so the stage remains that of the read.
    const run = fold([search, search, read, { type: 'tool_end', name: 'search', content: 'found', duration_ms: 5 }])
    expect(shown(run, 'id', 'status', 'content')).toEqual([
      'tool:seq-1 running ',
      'tool:seq-2 completed found',
      'tool:seq-3 running ',
    ])
    // Without a call id the two lists name the same call differently: by event number in the
    // timeline, by a tool- prefix in the process list.
    expect(run.process.map(({ id }) => id)).toEqual(['tool:tool-1', 'tool:tool-2', 'tool:tool-3'])
    expect(run.stage?.code).toBe('tool:read')
  })

  test('a fetched page keeps only its fixed fields', () => {
    const fetched = {
      type: 'tool_end',
      tool_call_id: 'c1',
      name: 'yune_web_fetch',
      content: 'the page',
      is_error: true,
    }
    // The raw error text gives way to the fixed code fetch_failed, and neither the page's content
    // nor the output field is kept.
    const run = fold([{ ...fetched, detail: { kind: 'fetch', host: 'a.cn', error: 'ECONNRESET', output: 'x' } }])
    expect(run.timeline[0]).toMatchObject({
      content: '',
      detail: { kind: 'fetch', host: 'a.cn', error: 'fetch_failed' },
    })
    // toMatchObject ignores extra keys, so the absence of the output needs its own check.
    expect(run.timeline[0].detail).not.toHaveProperty('output')
  })

  test('images name the file their call read, if it is inside the workspace', () => {
    const read = (type: string, path?: string): Event => ({
      type,
      tool_call_id: 'c1',
      name: 'read',
      detail: { kind: 'file', path },
    })
    const image = { content_index: 0, image_id: 'a'.repeat(64), mime_type: 'image/png', size_bytes: 9 }
    const images: Event = { type: 'tool_images', tool_call_id: 'c1', tool: 'read', images: [image] }
    // The start has no path, so the image arrives before its source is known. The update supplies
    // the path, reduced to a/b.png relative to the workspace, and the image already in the
    // timeline must receive it.
    const run = fold([
      read('tool_start'),
      images,
      read('tool_update', '/home/yune/workspace/./a//b.png'),
      read('tool_end'),
    ])
    expect(run.timeline[1]).toMatchObject({ id: 'image:c1:0', image_source_path: 'a/b.png' })
    // The number 3 belongs to the update that brought the path, while the status comes from the
    // end event after it.
    expect(run.image_read_attempts).toEqual([
      { run_id: 'r1', tool_call_id: 'c1', path: 'a/b.png', seq: 3, status: 'succeeded' },
    ])
    // A path outside the workspace leaves no attempt behind, even though the start had named a
    // valid one.
    expect(fold([read('tool_start', 'a.png'), read('tool_update', '/etc/passwd')]).image_read_attempts).toEqual([])
  })
})

// Each row gives the final event, then the status it leaves on the running compaction and on the
// running text. Only a cancelled run cancels its compaction; the other endings interrupt it.
test.each([
  ['completed', 'interrupted', 'completed'],
  ['cancelled', 'cancelled', 'cancelled'],
  ['failed', 'interrupted', 'failed'],
  ['suspended', 'interrupted', 'suspended'],
])('a run that ends %s leaves a compaction %s and a text %s', (type, compaction, written) => {
  // "paused" is not an accepted end status, so the compaction keeps running until the run itself
  // ends.
  const run = fold([
    { type: 'compaction_start', compaction_id: 'k1', reason: 'odd' },
    { type: 'compaction_end', compaction_id: 'k1', status: 'paused' },
    { type: 'text_delta', delta: 'a' },
    { type },
  ])
  expect(shown(run, 'id', 'status')).toEqual([`compaction:k1 ${compaction}`, `text-3 ${written}`])
  expect(run).toMatchObject({ status: type, finished_at: second(4), duration_ms: 4000 })
})

describe('token totals', () => {
  const usage = (values: object): Event => ({ type: 'usage', usage: values })
  const whole = usage({ input: 10, cacheRead: 5, cacheWrite: 0, output: 3 })

  test('an unknown part makes its totals permanently unknown', () => {
    // Input 10, cache read 5 and cache write 0 make 15 input tokens; with 3 of output the total is
    // 18.
    const first = fold([whole])
    expect(first.usage).toMatchObject({
      input_tokens: 15,
      uncached_input_tokens: 10,
      total_tokens: 18,
      request_count: 1,
    })
    expect(first.context).toEqual({ tokens: 18, limit: null, percent: null, source: 'last_model_usage' })
    // The first report lacks an output count but states a total of 7. Input becomes 15 + 1 + 15 =
    // 31 and the total 18 + 7 + 18 = 43, while output stays null even after a complete report
    // follows.
    const partial = fold([usage({ input: 1, cacheRead: 0, cacheWrite: 0, totalTokens: 7 }), whole], first)
    expect(partial.usage).toMatchObject({ input_tokens: 31, output_tokens: null, total_tokens: 43, request_count: 3 })
    // Here the cache counts are missing, so input and total become null, but output is still
    // known: 3 + 1 = 4.
    expect(fold([usage({ input: 1, output: 1 })], first).usage).toMatchObject({
      input_tokens: null,
      output_tokens: 4,
      total_tokens: null,
    })
  })

  test('the summary is counted once', () => {
    const end = { type: 'completed', summary_usage: { input: 1, output: 2, cacheRead: 0, cacheWrite: 0 } }
    // The summary adds 1 to the 15 input tokens and 3 to the total of 18, and counts as a second
    // request.
    const counts = { input_tokens: 16, total_tokens: 21, request_count: 2 }
    expect(fold([whole, end])).toMatchObject({
      usage: counts,
      usage_source: 'assistant_usage',
      summary_usage_counted: true,
    })
    // The starting record already carries the flag, so the summary adds nothing and the total
    // stays 18.
    expect(fold([whole, end], { id: 'r1', summary_usage_counted: true }).usage).toMatchObject({ total_tokens: 18 })
  })

  test("the runtime's delta overrides the model's reports within the same session", () => {
    // Every counter and the cost equal count, so the delta between two snapshots is simply the
    // difference of their counts.
    const stats = (count: number, sessionId = 's') => ({
      sessionId,
      userMessages: count,
      assistantMessages: count,
      toolCalls: count,
      toolResults: count,
      totalMessages: count,
      tokens: { input: count, output: count, cacheRead: count, cacheWrite: count, total: count * 4 },
      cost: count,
      contextUsage: { tokens: 50, contextWindow: 200, percent: 25 },
    })
    const native = (phase: string, value: object): Event => ({ type: 'session_stats', phase, stats: value })
    // From 2 to 5 each counter grows by 3: input, cache read and cache write give 9, and output
    // brings the total to 12. The request count of 1 matches the single model report.
    const run = fold([native('baseline', stats(2)), whole, native('final', stats(5))])
    expect(run).toMatchObject({
      usage: { input_tokens: 9, total_tokens: 12, request_count: 1 },
      usage_source: 'pi_rpc',
      stats_status: 'available',
      cost: { turn_usd: 3, session_usd: 5 },
      context: { tokens: 50, limit: 200, percent: 25, source: 'pi_rpc' },
    })
    // Losing a later final snapshot lowers the status to partial even after complete statistics.
    expect(fold([{ type: 'stats_unavailable', phase: 'final' }], run).stats_status).toBe('partial')
    // Counters below the baseline, or a snapshot from another session, give no usable delta, so
    // the model's own total of 18 stands and the turn's cost is unknown.
    for (const other of [stats(1), stats(9, 'other')]) {
      const lost = fold([native('baseline', stats(2)), whole, native('final', other)])
      expect(lost).toMatchObject({ usage: { total_tokens: 18 }, stats_status: 'partial', cost: { turn_usd: null } })
    }
  })
})

test("a question's status is tracked on the tool call that asked it", () => {
  const asked = fold([
    { type: 'tool_start', tool_call_id: 'c1', name: 'ask' },
    { type: 'user_input_requested', user_input: { id: 'q1', tool_call_id: 'c1', status: 'pending', questions: [1] } },
  ])
  // The block's status describes the tool call, and the status inside its detail describes the
  // question; the two differ in wording.
  const stateOf = ({ timeline, stage }: ConversationRun) => ({
    toolCall: timeline[0].status,
    question: timeline[0].detail?.status,
    stage: stage?.code,
  })
  expect(stateOf(asked)).toEqual({ toolCall: 'waiting_user_input', question: 'pending', stage: 'waiting_user_input' })
  // Each follow-up starts from the same asked record and names only the question, so the block
  // must be found by the id stored with the request.
  const then = (type: string) => stateOf(fold([{ type, user_input_id: 'q1' }], asked))
  expect(then('user_input_answered')).toEqual({
    toolCall: 'answered',
    question: 'answered',
    stage: 'waiting_user_input',
  })
  expect(then('user_input_delivered')).toEqual({ toolCall: 'completed', question: 'resumed', stage: 'waiting_model' })
  expect(then('user_input_cancelled')).toEqual({ toolCall: 'cancelled', question: 'cancelled', stage: undefined })
})

test('an unnecessary compaction is not a failure, and failures show a catalog message', () => {
  const skipped = { command: 'compact', outcome: 'skipped', notice_code: 'context_too_short' }
  // The completed event repeats the skip along with an error code, which must not reach the
  // record.
  const result = fold([
    { type: 'command_result', ...skipped },
    { type: 'completed', ...skipped, error_code: 'x' },
  ])
  expect(result).toMatchObject({
    command_outcome: 'skipped',
    notice: '当前上下文较短，无需压缩。',
    error_code: undefined,
  })
  // A failure after the skip clears both the outcome and its notice.
  const failed = fold([
    { type: 'command_result', ...skipped },
    { type: 'failed', error_code: 'model_rate_limited', error: 'HTTP 429 key=1' },
  ])
  expect(failed).toMatchObject({ command_outcome: undefined, notice: undefined })
  // The event's raw error text must not be shown; the message is chosen by the error code.
  expect(failed.error).toBe('模型请求过于频繁，本轮已停止，请稍后重试或切换模型。')
})
