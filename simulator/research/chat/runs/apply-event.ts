/*
 * Folds the events of a run, one at a time, into its record. The timeline holds the blocks in
 * order of arrival, and `process` mirrors those that are neither text nor image. `addStep` opens a
 * block in both lists and `change` updates both, so the other functions go through these two to
 * keep them in agreement. Ids built from a tool call, a compaction or a message lead later events
 * back to the block that an earlier one opened, so events have to be applied in order.
 */
import type { RunEnd, RunEvent, UserInput } from './run-events'
import { usageOf, type Block, type RunRecord, type TokenUsage } from './run-record'

/**
 * Picks the members of the event union with the given type, so that a handler sees their fields
 * without a cast.
 */
type EventOf<Type extends RunEvent['type']> = Extract<RunEvent, { type: Type }>

/**
 * Milliseconds between two times, or null without a start, as for images.
 */
const elapsed = (from: string | undefined, to: string) => (from ? Date.parse(to) - Date.parse(from) : null)

/** Updates the record with one event, so that the event stream and the record always agree. */
export function applyEvent(run: RunRecord, event: RunEvent): void {
  // A stage event has no number, so it must return before `last_seq` is set; all others were
  // numbered before they came here.
  if (event.type === 'stage') {
    run.stage = event.stage
    return
  }
  run.last_seq = event.seq!
  // An event that stands for no stage leaves the former one in place.
  const code = stageAfter(event)
  if (code) run.stage = { code, at: event.at }
  switch (event.type) {
    case 'thinking_delta':
    case 'text_delta':
      return write(run, event)
    case 'assistant_message_end':
      return endMessage(run, event)
    case 'usage':
      // Each usage event reports its own share, so the shares add up over the run.
      run.usage = sum(run.usage, usageOf(event.usage, 1))
      run.usage_source = 'assistant_usage'
      return
    case 'session_stats':
      return takeStats(run, event)
    case 'tool_start':
      return addStep(run, event, { id: `tool:${event.tool_call_id}`, kind: 'tool', ...toolFields(event) })
    case 'tool_update':
      return change(run, `tool:${event.tool_call_id}`, { detail: event.detail })
    case 'tool_end':
      return endTool(run, event)
    case 'tool_operation_started':
      // Execution is tracked apart from the call that `tool_start` opened: `end` looks at this
      // status to tell a command that was under way from one that had not begun.
      return change(run, `tool:${event.tool_call_id}`, {
        operation_id: event.operation_id,
        fingerprint: event.fingerprint,
        execution_status: 'executing',
        execution_started_at: event.at,
      })
    case 'tool_operation_finished':
      // The finishing time and duration of the block itself come with `tool_end`, which also sets
      // the status again from its own error flag.
      return change(run, `tool:${event.tool_call_id}`, {
        execution_status: event.success ? 'executed' : 'failed',
        execution_finished_at: event.at,
        execution_success: event.success,
        status: event.success ? 'completed' : 'failed',
      })
    case 'tool_operation_uncertain':
      // With a status other than running the block is closed, so the end of the run does not
      // overwrite it.
      return change(run, `tool:${event.tool_call_id}`, {
        execution_status: 'uncertain',
        execution_finished_at: event.at,
        status: 'uncertain',
        finished_at: event.at,
      })
    case 'tool_images':
      return addImages(run, event)
    case 'compaction_start':
      return addStep(run, event, { id: `compaction:${event.compaction_id}`, kind: 'compaction', reason: event.reason })
    case 'compaction_end':
      return change(run, `compaction:${event.compaction_id}`, {
        status: event.status,
        finished_at: event.at,
        duration_ms: event.duration_ms,
      })
    case 'command_result':
      Object.assign(run, { command: event.command, target_session_id: event.target_session_id })
      return
    case 'user_input_requested':
    case 'user_input_answered':
    case 'user_input_delivered':
    case 'user_input_cancelled':
      // The event carries the whole request, so one function can show each of these four states.
      return showQuestion(run, event.tool_call_id, event.user_input)
    case 'completed':
    case 'failed':
    case 'cancelled':
    case 'suspended':
      return end(run, event)
    // These change no block; beyond `last_seq`, only `started` leaves a trace, through its stage.
    case 'started':
    case 'assistant_message_start':
    case 'steering_applied':
    case 'resource_update':
    case 'task_update':
    case 'workspace_changed':
      return
    default:
      // The compiler asks here what a new type of event changes in the record.
      event satisfies never
  }
}

