/*
 * Holds accounts, units, signal legs, workflows and logs in one in-memory state and saves it as a
 * single JSON file. A state read by readState is handed to a World, whose lookups return the live
 * records, so changes made to them stay in memory until save writes everything. New ids come from
 * a counter inside that state and so continue after a restart, provided the state was saved. A
 * lookup that finds nothing throws a Refusal instead of returning undefined.
 */
import { readFileSync, renameSync, writeFileSync } from 'node:fs'
import { accountLots, positionsIn, type Position } from './positions'
import type { LogCategory, LogEntry, LogLevel } from './records'
import { STATE_FORMAT, type Account, type Unit, type WorldState } from './state'
import { timeText } from './time'

/** Log lines kept per account or strategy. */
const LOG_LIMIT = 2500

/** A request that cannot be carried out; the message is what the user reads. */
export class Refusal extends Error {
  constructor(
    message: string,
    readonly code = 1,
    readonly data: unknown = null,
  ) {
    super(message)
  }

  /** A refusal that lists the checks that failed. */
  static withChecks(message: string, checks: string[]): Refusal {
    return new Refusal(message, 1, { checks: checks.map((text) => ({ message: text })) })
  }
}

/** The state behind every endpoint, kept in one file. */
export class World {
  constructor(
    private readonly file: string,
    readonly state: WorldState,
    readonly now: () => number,
  ) {}

  save(): void {
    this.trimLogs()
    // Write and rename, so that a kill in mid-write leaves the previous state intact.
    const fresh = `${this.file}.new`
    writeFileSync(fresh, JSON.stringify(this.state))
    renameSync(fresh, this.file)
  }

  nextId(): number {
    // Log lines draw from this counter too, so the ids of other records can have gaps.
    return ++this.state.lastId
  }

  account(id: number): Account {
    return found(
      this.state.accounts.find((account) => account.id === id),
      '期货账号不存在',
    )
  }

  accountByCode(code: unknown): Account {
    return found(
      this.state.accounts.find((account) => account.code === String(code)),
      '期货账号不存在',
    )
  }

  strategy(strategyId: unknown): Unit {
    // Ids from a request may be text: "12" finds 12, while text that is no number becomes NaN and
    // matches nothing.
    return found(
      this.state.units.find((unit) => unit.strategyId === Number(strategyId)),
      '实盘不存在',
    )
  }

  unit(id: unknown): Unit {
    return found(
      this.state.units.find((unit) => unit.id === Number(id)),
      '资金单元不存在',
    )
  }

  leg(id: unknown) {
    // Searches from the end, so the leg added last wins if an id occurs twice.
    return found(
      this.state.signalLegs.findLast((leg) => leg.id === Number(id)),
      '信号不存在',
    )
  }

  workflow(id: unknown) {
    return found(
      this.state.workflows.find((workflow) => workflow.id === String(id)),
      '工作流不存在',
    )
  }

  unitsOf({ id }: Account): Unit[] {
    return this.state.units.filter(({ accountId }) => accountId === id)
  }

  positionsOf(account: Account): Position[] {
    return positionsIn(this.state, accountLots(this.state, account))
  }

  log(subject: LogEntry['subject'], message: string, level: LogLevel = 1, extra?: Partial<LogEntry>): void {
    // The extra fields are spread last and can replace those set before them, such as the level.
    this.state.logs.push({ id: this.nextId(), subject, time: timeText(this.now()), level, message, ...extra })
  }

  logUnit(unit: Unit, category: LogCategory, message: string, level: LogLevel = 1): void {
    this.log(`strategy:${unit.strategyId}`, message, level, { category })
  }

  private trimLogs(): void {
    const counts: Record<string, number> = {}
    // Counts while filtering, so it depends on seeing the newest lines first: with 2501 lines of
    // one subject, the oldest is number 2501 and is dropped.
    const isRecent = ({ subject }: LogEntry) => {
      counts[subject] = (counts[subject] ?? 0) + 1
      return counts[subject] <= LOG_LIMIT
    }
    // The second reverse restores oldest first, the order in which log appends.
    this.state.logs = this.state.logs.reverse().filter(isRecent).reverse()
  }

  /** Newest first. */
  logsOf(subject: LogEntry['subject']): LogEntry[] {
    return this.state.logs.filter((line) => line.subject === subject).reverse()
  }
}

export function found<T>(record: T | undefined, message: string): T {
  if (!record) throw new Refusal(message)
  return record
}

export function readState(file: string): WorldState | undefined {
  let text: string
  try {
    text = readFileSync(file, 'utf8')
  } catch {
    // The first start has no state yet.
    return undefined
  }
  // Parsed outside the try, so a damaged file throws instead of passing for a first start. A state
  // in another format is treated like an absent one.
  const state = JSON.parse(text) as WorldState
  return state.format === STATE_FORMAT ? state : undefined
}
