/*
 * Takes a turn from the user's message to its end, either step by step as a run goes on or all at
 * once for a past turn. `addTurn` must come first, then `beginRun`, then the replies, then
 * `endRun`, because the statistics and the final answer are read from what the earlier steps left
 * in the runtime and in the run's record. `addPastTurn` goes through the same steps with a clock
 * of its own.
 */
import { randomUUID } from 'node:crypto'
import { isThinking } from '../models'
import type { Workspace } from '../workspace/workspace'
import { AgentRun } from './runs/agent-run'
import type { Conversation, Message, Question, Turn } from './conversation'
import type { Ending, RunEnd } from './runs/run-events'
import { beatsOf } from './script'
import type { Scenario } from './scripts'

export function addTurn(conversation: Conversation, run: AgentRun, question: Omit<Message, 'role' | 'run_id'>): Turn {
  const turn: Turn = { id: run.id, messages: [{ ...question, role: 'user', run_id: run.id }], runs: [run] }
  conversation.turns.push(turn)
  // The runtime keeps its own account of the messages, so the text goes there as well as into the
  // turn; `beginRun` then reads the count.
  conversation.runtime.addUserMessage(question.content)
  return turn
}

/**
 * Without `at` the events get the present time; `addPastTurn` passes the time that it has reached.
 */
export function beginRun({ runtime }: Conversation, run: AgentRun, at?: Date): void {
  const stats = runtime.stats(run.record.model_id)
  // A count of 1 is this turn's own message and gives false; from the second message on it is
  // true.
  run.emit({ type: 'started', pi_reused: stats.userMessages > 1 }, at)
  run.emit({ type: 'session_stats', phase: 'baseline', stats, collected_at: (at ?? new Date()).toISOString() }, at)
}

export function endRun(
  conversation: Conversation,
  turn: Turn,
  run: AgentRun,
  end: RunEnd,
  ending: Ending = {},
  at?: Date,
) {
  const stats = conversation.runtime.stats(run.record.model_id)
  run.emit({ type: 'session_stats', phase: 'final', stats, collected_at: (at ?? new Date()).toISOString() }, at)
  // Text that ended for another reason than `stop`, such as text that was cut off, is no final
  // answer.
  const answer = run.record.timeline.findLast(({ kind, stop_reason }) => kind === 'text' && stop_reason === 'stop')
  // A run that did not complete adds no assistant message, even if it wrote text. Neither does a
  // completed run without such an answer, and its last event then has no `final_message_id`.
  const final_message_id = end === 'completed' ? answer?.message_id : undefined
  if (final_message_id) {
    const created_at = (at ?? new Date()).toISOString()
    turn.messages.push({
      id: final_message_id,
      role: 'assistant',
      content: answer!.content,
      run_id: run.id,
      created_at,
    })
  }
  run.emit({ type: end, ...(final_message_id && { final_message_id }), ...ending }, at)
  // A suspended run leaves the turn unfinished, since a later run is to go on with it.
  if (end !== 'suspended') conversation.finishTurn(run, at)
}

/** Records a finished turn at once, with the times that it would have taken. */
export function addPastTurn(
  conversation: Conversation,
  { text, ...options }: Question,
  { script, billing = 'settled' }: Scenario,
  from: Date,
  workspace: Workspace,
): AgentRun {
  const run = new AgentRun(options, [], from)
  run.billing = billing
  const turn = addTurn(conversation, run, {
    ...options,
    id: randomUUID(),
    content: text,
    created_at: from.toISOString(),
  })
  const context = {
    runId: run.id,
    runtime: conversation.runtime,
    workspace,
    isLive: false,
    isThinking: isThinking(options.model_id, options.thinking_level),
    taskFiles: new Set<string>(),
  }
  // A copy, because the loop moves it on and the caller's `from` must stay as it is.
  const at = new Date(from)
  beginRun(conversation, run, at)
  let failure: Ending | undefined
  for (const next of script) {
    // Nobody can reply in a past turn, so a step that expects choices gets an empty list.
    const reply = typeof next === 'function' ? next([]) : next
    for (const beat of beatsOf(reply, context)) {
      // Delays add up in milliseconds: beats with `after` 300 and 700 play at 300 and 1000 ms past
      // `from`. A beat without a delay shares the time of the one before it.
      at.setTime(at.getTime() + (beat.after ?? 0))
      run.play(beat, at)
    }
    failure = reply.fail
    if (failure) break
  }
  endRun(conversation, turn, run, failure ? 'failed' : 'completed', failure, at)
  return run
}
