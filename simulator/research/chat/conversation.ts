import { randomUUID } from 'node:crypto'
import type { AgentRun } from './runs/agent-run'
import { missing } from '../refusal'
import type { UserInput } from './runs/run-events'
import { RuntimeSession } from './runs/runtime-session'
import { shorten } from './scripts/text'

export interface MessageOptions {
  model_id: string
  thinking_level?: string | null
  workspace_references?: { kind: string; path: string }[]
  asset_references?: { kind: string; id: string }[]
}

export type Question = MessageOptions & { text: string }

/** Stored times name no zone, but are UTC; those of live events name it. */
export const withoutZone = (time: string): string => time.replace('Z', '')

export const optionsOf = (question: MessageOptions): MessageOptions => {
  const { model_id, thinking_level, workspace_references, asset_references } = question
  return { model_id, thinking_level, workspace_references, asset_references }
}

export interface Message extends Partial<MessageOptions> {
  id: string
  role: 'user' | 'assistant'
  content: string
  run_id: string
  delivery_mode?: 'queue' | 'steer'
  event_seq?: number
  created_at: string
}

/** A question and all that the agent did for it; its id is that of its first run. */
export interface Turn {
  id: string
  messages: Message[]
  runs: AgentRun[]
}

export interface QueuedMessage extends MessageOptions {
  id: string
  text: string
  delivery_mode: 'queue' | 'steer'
  status: 'pending' | 'rejected'
  error_code: string | null
  source: null
  created_at: string
}

export interface ContextJob {
  id: string
  status: 'running' | 'completed'
}

/** The state of one conversation. The agent changes it; the routes build their responses from it. */
export class Conversation {
  readonly id: string = randomUUID()
  runtime = new RuntimeSession()
  pinned = false
  sourceChannel: string | null = null
  updatedAt = new Date()
  turns: Turn[] = []
  queue: QueuedMessage[] = []
  isPaused = false
  inputs: UserInput[] = []
  ratings = new Map<string, 'up' | 'down'>()
  /** The run in progress: an answer, a clone or a fork. */
  active: AgentRun | null = null
  pathId = randomUUID()
  pathRevision = 1
  contextState: 'ready' | 'recovering' | 'recovery_required' = 'ready'
  contextRevision = 1
  contextJob: ContextJob | null = null
  /** While false, it is unknown whether the last question can be edited. */
  isContextVerified = true
  private revision = 1
  private finishedTurns = 0
  private seenTurns = 0
  private lastFinished: { status: string; root_turn_id: string } | null = null

  constructor(public title: string) {}

  get isBlocked(): boolean {
    return this.inputs.some(({ status, delivery_state }) => {
      return (
        status === 'pending' || (status === 'answered' && delivery_state !== 'consumed' && delivery_state !== 'failed')
      )
    })
  }

  get isBusy(): boolean {
    return this.active !== null || this.isBlocked
  }

  /** The queued messages whose turn is still to come. */
  get waiting(): QueuedMessage[] {
    return this.queue.filter(({ status }) => status === 'pending')
  }

  get lastQuestion(): Message | undefined {
    return this.turns.at(-1)?.messages.find(({ role, delivery_mode }) => role === 'user' && delivery_mode !== 'steer')
  }

  /** The search covers the title and all messages. */
  mentions(words: string): boolean {
    const messages = this.turns.flatMap((turn) => turn.messages.map(({ content }) => content))
    return [this.title, ...messages].some((text) => text.toLowerCase().includes(words.toLowerCase()))
  }

  enqueue(question: Question, delivery_mode: 'queue' | 'steer'): void {
    const fixed = { status: 'pending', error_code: null, source: null } as const
    const created_at = new Date().toISOString()
    const { text } = question
    this.queue.push({ id: randomUUID(), text, ...optionsOf(question), delivery_mode, ...fixed, created_at })
    this.touch()
  }

  /** Removes and returns the queued messages that steer the active run. */
  takeSteering(): QueuedMessage[] {
    const steering = this.waiting.filter(({ delivery_mode }) => delivery_mode === 'steer')
    this.queue = this.queue.filter((message) => !steering.includes(message))
    return steering
  }

  changeContext(state: Conversation['contextState'], job: ContextJob | null): void {
    this.contextState = state
    this.contextJob = job
    this.contextRevision++
  }

  /** Marks a change that the conversation list shows. */
  touch(at = new Date()): void {
    this.revision++
    this.updatedAt = at
  }

  finishTurn(run: AgentRun, at?: Date): void {
    const { status, root_turn_id } = run.record
    this.lastFinished = { status, root_turn_id }
    this.finishedTurns++
    this.touch(at)
  }

  markSeen(count = this.finishedTurns): void {
    this.seenTurns = Math.max(this.seenTurns, Math.min(count, this.finishedTurns))
    this.revision++
  }

  /** Invalidates the turns that the client has loaded. */
  changePath(): void {
    this.pathId = randomUUID()
    this.pathRevision++
  }

  turn(id: string): Turn {
    const turn = this.turns.find((candidate) => candidate.id === id)
    if (!turn) throw missing('session_path_changed')
    return turn
  }

  /** A new conversation that begins with the finished turns of this one. */
  copy(title: string, turns: Turn[]): Conversation {
    const copy = new Conversation(`${shorten(this.title)}${title}`)
    copy.turns = turns.map((turn) => ({ ...turn, messages: [...turn.messages], runs: [...turn.runs] }))
    copy.runtime = new RuntimeSession(turns.at(-1)?.runs.at(-1)?.record.native_stats?.contextUsage.tokens)
    copy.isContextVerified = false
    return copy
  }

  private get state() {
    if (this.inputs.some(({ status }) => status === 'pending')) return 'awaiting_approval'
    if (this.active) return 'running'
    return this.waiting.length > 0 ? 'queued' : 'idle'
  }

  activity() {
    return {
      state: this.state,
      revision: this.revision,
      completion_seq: this.finishedTurns,
      read_completion_seq: this.seenTurns,
      last_completion: this.lastFinished,
    }
  }

  summary() {
    return {
      id: this.id,
      title: this.title,
      pinned: this.pinned,
      updated_at: withoutZone(this.updatedAt.toISOString()),
      active_run_id: this.active?.id ?? null,
      current_path_id: this.pathId,
      path_revision: String(this.pathRevision),
      source_channel: this.sourceChannel,
      activity: this.activity(),
    }
  }

  context() {
    const canEdit = this.isContextVerified && this.contextState === 'ready' && !this.isBusy
    const questions = this.turns.flatMap(({ messages }) => messages.filter(({ role }) => role === 'user'))
    return {
      state: this.contextState,
      revision: this.contextRevision,
      reason: this.contextState === 'recovery_required' ? 'SESSION_CONTEXT_MISSING' : null,
      job: this.contextJob,
      messages: questions.map(({ id }) => ({ id, can_edit: canEdit && id === this.lastQuestion?.id })),
    }
  }
}
