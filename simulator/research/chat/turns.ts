import { randomUUID } from 'node:crypto'
import { AgentRun } from './agent-run'
import type { Conversation, Message, MessageOptions, Turn } from './conversation'
import type { Ending, RunEnd } from './run-events'
import { momentsOf, type Reply } from './script'

/** How the runs of a turn begin and end, whether they happen now or are told as history. */

export function addTurn(conversation: Conversation, run: AgentRun, question: Omit<Message, 'role' | 'run_id'>): Turn {
  const turn: Turn = { id: run.id, messages: [{ ...question, role: 'user', run_id: run.id }], runs: [run] }
  conversation.turns.push(turn)
  conversation.runtime.hear(question.content)
  return turn
}

export function beginRun({ runtime }: Conversation, run: AgentRun, at?: Date): void {
  const stats = runtime.stats()
  run.tell({ type: 'started', pi_reused: stats.userMessages > 1 }, at)
  run.tell({ type: 'session_stats', phase: 'baseline', stats, collected_at: (at ?? new Date()).toISOString() }, at)
}

export function endRun(
  conversation: Conversation,
  turn: Turn,
  run: AgentRun,
  end: RunEnd,
  ending: Ending = {},
  at?: Date,
) {
  const stats = conversation.runtime.stats()
  run.tell({ type: 'session_stats', phase: 'final', stats, collected_at: (at ?? new Date()).toISOString() }, at)
  const answer = run.record.timeline.findLast(({ kind, stop_reason }) => kind === 'text' && stop_reason === 'stop')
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
  run.tell({ type: end, ...(final_message_id && { final_message_id }), ...ending }, at)
  if (end !== 'suspended') conversation.finishTurn(run, at)
}

/** A turn of the past, told in one go. */
export function addPastTurn(
  conversation: Conversation,
  text: string,
  script: Reply[],
  from: Date,
  options: MessageOptions,
) {
  const run = new AgentRun(options, [], from)
  const turn = addTurn(conversation, run, {
    ...options,
    id: randomUUID(),
    content: text,
    created_at: from.toISOString(),
  })
  const at = new Date(from)
  beginRun(conversation, run, at)
  for (const reply of script) {
    for (const moment of momentsOf(reply, conversation.runtime, false)) {
      at.setTime(at.getTime() + moment.after)
      run.play(moment, at)
    }
  }
  endRun(conversation, turn, run, 'completed', {}, at)
}
