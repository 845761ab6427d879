/*
 * Plays scripted answers as the runs of a conversation, at a speed that can change meanwhile. A
 * question starts a run at once or waits in the conversation's queue; `work` plays the script beat
 * by beat, and a completed run calls up the next waiting question. Each run gets a fresh abort
 * controller: stopping rejects the pause or wait under way, and the catch in `work` settles what
 * becomes of the run. The active run, the queue and the pause flag are kept on the conversation,
 * not here.
 */
import { randomUUID } from 'node:crypto'
import { setTimeout as sleep } from 'node:timers/promises'
import type { UserData } from '../user-data'
import { AgentRun, type RunOrigin } from './runs/agent-run'
import { optionsOf, type Conversation, type Question, type Turn } from './conversation'
import { UserInputRequest } from './user-input-request'
import { isThinking } from '../models'
import { conflict } from '../refusal'
import type { Answer, Ending, RunEnd, UserInput } from './runs/run-events'
import type { StreamFault } from './runs/run-stream'
import { beatsOf, type Ask, type Reply, type Script } from './script'
import { acknowledge, scenarioFor, type Scenario } from './scripts'
import { addTurn, beginRun, endRun } from './turns'

/** A queued message with this word is rejected when its turn comes. */
const REJECTED = /拒收/
/**
 * The longest single sleep in milliseconds, and so the longest time before a changed speed takes
 * hold.
 */
const PAUSE_STEP_MS = 50

/** The agent of one conversation: answers queued questions in order and takes steering and user input meanwhile. */
export class Agent {
  /**
   * Replaced for each run, because an aborted signal stays aborted and would end the next run at
   * its first pause.
   */
  private stopping = new AbortController()
  /**
   * Kept apart from the active run, since a suspended run leaves its question open after it has
   * ended.
   */
  private inputRequest: UserInputRequest | null = null

  constructor(
    private readonly conversation: Conversation,
    private readonly user: UserData,
    private readonly onRunStarted: (run: AgentRun) => void,
  ) {}

  submit(question: Question, mode: 'queue' | 'steer'): { run_id?: string; command?: string } {
    const { conversation } = this
    // Checked before the command and the mode, so it refuses compaction and steering as well.
    if (conversation.contextState !== 'ready') throw conflict('SESSION_CONTEXT_RECOVERY_REQUIRED')
    if (/^\/compact\b/.test(question.text)) return { run_id: this.compact(question), command: 'compact' }
    if (mode === 'steer' && !conversation.active) throw conflict('session_no_active_run')
    // While the queue is paused, a new question may start ahead of those waiting; otherwise it
    // lines up behind them.
    const canStart = !conversation.isBusy && (conversation.waiting.length === 0 || conversation.isPaused)
    if (canStart) return { run_id: this.answer(question) }
    conversation.enqueue(question, mode)
    // A steering message joins the run under way and gets its id; a queued one has no run yet.
    return mode === 'steer' ? { run_id: conversation.active!.id } : {}
  }

  answer(question: Question): string {
    return this.open(question, this.scenarioFor(question))
  }

  /** Starts another run in the last turn. */
  retry(question: Question): string {
    // Needs at least one turn. The new run takes the turn's id as its root and is added to the
    // runs before it.
    const turn = this.conversation.turns.at(-1)!
    // A scenario without a retry script plays its usual one again.
    const { script, retry = script } = this.scenarioFor(question)
    const run = this.begin({ ...modelOf(question), root_turn_id: turn.id })
    turn.runs.push(run)
    void this.work(run, turn, retry)
    return run.id
  }

  resumeQueue(): void {
    // Cleared first, because `next` returns at once while the queue is paused.
    this.conversation.isPaused = false
    this.next()
  }

  stop(): void {
    // With a suspended run nothing is active, yet its open question can still be closed.
    if (!this.conversation.active && !this.inputRequest) throw conflict('session_no_active_run')
    this.inputRequest?.cancel()
    this.inputRequest = null
    this.stopping.abort()
  }

  /** Takes the user's answers to the open question; returns the run that continues with them. */
  answerInput(answers: Record<string, Answer>): { request: UserInput; run_id: string } {
    const inputRequest = this.inputRequest
    if (!inputRequest?.isOpen) throw conflict('session_request_conflict')
    const { record, isOver } = inputRequest.run
    const { root_turn_id } = record
    // A run that ended when it asked can't go on, so another one under the same root takes the
    // answers; a run still waiting simply continues.
    const run = isOver ? this.begin({ ...modelOf(record), root_turn_id }) : inputRequest.run
    if (run !== inputRequest.run) this.conversation.turn(root_turn_id).runs.push(run)
    const request = inputRequest.answer(answers, run)
    this.conversation.touch()
    return { request, run_id: run.id }
  }