/**
 * Undefined means that the event has no stage of its own. After a tool, a compaction or a
 * delivered answer it is the model's turn again, hence the shared result at the end.
 */
function stageAfter(event: RunEvent): string | undefined {
  switch (event.type) {
    case 'started':
      return event.pi_reused ? 'waiting_model' : 'starting_pi'
    case 'thinking_delta':
      return 'thinking'
    case 'text_delta':
      return 'answering'
    case 'tool_start':
      return `tool:${event.name}`
    case 'compaction_start':
      return 'compacting'
    case 'user_input_requested':
      return 'waiting_user_input'
    case 'session_stats':
      return event.phase === 'final' ? 'finalizing' : 'waiting_model'
    case 'tool_end':
    case 'compaction_end':
    case 'user_input_delivered':
      return 'waiting_model'
  }
}

/** Adds a block to the timeline and, unless it is text or an image, to the list of steps. */
function addStep(run: RunRecord, { seq, at }: RunEvent, step: Partial<Block> & Pick<Block, 'id' | 'kind'>): void {
  // The order of the spread counts: a step may override the defaults, as an image does with its
  // status and start, but the number is that of the event.
  const block: Block = { content: '', status: 'running', duration_ms: null, started_at: at, ...step, seq: seq! }
  run.timeline.push(block)
  const { id, kind, content, status, duration_ms, name, detail, reason } = block
  if (kind === 'text' || kind === 'image') return
  const item = { kind, content, status, duration_ms, name, detail, reason }
  // This id has to agree with `processId`, or `change` would not find the item again.
  run.process.push({ id: kind === 'thinking' ? `thinking-${seq}` : id, ...item })
}

/**
 * Does nothing for an unknown id, so an event about a block that was never opened is passed over.
 */
function change(run: RunRecord, id: string, fields: Partial<Block>): void {
  const block = run.timeline.find((candidate) => candidate.id === id)
  if (!block) return
  Object.assign(block, fields)
  const item = run.process.find((candidate) => candidate.id === processId(block))
  const { content, status, duration_ms, detail } = block
  // Text and image blocks have no item. For thinking the content is copied as well, since it grows
  // with each delta; for other kinds the last argument is false, which `Object.assign` ignores.
  if (item) Object.assign(item, { status, duration_ms, detail }, block.kind === 'thinking' && { content })
}

/** A thinking step has an id of its own in the list of steps. */
export const processId = ({ id, kind, seq }: Block): string => (kind === 'thinking' ? `thinking-${seq}` : id)

function write(run: RunRecord, event: EventOf<'thinking_delta' | 'text_delta'>): void {
  const kind = event.type === 'text_delta' ? 'text' : 'thinking'
  const { message_id, content_index, delta, at } = event
  const id = `${kind}:${message_id}:${content_index}`
  // Deltas of one message and content index share a block: "Hel" and then "lo" for index 0 of
  // message m1 both lead to text:m1:0, whose content becomes "Hello". Only the first of them goes
  // on to open a block.
  const block = run.timeline.findLast((candidate) => candidate.id === id)
  if (block) return change(run, id, { content: block.content + delta })
  run.message_boundaries = true
  const before = run.timeline.at(-1)
  // A new block means that the thinking just before it is done. This has to happen before
  // `addStep`, after which the thinking is no longer the last block.
  if (before?.kind === 'thinking' && before.status === 'running') {
    change(run, before.id, { status: 'completed', finished_at: at, duration_ms: elapsed(before.started_at, at) })
  }
  addStep(run, event, { id, kind, content: delta, message_id, content_index })
}

function endMessage(run: RunRecord, { message_id, stop_reason, at }: EventOf<'assistant_message_end'>): void {
  // Stop reasons other than these two count as a normal end.
  const status = { error: 'failed', aborted: 'cancelled' }[stop_reason] ?? 'completed'
  // Only text and thinking blocks carry a message id, so tools started in the meantime keep
  // running.
  for (const block of run.timeline.filter((candidate) => candidate.message_id === message_id)) {
    const duration_ms = elapsed(block.started_at, at)
    change(run, block.id, { status, finished_at: at, duration_ms, stop_reason })
  }
}

