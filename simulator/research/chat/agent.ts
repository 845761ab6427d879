import { randomUUID } from 'node:crypto'
import { setTimeout as sleep } from 'node:timers/promises'
import { AgentRun, type RunOrigin } from './agent-run'
import { optionsOf, type Conversation, type Question, type Turn } from './conversation'
import type { Direction } from './direction'
import { Inquiry } from './inquiry'
import { conflict } from './refusal'
import type { Answer, Ending, RunEnd, UserInput } from './run-events'
import type { LineTrouble } from './run-line'
import { momentsOf, type Ask, type Reply, type Script } from './script'
import { acknowledge } from './scripts'
import { addTurn, beginRun, endRun } from './turns'

/** Works for one conversation: answers its questions in turn and listens to the user meanwhile. */
export class Agent {
  private stopping = new AbortController()
  private inquiry: Inquiry | null = null

  constructor(
    private readonly conversation: Conversation,
    private readonly direction: Direction,
    private readonly keep: (run: AgentRun) => void,
  ) {}

  submit(question: Question, mode: 'queue' | 'steer'): { run_id?: string; command?: string } {
    const { conversation } = this
    if (conversation.contextState !== 'ready') throw conflict('SESSION_CONTEXT_RECOVERY_REQUIRED')
    if (/^\/compact\b/.test(question.text)) return { run_id: this.compact(question), command: 'compact' }
    if (mode === 'steer' && !conversation.active) throw conflict('session_no_active_run')
    const hasTime = !conversation.isBusy && (conversation.queue.length === 0 || conversation.isPaused)
    if (hasTime) return { run_id: this.answer(question) }
    conversation.enqueue(question, mode)
    return mode === 'steer' ? { run_id: conversation.active!.id } : {}
  }

  answer(question: Question): string {
    const { script, line } = this.direction.playFor(question.text)
    return this.open(question, script, { line })
  }

  /** A further run of the last turn. */
  retry(question: Question): string {
    const turn = this.conversation.turns.at(-1)!
    const { script, retry = script } = this.direction.playFor(question.text)
    const run = this.begin({ ...modelOf(question), root_turn_id: turn.id })
    turn.runs.push(run)
    void this.work(run, turn, retry)
    return run.id
  }

  resumeQueue(): void {
    this.conversation.isPaused = false
    this.next()
  }

  stop(): void {
    if (!this.conversation.active && !this.inquiry) throw conflict('session_no_active_run')
    this.inquiry?.cancel()
    this.inquiry = null
    this.stopping.abort()
  }

  /** The user's word on what the agent asked, and the run that goes on with it. */
  hear(answers: Record<string, Answer>): { request: UserInput; run_id: string } {
    const inquiry = this.inquiry
    if (!inquiry?.isOpen) throw conflict('session_request_conflict')
    const { record, isOver } = inquiry.run
    const { root_turn_id } = record
    const run = isOver ? this.begin({ ...modelOf(record), root_turn_id }) : inquiry.run
    if (run !== inquiry.run) this.conversation.turn(root_turn_id).runs.push(run)
    const request = inquiry.answer(answers, run)
    this.conversation.touch()
    return { request, run_id: run.id }
  }

  /** The copy is a run of its own, which the conversation has no turn for. */
  copy(action: 'clone' | 'fork', turns: Turn[], add: (copy: Conversation) => void) {
    const { conversation } = this
    const copy = conversation.copy(action === 'clone' ? '（副本）' : '（分支）', turns)
    const operation = { command: action, session_operation: { action }, target_session_id: copy.id }
    const run = this.begin({ ...operation, model_id: '' })
    run.tell({ type: 'started', pi_reused: true })
    const finish = async () => {
      const isStopped = await this.pass(1200).then(
        () => false,
        () => true,
      )
      if (!isStopped) {
        add(copy)
        run.tell({ type: 'command_result', command: action, target_session_id: copy.id })
      }
      conversation.active = null
      conversation.touch()
      run.tell({ type: isStopped ? 'cancelled' : 'completed', command: action })
      this.next()
    }
    void finish()
    return { run_id: run.id, target_session_id: copy.id, command: action }
  }

  private compact(question: Question): string {
    const { conversation } = this
    if (conversation.isBusy || conversation.queue.length > 0) throw conflict('session_busy')
    if (conversation.turns.length === 0) throw conflict('session_command_needs_history')
    const command = 'compact'
    const skipped = { command, command_outcome: 'skipped', notice_code: 'context_too_short' }
    return conversation.turns.length < 2
      ? this.open(question, [], { command, ending: skipped })
      : this.open(question, [{ compact: true }], { command, ending: { command } })
  }

