/*
 * Holds one user's scheduled tasks and fires them with real timers. Creating, changing and firing
 * a task all lead to plan, which works out the next run time and replaces the timer. nextTimes
 * evaluates the three kinds of rule and also serves the preview. Schedules are changed in place,
 * because the timers are looked up by the schedule object itself.
 */
import { randomUUID } from 'node:crypto'
import { Refusal } from '../../refusal'
import { nextCronTimes, wallClockIn } from './cron'

export interface ScheduleInput {
  title: string
  prompt: string
  kind: 'date' | 'interval' | 'cron'
  timezone: string
  providers: string[]
  cron?: string | null
  interval_seconds?: number | null
  run_at?: string | null
}

export interface Schedule extends ScheduleInput {
  id: string
  enabled: boolean
  version: number
  next_run_at: string | null
}

/**
 * The longest delay that setTimeout accepts, about 24.8 days; Node would fire a longer one almost
 * at once.
 */
const MAX_TIMER_MS = 2 ** 31 - 1

/** The next run times as ISO instants; throws for a rule that is invalid. */
export function nextTimes(input: ScheduleInput, count: number, after = Date.now()): string[] {
  const { kind, timezone, cron, interval_seconds: seconds, run_at } = input
  // Called only so that an unknown time zone throws, since date and interval rules would not
  // notice it otherwise.
  wallClockIn(timezone)
  // A missing or unreadable date parses to NaN, which is not greater than after, so it yields no
  // times, just like a past date. An interval of 7200 seconds gives after plus 2 hours, plus 4
  // hours and so on.
  let times: number[]
  if (kind === 'cron') times = nextCronTimes(cron ?? '', timezone, after, count)
  else if (kind === 'date') times = [Date.parse(run_at ?? '')].filter((time) => time > after)
  else times = Array.from({ length: count }, (_, at) => after + (at + 1) * seconds! * 1000)
  return times.map((time) => new Date(time).toISOString())
}

/**
 * Copies the known fields and sets absent rule fields to null, so that an update also clears what
 * belonged to the previous kind. A rule with no future run is refused.
 */
function validated(input: ScheduleInput): ScheduleInput {
  const { title, prompt, kind, timezone, providers = [], cron = null, interval_seconds = null, run_at = null } = input
  if (nextTimes(input, 1).length === 0) throw new Refusal(422, undefined, 'invalid schedule')
  return { title, prompt, kind, timezone, providers, cron, interval_seconds, run_at }
}

/** One user's scheduled tasks. They really fire while the simulator runs. */
export class Schedules {
  /** Newest first. */
  readonly all: Schedule[] = []
  private readonly timers = new Map<Schedule, NodeJS.Timeout>()

  constructor(private readonly onDue: (schedule: Schedule) => void) {}

  find(id: string): Schedule {
    const schedule = this.all.find((candidate) => candidate.id === id)
    if (!schedule) throw new Refusal(404, undefined, 'schedule not found')
    return schedule
  }

  /**
   * The first run falls after notBefore, which lets a caller keep a new task quiet for a while.
   */
  create(input: ScheduleInput, notBefore = Date.now()): Schedule {
    const schedule: Schedule = { ...validated(input), id: randomUUID(), enabled: true, version: 1, next_run_at: null }
    this.all.unshift(schedule)
    return this.plan(schedule, notBefore)
  }

  /**
   * Validation comes before the change, so a refused rule leaves the task and its timer as they
   * were.
   */
  update = (id: string, input: ScheduleInput, version?: number) => this.change(id, validated(input), version)

  setEnabled = (id: string, enabled: boolean, version?: number) => this.change(id, { enabled }, version)

  remove(id: string): void {
    const schedule = this.find(id)
    clearTimeout(this.timers.get(schedule))
    this.all.splice(this.all.indexOf(schedule), 1)
  }

  private change(id: string, fields: Partial<Schedule>, expectedVersion?: number): Schedule {
    const schedule = this.find(id)
    // A caller that sends no version is compared with the current one and passes.
    if ((expectedVersion ?? schedule.version) !== schedule.version)
      throw new Refusal(409, undefined, 'version conflict')
    return this.plan(Object.assign(schedule, fields, { version: schedule.version + 1 }))
  }

  /**
   * Safe to call repeatedly: the old timer is cleared first, so a schedule never has two pending.
   */
  private plan(schedule: Schedule, after = Date.now()): Schedule {
    clearTimeout(this.timers.get(schedule))
    // A paused one-time task keeps its time: without one it would count as ended.
    const hasNext = schedule.enabled || schedule.kind === 'date'
    schedule.next_run_at = hasNext ? (nextTimes(schedule, 1, after)[0] ?? null) : null
    const due = Date.parse(schedule.next_run_at ?? '')
    // Without a next run due is NaN, the comparison is false and no timer is set.
    if (schedule.enabled && due - Date.now() < MAX_TIMER_MS) {
      // The next run is planned before onDue is called. Counting from the later of due and now
      // keeps a timer that fires a little early from choosing the same time again. unref lets the
      // process exit while timers are pending.
      const fire = () => this.onDue(this.plan(schedule, Math.max(due, Date.now())))
      this.timers.set(schedule, setTimeout(fire, due - Date.now()).unref())
    }
    return schedule
  }
}
