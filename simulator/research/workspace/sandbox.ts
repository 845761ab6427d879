/*
 * Simulates the sandbox in which the agent works and bills its active minutes. A spell begins with
 * the first run, survives pauses between runs, and ends when the idle timer fires. All changes to
 * the run count go through countRuns, which books the active time and sets or clears that timer.
 * Charges are computed from the spell on demand: info reports the current one, while the ledger
 * receives one after each run and a final one at shutdown.
 */
import { credits, SANDBOX_RATE } from '../account/amounts'
import type { Charge, Ledger } from '../account/ledger'
import type { Workspace } from './workspace'

const CONFIGURATION = { cpu_cores: 2, memory_bytes: 4 * 2 ** 30 }
const MINUTE_POLICY = 'active_aggregate_v2'
const STARTUP_MS = 500

const iso = (time: number) => new Date(time).toISOString()

/** The bill of one spell online. Only the time that the agent works counts. */
export function sandboxCharge(createdAt: number, activeMs: number, onlineMs: number, isOver: boolean): Charge {
  // Active time is rounded up once over the whole spell, not per run: 61,000 ms make 2 minutes,
  // and two runs of 20 seconds together make 1.
  const billed_minutes = Math.ceil(activeMs / 60_000)
  const amount = billed_minutes * SANDBOX_RATE
  // The id depends only on the start of the spell, so its interim bills and the final one share
  // it. Nothing is settled until the spell is over.
  return {
    id: `sandbox-${createdAt}`,
    kind: 'sandbox',
    createdAt,
    state: isOver ? 'stopped' : 'active',
    amount,
    settled: isOver ? amount : 0,
    details: {
      billing_strategy: 'sandbox_minute_v1',
      minute_billing_policy: MINUTE_POLICY,
      rate_per_minute: credits(SANDBOX_RATE),
      sandbox_configuration: CONFIGURATION,
      active_ms: activeMs,
      online_ms: onlineMs,
      billed_minutes,
    },
  }
}

/** Starts with the agent's first run and shuts down when it has been idle long enough. */
export class Sandbox {
  /** Laid over every status response. */
  override: object = {}
  private idleSeconds = 300
  private runs = 0
  /**
   * Holds the active time booked so far; changedAt is the moment up to which it has been booked.
   */
  private spell?: { startedAt: number; activeMs: number; changedAt: number }
  private shutdown?: NodeJS.Timeout

  constructor(
    private readonly workspace: Workspace,
    private readonly ledger: Ledger,
  ) {}

  runStarted(): void {
    // A run that starts while the sandbox is still online joins the existing spell and its bill.
    this.spell ??= { startedAt: Date.now(), activeMs: 0, changedAt: Date.now() }
    this.countRuns(1)
  }

  runEnded(): void {
    this.countRuns(-1)
    // Comes after countRuns, which has booked the time of the run just ended. The spell still
    // exists here, because only the timer clears it.
    this.ledger.record(this.charge(false)!)
  }

  prewarm = () => ({ accepted: true })

  setIdleSeconds(seconds: number) {
    this.idleSeconds = seconds
    // A change of zero leaves the count alone but restarts the idle timer, so the new limit counts
    // from now and not from the end of the last run.
    this.countRuns(0)
    return { idle_seconds: seconds }
  }

  private stateAt(now: number) {
    if (!this.spell) return 'not_started'
    if (this.runs === 0) return 'idle'
    return now - this.spell.startedAt < STARTUP_MS ? 'starting' : 'running'
  }

  info() {
    // The spell is undefined before the first run and again after a shutdown; metrics, deadline
    // and start time are then null and the bill reads zero.
    const { spell, runs } = this
    const now = Date.now()
    const charge = this.charge(false)
    const memory_used_bytes = (runs > 0 ? 1240 : 410) * 2 ** 20
    const metrics = {
      cpu_percent: runs > 0 ? 37.5 : 0.8,
      memory_percent: (memory_used_bytes / CONFIGURATION.memory_bytes) * 100,
      memory_used_bytes,
      memory_limit_bytes: CONFIGURATION.memory_bytes,
      sampled_at: iso(now),
      stale: false,
    }
    return {
      state: this.stateAt(now),
      configuration: CONFIGURATION,
      metrics: spell ? metrics : null,
      storage: { state: 'ready', used_bytes: this.workspace.usedBytes(), sampled_at: iso(now) },
      idle_seconds: this.idleSeconds,
      idle_deadline_at: spell && runs === 0 ? iso(spell.changedAt + this.idleSeconds * 1000) : null,
      server_time: iso(now),
      prewarm_until: null,
      billing: {
        mode: 'enforced',
        state: charge?.state ?? 'stopped',
        minute_billing_policy: MINUTE_POLICY,
        rate_per_minute: credits(SANDBOX_RATE),
        rounding: 'ceil_minute',
        billed_minutes: charge?.details.billed_minutes ?? 0,
        active_ms: charge?.details.active_ms ?? 0,
        amount: credits(charge?.amount ?? 0),
        started_at: spell ? iso(spell.startedAt) : null,
        paid_until: null,
      },
      ...this.override,
    }
  }

  private countRuns(change: number): void {
    const { spell } = this
    if (!spell) return
    // Books the time since the last change while the old count still holds, so it must precede the
    // update below. Elapsed time is added once however many runs overlap: two runs during the same
    // minute make one active minute.
    if (this.runs > 0) spell.activeMs += Date.now() - spell.changedAt
    spell.changedAt = Date.now()
    this.runs += change
    clearTimeout(this.shutdown)
    if (this.runs > 0) return
    // The final charge has to be recorded before the spell is cleared, since charge returns
    // undefined without one. The unref keeps a waiting timer from holding the process open.
    this.shutdown = setTimeout(() => {
      this.ledger.record(this.charge(true)!)
      this.spell = undefined
    }, this.idleSeconds * 1000).unref()
  }

  private charge(isOver: boolean): Charge | undefined {
    if (!this.spell) return undefined
    const { startedAt, activeMs, changedAt } = this.spell
    const now = Date.now()
    // Adds the stretch still running without booking it, so reading the status does not alter the
    // spell.
    return sandboxCharge(startedAt, activeMs + (this.runs > 0 ? now - changedAt : 0), now - startedAt, isOver)
  }
}
