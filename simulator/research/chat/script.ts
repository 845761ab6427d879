import { createHash, randomUUID } from 'node:crypto'
import type { Workspace } from '../workspace/workspace'
import { drawChart } from '../samples/chart-image'
import { saveAsset, startJob, writeFile, writeSideFiles, type AssetSave, type JobStart } from './effects'
import type { MessageBlock, Question, RunEventBody, ToolDetail } from './runs/run-events'
import type { RuntimeSession } from './runs/runtime-session'

/** The model's replies to one question. A function is called when its turn comes, with the user's latest choices. */
export type Script = (Reply | ((choices: string[]) => Reply))[]

/** The model thinks and writes; then it calls tools or asks the user. A reply that does neither is the answer. */
export interface Reply {
  think?: string
  say?: string
  /** Characters per text delta; 4 by default. A delta takes the same time whatever its size. */
  chunk?: number
  tools?: ToolCall[]
  ask?: Ask
  /** The run fails in the middle of the text. */
  fail?: { error_code: string; user_message?: string }
  /** Compacts the context and does nothing else; "auto" is a compaction that the user did not ask for. */
  compact?: boolean | 'auto'
}

export interface ToolCall {
  name: string
  detail: ToolDetail
  output?: string
  ms?: number
  failed?: boolean
  /** Nobody learns how the command ended. */
  isUncertain?: boolean
  /** Curves of a picture that it returns. */
  chart?: number[][]
  /** A workspace file, proposed while the tool runs and written when it ends, unless it fails. */
  write?: { path: string; content: string }
  /** Files that a command leaves behind; null deletes one. */
  files?: Record<string, string | Buffer | null>
  save?: AssetSave
  /** Starts a backtest, an analysis or a tuning; the tool lasts until that has ended. */
  job?: JobStart
}

export interface Ask {
  questions: Question[]
  allow_skip?: boolean
  /** The run ends here; the answer begins another one. */
  suspend?: boolean
  /** The answer is saved, but the run cannot go on with it. */
  isLost?: boolean
}

/** A wait, then an event. The generator's code after a beat runs only if the run was not stopped meanwhile. */
export interface Beat {
  /** Milliseconds after the previous beat. */
  after?: number
  until?: Promise<unknown>
  body?: RunEventBody
  image?: { id: string; bytes: Buffer }
}

export interface RunContext {
  runId: string
  runtime: RuntimeSession
  workspace: Workspace
  /** History is recorded whole, without deltas. */
  isLive: boolean
  /** Without it the model only writes. */
  isThinking: boolean
  /** The files that the run has written into its task folder so far. */
  taskFiles: Set<string>
}

const DELTA_MS = 44
/** Their effect on the workspace is tracked and reported by operation events. */
const TRACKED_TOOLS = ['write', 'edit', 'bash']

/** The events of a reply, except for its question to the user. */
export function* beatsOf(reply: Reply, context: RunContext): Generator<Beat> {
  if (reply.compact) return yield* compact(context.runtime, reply.compact === 'auto')
  yield* speak(reply, context)
  for (const call of reply.fail ? [] : (reply.tools ?? [])) yield* useTool(call, context)
}

function* compact(runtime: RuntimeSession, isAutomatic: boolean): Generator<Beat> {
  const compaction_id = randomUUID()
  const duration_ms = 1600
  yield { after: 100, body: { type: 'compaction_start', compaction_id, reason: isAutomatic ? 'threshold' : 'manual' } }
  runtime.compact()
  yield { after: duration_ms, body: { type: 'compaction_end', compaction_id, status: 'completed', duration_ms } }
  if (!isAutomatic) yield { body: { type: 'command_result', command: 'compact' } }
}

function* speak({ think = '', say = '', chunk = 4, tools, ask, fail }: Reply, context: RunContext): Generator<Beat> {
  const message_id = randomUUID()
  const thought = context.isThinking ? think : ''
  const texts = [
    { kind: 'thinking' as const, content: thought },
    { kind: 'text' as const, content: say },
  ].filter(({ content }) => content !== '')
  const blocks: MessageBlock[] = texts.map((block, content_index) => ({ ...block, content_index }))

  yield { after: 600, body: { type: 'assistant_message_start' } }
  for (const { kind, content_index, content } of blocks) {
    const deltas = content.match(new RegExp(`[\\s\\S]{1,${chunk}}`, 'gu'))!
    for (const delta of context.isLive ? deltas : [content]) {
      const after = DELTA_MS * (context.isLive ? 1 : deltas.length)
      yield { after, body: { type: `${kind}_delta`, message_id, content_index, delta } }
    }
  }
  const plannedStop = tools || ask ? 'toolUse' : 'stop'
  const stop_reason = fail ? 'error' : plannedStop
  yield { body: { type: 'assistant_message_end', message_id, blocks, stop_reason } }
  yield { body: { type: 'usage', usage: context.runtime.respond(thought + say) } }
}

function* useTool(call: ToolCall, context: RunContext): Generator<Beat> {
  const { name, detail, output, ms: duration_ms = 900, failed: is_error = false, chart } = call
  const tool_call_id = randomUUID()
  yield { after: 150, body: { type: 'tool_start', tool_call_id, name, detail: { ...detail, exitCode: undefined } } }
  const operation = { tool_call_id, tool: name, operation_id: randomUUID() }
  const isTracked = TRACKED_TOOLS.includes(name)
  if (isTracked) {
    yield { body: { type: 'tool_operation_started', ...operation, fingerprint: sha256(JSON.stringify(detail)) } }
  }
  const use = { tool_call_id, duration_ms, context }
  if (call.write) yield* writeFile(call.write, is_error, use)
  else if (call.save) yield* saveAsset(call.save, use)
  else if (call.job) yield* startJob(call.job, use)
  else if (name === 'bash' && output && context.isLive) yield* printLines(call, tool_call_id, duration_ms)
  else yield { after: duration_ms }
  if (call.isUncertain) return yield { body: { type: 'tool_operation_uncertain', ...operation } }
  if (call.files) yield* writeSideFiles(call.files, context)
  if (isTracked) yield { body: { type: 'tool_operation_finished', ...operation, success: !is_error, duration_ms } }

  context.runtime.useTool(output ?? '')
  const result = { ...detail, ...(output !== undefined && { output }) }
  yield { body: { type: 'tool_end', tool_call_id, name, detail: result, is_error, duration_ms } }
  if (!chart) return
  const bytes = drawChart(chart)
  const id = sha256(bytes)
  const images = [{ content_index: 0, image_id: id, mime_type: 'image/png', size_bytes: bytes.length }]
  yield { body: { type: 'tool_images', tool_call_id, tool: name, images }, image: { id, bytes } }
}

/** A running command has no exit code yet. */
function* printLines({ name, detail, output = '' }: ToolCall, tool_call_id: string, ms: number): Generator<Beat> {
  const lines = output.split('\n')
  for (let count = 1; count <= lines.length; count++) {
    const partial = { ...detail, exitCode: undefined, output: lines.slice(0, count).join('\n') }
    yield { after: ms / lines.length, body: { type: 'tool_update', tool_call_id, name, detail: partial } }
  }
}

const sha256 = (data: string | Buffer) => createHash('sha256').update(data).digest('hex')
