/*
 * Keeps the record of each time a scheduled task came due, and what became of it. start opens one
 * conversation per provider, or a single one without a provider, and stores them as executions of
 * one occurrence. Run status is not copied: it is read from the conversations whenever a list is
 * requested, so records move on as the runs do. The outcome of a delivery is settled at the start
 * but shown as pending until its run has ended.
 */
import { randomUUID } from 'node:crypto'
import type { Conversation } from '../../chat/conversation'
import { conflict, missing } from '../../refusal'
import type { Channels } from '../channels'
import type { Schedule } from './schedules'

/** The run for one provider, or the only run of a task that stays in the app. */
export interface Execution {
  provider?: string
  conversation: Conversation
  /** How the delivery turns out once the run has ended. */
  delivery?: string
}

interface Occurrence {
  id: string
  schedule_id: string
  title: string
  scheduled_at: string
  executions: Execution[]
  skip_reason?: string
}

type StartConversation = (title: string, prompt: string, provider?: string) => Conversation

/**
 * Outcomes that a user may retry; a delivery that went through is not among them.
 */
const RETRYABLE = ['failed', 'unknown', 'unavailable']
const DELIVERY_ERRORS: Record<string, string | undefined> = {
  failed: '平台暂时无法接收消息。',
  unavailable: '该渠道尚未绑定。',
}

/**
 * The last run of the first turn stands for the task, so later turns in the same conversation do
 * not change the record. The first turn must already have a run.
 */
const runOf = ({ conversation }: Execution) => conversation.turns[0].runs.at(-1)!.record
/**
 * A suspended run still counts as at work and therefore blocks the task's next start.
 */
const isFinished = (execution: Execution) => !['running', 'suspended'].includes(runOf(execution).status)

/** The execution records of one user's scheduled tasks. */
export class Occurrences {
  /** Outcomes of the next deliveries, one each. */
  forcedDeliveries: string[] = []
  private readonly all: Occurrence[] = []

  constructor(
    private readonly channels: Channels,
    private readonly startConversation: StartConversation,
  ) {}

  /** Skipped while the task's previous run is still at work. */
  start(schedule: Schedule): object {
    const { id, title, prompt, providers } = schedule
    // A skipped occurrence has no executions, and every is true for an empty list, so a skip never
    // blocks the start after it.
    const isBusy = this.all.some(({ schedule_id, executions }) => schedule_id === id && !executions.every(isFinished))
    // The single undefined target produces one run that is delivered nowhere.
    const targets = providers.length > 0 ? providers : [undefined]
    const executions = (isBusy ? [] : targets).map((provider) => ({
      provider,
      conversation: this.startConversation(title, prompt, provider),
      delivery: provider && this.deliveryTo(provider),
    }))
    const reason = isBusy ? '上一次执行尚未结束。' : undefined
    // A skip is recorded too, with no executions and the reason, so the user sees that the time
    // was missed.
    this.add(schedule, new Date(), executions, reason)
    return { status: isBusy ? 'skipped' : 'submitted', reason }
  }

  add({ id, title }: Schedule, at: Date, executions: Execution[], skip_reason?: string): void {
    this.all.push({ id: randomUUID(), schedule_id: id, title, scheduled_at: at.toISOString(), executions, skip_reason })
  }

  /** Newest first. */
  list(scheduleId?: string) {
    // filter returns a new array, so reverse leaves the stored order alone. ISO times in UTC sort
    // correctly as text, and reversing first puts the later added of two equal times in front.
    return this.all
      .filter(({ schedule_id }) => !scheduleId || schedule_id === scheduleId)
      .reverse()
      .sort((a, b) => b.scheduled_at.localeCompare(a.scheduled_at))
      .map(occurrenceRecord)
  }

  /**
   * Repeats just the delivery; the conversation is not run again. An unknown occurrence and a
   * provider it did not use are refused alike.
   */
  retryDelivery(id: string, provider: string): void {
    const execution = this.all.find((one) => one.id === id)?.executions.find((one) => one.provider === provider)
    if (!execution) throw missing('not_found')
    // A delivery that is still pending cannot be retried, even if its stored outcome is already a
    // failure.
    if (!isFinished(execution) || !RETRYABLE.includes(execution.delivery!)) throw conflict('version_conflict')
    execution.delivery = this.deliveryTo(provider)
  }

  private deliveryTo(provider: string): string {
    // A forced outcome is used up only when the provider is linked; an unlinked one leaves the
    // queue as it is.
    return this.channels.isLinked(provider) ? (this.forcedDeliveries.shift() ?? 'delivered') : 'unavailable'
  }
}

function occurrenceRecord({ executions, ...occurrence }: Occurrence) {
  if (executions.length === 0) return { ...occurrence, status: 'skipped', deliveries: [] }
  // One unfinished run keeps the whole occurrence open, and one blocked conversation is enough to
  // show it as waiting for input.
  const isDone = executions.every(isFinished)
  const isWaiting = executions.some(({ conversation }) => conversation.isBlocked)
  // Compares how the runs ended: different statuses make it partial, equal ones make it done, even
  // if no run succeeded. The status itself is reported from the first execution.
  const outcomes = new Set(executions.map((execution) => runOf(execution).status))
  const doneStatus = outcomes.size > 1 ? 'partial' : 'done'
  const openStatus = isWaiting ? 'waiting_for_input' : 'running'
  const { status, error } = runOf(executions[0])
  return {
    ...occurrence,
    status: isDone ? doneStatus : openStatus,
    run_status: isDone ? status : null,
    run: { status, error },
    session_id: executions[0].conversation.id,
    deliveries: executions.filter(({ provider }) => provider).map(deliveryRecord),
  }
}

function deliveryRecord(execution: Execution) {
  const { id: run_id, status: execution_status, error: execution_error } = runOf(execution)
  // Until the run has ended the stored outcome is held back, and with it the error text that is
  // looked up by status.
  const status = isFinished(execution) ? execution.delivery! : 'pending'
  const { provider, conversation } = execution
  const run = { run_id, session_id: conversation.id, execution_status, execution_error }
  return { provider, status, error: DELIVERY_ERRORS[status], ...run }
}
