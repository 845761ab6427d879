/*
 * Holds one user's conversations with their agents, starting from the demo conversations of the
 * edition, and finds conversations and runs by id. All agents share the one Direction passed in.
 * It also remembers the answers to requests, so that a repeated request gets the earlier answer
 * instead of doing its work again.
 */
import type { Edition } from '../editions'
import { Agent } from './agent'
import type { AgentRun } from './agent-run'
import type { ContextJob, Conversation } from './conversation'
import type { Direction } from './direction'
import { demoConversations } from './demo'
import { conflict, missing } from './refusal'

/** The conversations of one user and the agents at work on them. */
export class Desk {
  readonly jobs = new Map<string, ContextJob>()
  private readonly agents = new Map<Conversation, Agent>()
  private readonly runs = new Map<string, AgentRun>()
  /**
   * Keyed by request id; the serialised body is kept to tell a repeat from a different request
   * under the same id.
   */
  private readonly answered = new Map<string, { request: string; answer: unknown }>()

  constructor(
    edition: Edition,
    private readonly direction: Direction,
  ) {
    for (const conversation of demoConversations(edition)) this.add(conversation)
  }

  add(conversation: Conversation): void {
    this.agents.set(conversation, new Agent(conversation, this.direction, (run) => this.runs.set(run.id, run)))
    // Indexes the runs that the conversation already holds; the callback above adds those its
    // agent reports later.
    for (const run of conversation.turns.flatMap(({ runs }) => runs)) this.runs.set(run.id, run)
  }

  remove(conversation: Conversation): void {
    // Stopping comes first, since agentOf finds nothing after the delete.
    if (conversation.isBusy) this.agentOf(conversation).stop()
    this.agents.delete(conversation)
  }

  /** The one changed last comes first. */
  get conversations(): Conversation[] {
    return [...this.agents.keys()].sort((a, b) => b.updatedAt.getTime() - a.updatedAt.getTime())
  }

  conversation(id: string): Conversation {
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

  /** Does nothing more for a request that comes again: the client cannot know that it was heard the first time. */
  once<Answer>(body: { request_id: string }, work: () => Answer): Answer {
    // Compared as text, so the id must come with the same fields in the same order to count as a
    // repeat.
    const request = JSON.stringify(body)
    const before = this.answered.get(body.request_id)
    if (before && before.request !== request) throw conflict('session_request_conflict')
    // Tests the entry and not its answer, so an undefined answer is repeated too. If work throws,
    // nothing is stored and the next attempt runs it again.
    const answer = before ? (before.answer as Answer) : work()
    this.answered.set(body.request_id, { request, answer })
    return answer
  }
}