const toolFields = ({ tool_call_id, name, detail }: EventOf<'tool_start' | 'tool_end'>) => ({
  tool_call_id,
  name,
  detail,
})

function endTool(run: RunRecord, event: EventOf<'tool_end'>): void {
  const { is_error, duration_ms, at: finished_at } = event
  const status = is_error ? 'failed' : 'completed'
  // Name and detail are set again because the detail at the end replaces the one from the start.
  change(run, `tool:${event.tool_call_id}`, { ...toolFields(event), status, duration_ms, finished_at })
}

function addImages(run: RunRecord, event: EventOf<'tool_images'>): void {
  const { tool_call_id, tool: name } = event
  for (const image of event.images) {
    const { content_index } = image
    // The content index keeps several images of one call apart, though they share the number of
    // their event.
    const id = `image:${tool_call_id}:${content_index}`
    // An image is complete as soon as it arrives, so the end of the run passes it over, and
    // without a start it gets no duration.
    const fields = { name, tool_call_id, content_index, image_run_id: run.id, image, status: 'completed' }
    addStep(run, event, { id, kind: 'image', ...fields, started_at: undefined })
  }
}

function showQuestion(run: RunRecord, callId: string, input: UserInput): void {
  const { id, questions, answers, delivery_state } = input
  // Consumed delivery outweighs the status of the request and becomes `resumed`, which the block
  // shows as completed. A pending request shows as waiting for the user; other states pass through
  // unchanged.
  const state = delivery_state === 'consumed' ? 'resumed' : input.status
  const status = { pending: 'waiting_user_input', resumed: 'completed' }[state as string] ?? state
  const detail = { kind: 'user_input' as const, request_id: id, status: state, questions, answers }
  change(run, `tool:${callId}`, { status, detail, user_input_id: id })
}

function takeStats(run: RunRecord, { phase, stats }: EventOf<'session_stats'>): void {
  // Read before it is replaced, since the turn's cost is the growth of the session's cost since
  // the previous stats of this run. With 0.40 and then 0.55 the turn costs 0.15; the first stats
  // have nothing to compare with and give null.
  const before = run.native_stats
  run.native_stats = stats
  run.stats_status = phase === 'final' ? 'available' : 'partial'
  const { tokens, contextWindow: limit, percent } = stats.contextUsage
  run.context = { tokens, limit, percent, source: 'pi_rpc' }
  run.cost = { turn_usd: before ? stats.cost - before.cost : null, session_usd: stats.cost }
  if (phase === 'final') run.usage_source = 'pi_rpc'
}

function end(run: RunRecord, event: EventOf<RunEnd>): void {
  // Renames the type to status and the user's message to error, and takes the number out, as the
  // record already has it in `last_seq`. What is left of the event is copied over as it is.
  const { type: status, at: finished_at, seq: _, user_message: error, ...ending } = event
  Object.assign(run, ending, { status, error, finished_at, duration_ms: elapsed(run.created_at, finished_at) })
  // Blocks still open share the fate of the run: if it is cancelled, a running thinking block
  // becomes cancelled too. Blocks closed earlier keep their status.
  for (const block of run.timeline.filter((candidate) => candidate.status === 'running')) {
    // The outcome of a command that was still executing is unknown.
    const isExecuting = block.execution_status === 'executing'
    const execution = isExecuting && { status: 'uncertain', execution_status: 'uncertain' }
    // The execution fields come last so that `uncertain` wins over the run's status; when they are
    // false, the spread adds nothing.
    change(run, block.id, { status, finished_at, duration_ms: elapsed(block.started_at, finished_at), ...execution })
  }
}

/**
 * Returns a new object and leaves both arguments alone. The keys are taken from the first, so the
 * second must have them all.
 */
function sum(a: TokenUsage, b: TokenUsage): TokenUsage {
  const keys = Object.keys(a) as (keyof TokenUsage)[]
  return Object.fromEntries(keys.map((key) => [key, a[key] + b[key]])) as unknown as TokenUsage
}
