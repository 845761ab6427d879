import { createHash, randomUUID } from 'node:crypto'
import { drawChart } from './chart-image'
import type { MessageBlock, Question, RunNews, ToolDetail } from './run-events'
import type { RuntimeSession } from './runtime-session'

/** What the agent does with a question, one reply of the model after the other. */
export type Script = (Reply | ((heard: string[]) => Reply))[]

/** The model thinks and writes; then it calls tools or asks the user. A reply that does neither is the answer. */
export interface Reply {
  think?: string
  say?: string
  tools?: ToolCall[]
  ask?: Ask
  /** The run fails in the middle of the text. */
  fail?: { error_code: string; user_message?: string }
  /** In place of all that: shortens what the model has to read. */
  compact?: boolean
}

export interface ToolCall {
  name: string
  detail: ToolDetail
  output?: string
  ms?: number
  failed?: boolean
  /** Curves of a picture that it makes. */
  chart?: number[][]
}

export interface Ask {
  questions: Question[]
  allow_skip?: boolean
  /** The run ends here; the answer begins another one. */
  suspend?: boolean
}

export interface Moment {
  /** Milliseconds after the one before. */
  after: number
  news: RunNews
  image?: { id: string; bytes: Buffer }
}

const LETTER_MS = 11
/** Their effect on the workspace is tracked and reported apart. */
const TRACKED_TOOLS = ['write', 'edit', 'bash']

/** The reply as it is told, except for what the user is asked. History needs no small pieces. */
export function* momentsOf(reply: Reply, runtime: RuntimeSession, inPieces = true): Generator<Moment> {
  if (reply.compact) return yield* compact(runtime)
  yield* speak(reply, runtime, inPieces)
  for (const call of reply.fail ? [] : (reply.tools ?? [])) yield* useTool(call, runtime)
}

function* compact(runtime: RuntimeSession): Generator<Moment> {
  const compaction_id = randomUUID()
  const duration_ms = 1600
  yield { after: 100, news: { type: 'compaction_start', compaction_id, reason: 'manual' } }
  runtime.compact()
  yield { after: duration_ms, news: { type: 'compaction_end', compaction_id, status: 'completed', duration_ms } }
  yield { after: 0, news: { type: 'command_result', command: 'compact' } }
}

function* speak(
  { think = '', say = '', tools, ask, fail }: Reply,
  runtime: RuntimeSession,
  inPieces: boolean,
): Generator<Moment> {
  const message_id = randomUUID()
  const texts = [
    { kind: 'thinking' as const, content: think },
    { kind: 'text' as const, content: say },
  ].filter(({ content }) => content !== '')
  const blocks: MessageBlock[] = texts.map((block, content_index) => ({ ...block, content_index }))

  yield { after: 600, news: { type: 'assistant_message_start' } }
  for (const { kind, content_index, content } of blocks) {
    for (const delta of inPieces ? content.match(/[\s\S]{1,4}/gu)! : [content]) {
      yield { after: LETTER_MS * delta.length, news: { type: `${kind}_delta`, message_id, content_index, delta } }
    }
  }
  const stop_reason = fail ? 'error' : tools || ask ? 'toolUse' : 'stop'
  yield { after: 0, news: { type: 'assistant_message_end', message_id, blocks, stop_reason } }
  yield { after: 0, news: { type: 'usage', usage: runtime.respond(think + say) } }
}

function* useTool(call: ToolCall, runtime: RuntimeSession): Generator<Moment> {
  const { name, detail, output, ms: duration_ms = 900, failed: is_error = false, chart } = call
  const tool_call_id = randomUUID()
  yield { after: 150, news: { type: 'tool_start', tool_call_id, name, detail } }
  const operation = { tool_call_id, tool: name, operation_id: randomUUID() }
  const isTracked = TRACKED_TOOLS.includes(name)
  if (isTracked) {
    const fingerprint = sha256(JSON.stringify(detail))
    yield { after: 0, news: { type: 'tool_operation_started', ...operation, fingerprint } }
    yield {
      after: duration_ms,
      news: { type: 'tool_operation_finished', ...operation, success: !is_error, duration_ms },
    }
  }
  runtime.useTool(output ?? '')
  const result = { ...detail, ...(output !== undefined && { output }) }
  yield {
    after: isTracked ? 0 : duration_ms,
    news: { type: 'tool_end', tool_call_id, name, detail: result, is_error, duration_ms },
  }
  if (!chart) return
  const bytes = drawChart(chart)
  const id = sha256(bytes)
  const images = [{ content_index: 0, image_id: id, mime_type: 'image/png', size_bytes: bytes.length }]
  yield { after: 0, news: { type: 'tool_images', tool_call_id, tool: name, images }, image: { id, bytes } }
}

const sha256 = (data: string | Buffer) => createHash('sha256').update(data).digest('hex')
