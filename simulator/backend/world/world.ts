import { readFileSync, renameSync, writeFileSync } from 'node:fs'
import { createDemoWorld } from './demo'
import type { Account, LogEntry, LogLevel, Position, Unit, WorldState } from './state'
import { timeText } from './time'

/** Lines kept of one account or strategy. */
const LOG_LIMIT = 400

/** A request that cannot be carried out; the message is what the user reads. */
export class Refusal extends Error {
  constructor(
    message: string,
    readonly code = 1,
    readonly data: unknown = null,
  ) {
    super(message)
  }
}

/** The state behind every endpoint, kept in one file. */
export class World {
  readonly state: WorldState

  constructor(
    private readonly file: string,
    readonly now: () => number = Date.now,
  ) {
    this.state = { ...createDemoWorld(now()), ...readState(file) }
  }

  save(): void {
    // A program that is killed while it writes must find its old state again.
    const fresh = `${this.file}.new`
    writeFileSync(fresh, JSON.stringify(this.state))
    renameSync(fresh, this.file)
  }

  nextId(): number {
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
    return found(
      this.state.units.find((unit) => unit.strategyId === Number(strategyId)),
      '实盘不存在',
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

  positionsOf({ id }: Account): Position[] {
    return this.state.positions.filter(({ accountId }) => accountId === id)
  }

  log(subject: LogEntry['subject'], message: string, level: LogLevel = 1, html = false): void {
    const { logs } = this.state
    logs.push({ id: this.nextId(), subject, time: timeText(this.now()), level, message, html: html || undefined })
    const kept = logs.filter((line) => line.subject === subject)
    if (kept.length > LOG_LIMIT) logs.splice(logs.indexOf(kept[0]), 1)
  }

  /** Newest first. */
  logsOf(subject: LogEntry['subject']): LogEntry[] {
    return this.state.logs.filter((line) => line.subject === subject).reverse()
  }
}

function found<T>(record: T | undefined, message: string): T {
  if (!record) throw new Refusal(message)
  return record
}

function readState(file: string): Partial<WorldState> {
  let text: string
  try {
    text = readFileSync(file, 'utf8')
  } catch {
    // The first start has no state yet.
    return {}
  }
  return JSON.parse(text) as WorldState
}