  private open(
    question: Question,
    script: Script,
    { command, ending, line }: { command?: string; ending?: Ending; line?: LineTrouble[] },
  ): string {
    const run = this.begin({ ...modelOf(question), ...(command && { command }) }, line)
    const { created_at } = run.record
    const message = { ...optionsOf(question), id: randomUUID(), content: question.text, created_at }
    void this.work(run, addTurn(this.conversation, run, message), script, ending)
    return run.id
  }

  private begin(origin: RunOrigin, line: LineTrouble[] = []): AgentRun {
    const run = new AgentRun(origin, [...line])
    this.keep(run)
    this.stopping = new AbortController()
    this.conversation.active = run
    this.conversation.touch()
    return run
  }

  private async work(run: AgentRun, turn: Turn, script: Script, ending?: Ending): Promise<void> {
    let heard: string[] = []
    try {
      await this.prepare(run)
      for (const next of script) {
        const reply = this.steered(run, turn, typeof next === 'function' ? next(heard) : next)
        for (const moment of momentsOf(reply, this.conversation.runtime)) {
          await this.pass(moment.after)
          run.play(moment)
        }
        if (reply.fail) return this.finish(run, turn, 'failed', reply.fail)
        if (reply.ask) ({ run, heard } = await this.ask(run, turn, reply.ask))
      }
      this.finish(run, turn, 'completed', ending)
    } catch (error) {
      if (!this.stopping.signal.aborted) throw error
      const { active } = this.conversation
      if (active) return this.finish(active, turn, 'cancelled')
      // The run ended when it asked, and the user has closed the question.
      run.record.logical_status = 'cancelled'
      this.conversation.touch()
    }
  }

  private async prepare(run: AgentRun): Promise<void> {
    for (const code of ['preparing_sandbox', 'starting_runtime']) {
      run.tell({ type: 'stage', stage: { code, at: new Date().toISOString() } })
      await this.pass(250)
    }
    beginRun(this.conversation, run)
  }

  /** The reply with a word on what the user has added meanwhile. */
  private steered(run: AgentRun, turn: Turn, reply: Reply): Reply {
    const added = this.conversation.takeSteering()
    for (const { id, text, delivery_mode, created_at, ...options } of added) {
      const place = { run_id: run.id, event_seq: run.record.last_seq + 1, created_at }
      turn.messages.push({ id, role: 'user', content: text, delivery_mode, ...optionsOf(options), ...place })
      const { workspace_references, asset_references } = options
      run.tell({ type: 'steering_applied', message_id: id, text, workspace_references, asset_references })
    }
    const say = [...added.map(({ text }) => acknowledge(text)), reply.say].filter(Boolean).join('\n\n')
    return added.length > 0 ? { ...reply, say } : reply
  }

  private async ask(run: AgentRun, turn: Turn, ask: Ask): Promise<{ run: AgentRun; heard: string[] }> {
    const { conversation, stopping } = this
    const inquiry = (this.inquiry = new Inquiry(conversation, run, ask))
    conversation.touch()
    if (ask.suspend) {
      endRun(conversation, turn, run, 'suspended')
      conversation.active = null
    }
    const stopped = new Promise<never>((_, reject) => {
      stopping.signal.addEventListener('abort', () => reject(stopping.signal.reason))
    })
    const answered = await Promise.race([inquiry.answered, stopped])
    if (answered.run === run) await this.pass(400)
    else await this.prepare(answered.run)
    inquiry.deliver(answered.run)
    this.inquiry = null
    return answered
  }

  private finish(run: AgentRun, turn: Turn, end: RunEnd, ending?: Ending): void {
    const { conversation } = this
    conversation.active = null
    if (ending?.error_code === 'SESSION_CONTEXT_MISSING') conversation.changeContext('recovery_required', null)
    endRun(conversation, turn, run, end, ending)
    if (end === 'completed') this.next()
    else conversation.isPaused = conversation.queue.length > 0
  }

  private next(): void {
    const { conversation } = this
    if (conversation.isBusy || conversation.isPaused) return
    const waiting = conversation.queue.shift()
    if (waiting) this.answer(waiting)
  }

  private pass = (milliseconds: number) =>
    sleep(milliseconds / this.direction.speed, undefined, { signal: this.stopping.signal, ref: false })
}

const modelOf = ({ model_id, thinking_level }: Pick<Question, 'model_id' | 'thinking_level'>) => ({
  model_id,
  thinking_level,
})