  /** Cloning or forking is a run of its own that adds no turn to the conversation. */
  copy(action: 'clone' | 'fork', turns: Turn[], add: (copy: Conversation) => void) {
    const { conversation } = this
    const copy = conversation.copy(action === 'clone' ? '（副本）' : '（分支）', turns)
    const operation = { command: action, session_operation: { action }, target_session_id: copy.id }
    const run = this.begin({ ...operation, model_id: '' })
    run.emit({ type: 'started', pi_reused: true })
    const finish = async () => {
      // Makes a flag of the rejection that a stop causes. Nobody awaits `finish`, so the rejection
      // would otherwise go unhandled.
      const isStopped = await this.pause(1200).then(
        () => false,
        () => true,
      )
      if (!isStopped) {
        // The copy is handed over only after the pause, so a stopped command adds no conversation.
        add(copy)
        run.emit({ type: 'command_result', command: action, target_session_id: copy.id })
      }
      // Must precede `next`, which may make another run active; clearing it afterwards would lose
      // that run.
      conversation.active = null
      conversation.touch()
      run.emit({ type: isStopped ? 'cancelled' : 'completed', command: action })
      this.next()
    }
    void finish()
    return { run_id: run.id, target_session_id: copy.id, command: action }
  }

  private compact(question: Question): string {
    const { conversation } = this
    // Compaction doesn't queue: it is refused while the conversation is busy or messages wait.
    if (conversation.isBusy || conversation.waiting.length > 0) throw conflict('session_busy')
    if (conversation.turns.length === 0) throw conflict('session_command_needs_history')
    const command = 'compact'
    const skipped = { command, command_outcome: 'skipped', notice_code: 'context_too_short' }
    // A single turn is too short: the script is empty and the run completes with the outcome
    // `skipped`. From two turns on, one compacting step is played.
    return conversation.turns.length < 2
      ? this.open(question, { script: [] }, { command, ending: skipped })
      : this.open(question, { script: [{ compact: true }] }, { command, ending: { command } })
  }

  private scenarioFor(question: Question): Scenario {
    // The planned fields come last and replace those chosen by the question's words. Each call
    // uses up one planned entry, a retry included.
    return { ...scenarioFor(question, this.conversation, this.user), ...this.user.agentControl.takePlanned() }
  }

  private open(
    question: Question,
    { script, streamFaults, billing = 'settled' }: Scenario,
    { command, ending }: { command?: string; ending?: Ending } = {},
  ): string {
    const run = this.begin({ ...modelOf(question), ...(command && { command }) }, streamFaults)
    run.billing = billing
    const { created_at } = run.record
    const message = { ...optionsOf(question), id: randomUUID(), content: question.text, created_at }
    // Not awaited, so the caller has the run's id while the script is still playing. The turn is
    // added before the work begins.
    void this.work(run, addTurn(this.conversation, run, message), script, ending)
    return run.id
  }

  private begin(origin: RunOrigin, streamFaults: StreamFault[] = []): AgentRun {
    // The run gets a list of its own, so the scenario's array isn't shared with it.
    const run = new AgentRun(origin, [...streamFaults])
    this.onRunStarted(run)
    this.stopping = new AbortController()
    this.conversation.active = run
    this.conversation.touch()
    return run
  }

  private async work(run: AgentRun, turn: Turn, script: Script, ending?: Ending): Promise<void> {
    const { runtime } = this.conversation
    const { model_id, thinking_level } = run.record
    const context = {
      runtime,
      workspace: this.user.workspace,
      isLive: true,
      taskFiles: new Set<string>(),
      isThinking: isThinking(model_id, thinking_level),
    }
    // What the user chose last. A step written as a function is built from it only when its turn
    // comes.
    let choices: string[] = []
    try {
      await this.prepare(run)
      for (const next of script) {
        // Steering is picked up between replies, so a message that arrives during the beats of one
        // reply waits for the next.
        const reply = this.steered(run, turn, typeof next === 'function' ? next(choices) : next)
        for (const beat of beatsOf(reply, { ...context, runId: run.id })) {
          await this.pause(beat.after ?? 0)
          if (beat.until) await this.unlessStopped(beat.until)
          run.play(beat)
        }
        // Comes after the beats, so whatever the reply had to say is told before the run fails.
        if (reply.fail) return this.finish(run, turn, 'failed', reply.fail)
        // The answers may arrive with another run; the rest of the script must play in that one.
        if (reply.ask) ({ run, choices } = await this.ask(run, turn, reply.ask))
        if (reply.ask?.isLost) return this.finish(run, turn, 'failed', { error_code: 'pi_continuation_failed' })
      }
      this.finish(run, turn, 'completed', ending)
    } catch (error) {
      // `run` can be out of date here: if `ask` is interrupted after a new run has begun, the
      // variable still holds the suspended one.
      const { active } = this.conversation
      if (!this.stopping.signal.aborted) {
        // For example a write to a path that has become a directory: the run fails, the simulator goes on.
        return this.finish(active ?? run, turn, 'failed', { error_code: 'tool_failed', user_message: String(error) })
      }
      if (active) return this.finish(active, turn, 'cancelled')
      // The run ended when it asked, and the user has closed the question.
      run.record.logical_status = 'cancelled'
      this.conversation.touch()
    }
  }

