/*
 * Keeps one user's conversations, each mapped to its agent, and indexes their runs by id for
 * lookups. A live run arrives through the callback given to the agent, and a past one is put in by
 * addFinished. Both end in the user's ledger: the live run once it ends, the past one at once.
 */
import { DEFAULT_MODEL_ID } from '../models'
import type { UserData } from '../user-data'
import { Agent } from './agent'
import { Conversation, type ContextJob, type Question } from './conversation'
import { chargeOf } from './costs'
import { missing } from '../refusal'
import type { AgentRun } from './runs/agent-run'
import { scenarioFor, type Scenario } from './scripts'
import { addPastTurn } from './turns'

/**
 * The turns of a past conversation start this far apart: with three rounds they start 36, 24 and
 * 12 minutes before the end time.
 */
const TURN_GAP_MS = 12 * 60_000

/** The conversations of one user, each with its agent. */
export class ConversationStore {
  readonly jobs = new Map<string, ContextJob>()
  private readonly agents = new Map<Conversation, Agent>()
  /**
   * Removing a conversation leaves its runs here, so they can still be found by id.
   */
  private readonly runs = new Map<string, AgentRun>()

  constructor(readonly user: UserData) {}

  add(conversation: Conversation): void {
    this.agents.set(conversation, new Agent(conversation, this.user, (run) => this.track(run)))
  }

  /** A conversation that the service itself starts, for a scheduled task. */
  start(title: string, text: string, channel?: string): Conversation {
    const conversation = new Conversation(title)
    conversation.sourceChannel = channel ?? null
    this.add(conversation)
    this.agentOf(conversation).answer({ text, model_id: DEFAULT_MODEL_ID })
    return conversation
  }

  /** Answers the changed last question of a conversation in a copy of it. */
  continueElsewhere(conversation: Conversation, question: Question) {
    // The last turn is dropped because the changed question takes its place; the original
    // conversation keeps its own.
    const copy = conversation.copy('（续）', conversation.turns.slice(0, -1))
    // Must come before agentOf, which finds an agent only for conversations that were added.
    this.add(copy)
    return { run_id: this.agentOf(copy).answer(question), target_session_id: copy.id }
  }

  /** A conversation that was answered in the past, its last turn shortly before `end`. */
  addFinished(title: string, rounds: (Partial<Scenario> & { text: string })[], end = Date.now()): Conversation {
    const conversation = new Conversation(title)
    rounds.forEach(({ text, ...planned }, index) => {
      const from = new Date(end - (rounds.length - index) * TURN_GAP_MS)
      const question = { text, model_id: DEFAULT_MODEL_ID, thinking_level: 'medium' }
      // Spread last, so what the caller planned for a round wins over what scenarioFor chose.
      const scenario = { ...scenarioFor(question, conversation, this.user, from), ...planned }
      const run = addPastTurn(conversation, question, scenario, from, this.user.workspace)
      this.runs.set(run.id, run)
      this.bill(run)
    })
    this.add(conversation)
    return conversation
  }

  remove(conversation: Conversation): void {
    // The agent has to be stopped while the map still leads to it.
    if (conversation.isBusy) this.agentOf(conversation).stop()
    this.agents.delete(conversation)
  }

  /** Most recently changed first. */
  get all(): Conversation[] {
    return [...this.agents.keys()].sort((a, b) => b.updatedAt.getTime() - a.updatedAt.getTime())
  }

  find(id: string): Conversation {
    const conversation = [...this.agents.keys()].find((candidate) => candidate.id === id)
    if (!conversation) throw missing('session_not_found')
    return conversation
  }

  agentOf = (conversation: Conversation): Agent => this.agents.get(conversation)!

  run(id: string): AgentRun {
    const run = this.runs.get(id)
    if (!run) throw missing('runtime_run_missing')
    return run
  }

  private track(run: AgentRun): void {
    this.runs.set(run.id, run)
    // A session operation can be looked up like any other run, but it neither counts as sandbox
    // activity nor gets billed.
    if (run.record.session_operation) return
    this.user.sandbox.runStarted()
    run.onEnd = () => {
      this.user.sandbox.runEnded()
      this.bill(run)
    }
  }

  private bill(run: AgentRun): void {
    this.user.ledger.record(chargeOf(run, this.user.edition.capabilities.currency))
  }
}
