/*
 * Follows one question from the moment it is asked until the answer reaches a run, and reports
 * each stage as events on that run. The constructor stores the input in the conversation and opens
 * a tool call; `answer` saves the choices and settles `answered`; `deliver` then closes the tool
 * call. The run that receives the answer may differ from the one that asked, so most steps take
 * the run as an argument. The current state is a single input record, shared with
 * `conversation.inputs`.
 */
import { randomUUID } from 'node:crypto'
import type { AgentRun } from './runs/agent-run'
import type { Conversation } from './conversation'
import type { Answer, Question, UserInput, UserInputEvent } from './runs/run-events'
import type { Ask } from './script'

const TOOL = 'ask_user'

/** A question that the agent asks the user, until the answer is delivered to a run. */
export class UserInputRequest {
  /**
   * Settled by `answer` alone. After `lose` or `cancel` without an answer it stays pending, so
   * code that waits for it must not count on it then.
   */
  readonly answered: Promise<{ run: AgentRun; choices: string[] }>
  /**
   * Stays the same when another run takes over, which ties the repeated start of the tool call to
   * its end.
   */
  private readonly callId = randomUUID()
  private readonly askedAt = Date.now()
  private input: UserInput
  private resolve!: (answered: { run: AgentRun; choices: string[] }) => void

  constructor(
    private readonly conversation: Conversation,
    readonly run: AgentRun,
    { questions, allow_skip = false }: Ask,
  ) {
    // The executor runs at once, so `resolve` is set before the constructor goes on.
    this.answered = new Promise((resolve) => (this.resolve = resolve))
    this.input = {
      id: randomUUID(),
      session_id: conversation.id,
      path_id: conversation.pathId,
      run_id: run.id,
      root_turn_id: run.record.root_turn_id,
      version: 1,
      status: 'pending',
      delivery_state: null,
      allow_skip,
      questions,
      answers: null,
    }
    conversation.inputs.push(this.input)
    // Both events read `input`, so they can only follow once it is set.
    this.startTool(run)
    this.emit(run, 'user_input_requested')
  }

  get isOpen(): boolean {
    return this.input.status === 'pending'
  }

  /** The run is the one that asked or, when that has ended, the next of its turn. */
  answer(answers: Record<string, Answer>, run: AgentRun): UserInput {
    const isSameRun = run === this.run
    // Changed before the event is emitted, so that the event already carries the answers.
    this.change({ status: 'answered', answers, delivery_state: isSameRun ? 'rpc_sent' : 'resuming' })
    // A resuming run gets no such event; it first hears of the question in `deliver`.
    if (isSameRun) this.emit(run, 'user_input_answered')
    // One text for each question, in the order asked, which is what scripts rely on when they take
    // choices by position.
    const choices = this.input.questions.map((question) => answerText(question, answers[question.id]))
    this.resolve({ run, choices })
    return this.input
  }

  deliver(run: AgentRun): void {
    // Another run has not seen the tool call begin, and an end without a start would make no sense
    // there. This comes before the change to `consumed`, so the repeated start still shows the
    // status `answered`.
    if (run !== this.run) this.startTool(run)
    this.change({ delivery_state: 'consumed' })
    this.emit(run, 'user_input_delivered')
    const { callId: tool_call_id, askedAt } = this
    // Counts from the asking, so it includes the time that the user took to reply.
    const duration_ms = Date.now() - askedAt
    run.emit({ type: 'tool_end', tool_call_id, name: TOOL, detail: this.detail(), is_error: false, duration_ms })
  }

  /** The answer is saved, but never reaches a run. */
  lose(): void {
    this.change({ delivery_state: 'failed' })
  }

  cancel(): void {
    this.change({ status: 'cancelled' })
    if (!this.run.isOver) this.emit(this.run, 'user_input_cancelled')
  }

  private startTool(run: AgentRun): void {
    run.emit({ type: 'tool_start', tool_call_id: this.callId, name: TOOL, detail: this.detail() })
  }

  private emit(run: AgentRun, type: UserInputEvent): void {
    run.emit({ type, user_input: this.input, tool_call_id: this.callId })
  }

  private detail() {
    const { id: request_id, questions, answers, status, delivery_state } = this.input
    // `resumed` exists only in the tool's detail; the stored status remains `answered`.
    const state = delivery_state === 'consumed' ? 'resumed' : status
    return { kind: 'user_input' as const, request_id, status: state, questions, ...(answers && { answers }) }
  }

  private change(fields: Partial<UserInput>): void {
    const { inputs } = this.conversation
    // Builds a new record instead of altering the old one, so events emitted earlier keep the
    // state they reported. The old record has to be found in the list before `input` is replaced,
    // because the search goes by identity.
    const changed = { ...this.input, ...fields }
    inputs[inputs.indexOf(this.input)] = changed
    this.input = changed
  }
}

/**
 * Joins the chosen labels, in the order of the options, with the user's own words: two options and
 * a custom text give three parts separated by "、". A skipped or missing answer has no parts and
 * becomes a phrase that leaves the decision to the agent.
 */
function answerText({ options }: Question, answer: Answer | undefined): string {
  const chosen = options.filter(({ id }) => answer?.selected_option_ids.includes(id)).map(({ label }) => label)
  const words = [
    ...chosen.map((label) => label.replace(/（推[荐薦]）$| \(Recommended\)$/, '')),
    answer?.custom_text,
  ].filter(Boolean)
  return words.join('、') || '由我来定'
}