  private async prepare(run: AgentRun): Promise<void> {
    // Two pauses of 250 make 500 ms at speed 1 and 5 ms at speed 100 before the run counts as
    // begun.
    for (const code of ['preparing_sandbox', 'starting_runtime']) {
      run.emit({ type: 'stage', stage: { code, at: new Date().toISOString() } })
      await this.pause(250)
    }
    beginRun(this.conversation, run)
  }

  /** Applies pending steering messages and acknowledges them in the reply. */
  private steered(run: AgentRun, turn: Turn, reply: Reply): Reply {
    const added = this.conversation.takeSteering()
    for (const { id, text, delivery_mode, created_at, ...options } of added) {
      // Taken before the event below is emitted, so that the message points to the number this
      // event will get.
      const place = { run_id: run.id, event_seq: run.record.last_seq + 1, created_at }
      turn.messages.push({ id, role: 'user', content: text, delivery_mode, ...optionsOf(options), ...place })
      const { workspace_references, asset_references } = options
      run.emit({ type: 'steering_applied', message_id: id, text, workspace_references, asset_references })
    }
    const { locales } = this.user.edition.capabilities
    // The acknowledgements go ahead of the reply's own words; the filter keeps a reply without
    // words from leaving a blank paragraph.
    const say = [...added.map(({ text }) => acknowledge(text, locales)), reply.say].filter(Boolean).join('\n\n')
    return added.length > 0 ? { ...reply, say } : reply
  }

  private async ask(run: AgentRun, turn: Turn, ask: Ask): Promise<{ run: AgentRun; choices: string[] }> {
    const { conversation } = this
    const inputRequest = new UserInputRequest(conversation, run, ask)
    this.inputRequest = inputRequest
    conversation.touch()
    // Suspending ends this run now and leaves none active while the user thinks; the answer then
    // brings a new run.
    if (ask.suspend) {
      endRun(conversation, turn, run, 'suspended')
      conversation.active = null
    }
    const answered = await this.unlessStopped(inputRequest.answered)
    // The same run goes on after a short pause, while a new one first passes through its starting
    // stages.
    if (answered.run === run) await this.pause(400)
    else await this.prepare(answered.run)
    this.inputRequest = null
    if (ask.isLost) inputRequest.lose()
    else inputRequest.deliver(answered.run)
    return answered
  }

  private finish(run: AgentRun, turn: Turn, end: RunEnd, ending?: Ending): void {
    const { conversation } = this
    conversation.active = null
    if (ending?.error_code === 'SESSION_CONTEXT_MISSING') conversation.changeContext('recovery_required', null)
    endRun(conversation, turn, run, end, ending)
    // Only a completed run calls up the next question. After a failure or a stop the waiting ones
    // are held until the queue is resumed or a new question completes.
    if (end === 'completed') this.next()
    else conversation.isPaused = conversation.waiting.length > 0
  }

  private next(): void {
    const { conversation } = this
    if (conversation.isBusy || conversation.isPaused) return
    const [waiting] = conversation.waiting
    if (!waiting) return
    if (REJECTED.test(waiting.text)) {
      Object.assign(waiting, { status: 'rejected', error_code: 'workspace_reference_unavailable' })
      conversation.touch()
      // Goes on to the next message. This ends only because `waiting` no longer lists a rejected
      // one, although it stays in the queue.
      return this.next()
    }
    // Looked up by identity, since rejected messages may stand ahead of it in the queue.
    conversation.queue.splice(conversation.queue.indexOf(waiting), 1)
    this.answer(waiting)
  }

  /**
   * Ends the wait, not the work: after a stop, the result of `work` is ignored. The signal is the
   * one in force at the time of the call.
   */
  private unlessStopped<Value>(work: Promise<Value>): Promise<Value> {
    const { signal } = this.stopping
    const stopped = new Promise<never>((_, reject) => signal.addEventListener('abort', () => reject(signal.reason)))
    return Promise.race([work, stopped])
  }

  /** In short steps: a new speed also holds for a pause that has begun. */
  private pause = async (milliseconds: number) => {
    // `rest` counts script time and `step` real time. A pause of 1200 takes 24 steps of 50 ms at
    // speed 1, but a single step of 12 ms at speed 100.
    for (let rest = milliseconds; rest > 0;) {
      const { speed } = this.user.agentControl
      const step = Math.min(rest / speed, PAUSE_STEP_MS)
      // With `ref: false` a sleeping run doesn't keep the process alive.
      await sleep(step, undefined, { signal: this.stopping.signal, ref: false })
      rest -= step * speed
    }
  }
}

const modelOf = ({ model_id, thinking_level }: Pick<Question, 'model_id' | 'thinking_level'>) => ({
  model_id,
  thinking_level,
})
