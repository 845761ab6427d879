/*
 * Plays a factor analysis or a strategy backtest as a series of changes to a live record. One
 * generator makes the changes and yields between them; the caller decides what happens at each
 * yield. A current run waits there in real time, while a past run goes through all steps at once
 * on a clock of its own when it is first read. Every path closes through the same ending, after
 * which the record is terminal and must not change again.
 */
import { NAMES, type Asset, type Draft, type Version } from '../assets/asset'
import { bindingSnapshot, ownerOf, sha256 } from '../assets/records'
import { declaredParameters, raisingLine } from '../assets/source'
import type { Market } from '../market/market'
import { hashOf } from '../market/random'
import { analyse, type Analysis } from './analysis'
import { backtest, backtestUpTo, type Backtest } from './backtest'
import { backtestFigures, sectionRows, SECTIONS } from './backtest-results'
import { LiveRun, setting, type Value } from './live-run'
import type { Pace } from './pace'
import { STREAM_KINDS } from './planned-runs'
import { RunFailure } from './statistics'

/**
 * The order sets the percentages, and several names steer the generator below, so renaming or
 * moving a stage changes what the run does.
 */
const STAGES = {
  factor: [
    'task_start',
    'factor_build',
    'market_data',
    'clean',
    'returns',
    'grouping',
    'analysis',
    'summary',
    'complete',
  ],
  strategy: ['task_start', 'queued', 'validation', 'engine_start', 'market_init', 'simulation', 'summary', 'complete'],
}
const CREDITS = { factor: 1.2, strategy: 2.5 }
/**
 * Must be even: the stage can be held at step 6 / 2 + 1 = 4, and half of an odd number would never
 * match a step.
 */
const SIMULATION_STEPS = 6
/** By then a run has shown its first results. */
const STEPS_BEFORE_RESTART = 8
/** The record of a running backtest carries only the newest rows of each section. */
const LIVE_ROWS = 100

export interface RunOptions {
  id: string
  bound?: Version
  sessionId?: string
  /** The run took place at this time: its record is computed when it is first read. */
  past?: number
  /** Further members of the record. */
  extra?: Value
}

/** One factor analysis or backtest. */
export class Run {
  readonly id: string
  readonly sessionId?: string
  /**
   * Already resolved, so waiting for a run that was never played returns at once.
   */
  ended: Promise<void> = Promise.resolve()
  isPlaying = false
  shareToken?: string
  /**
   * Code that runs within the steps must use this and not the live getter, which would start
   * catching up again from inside the catching up.
   */
  private readonly stream: LiveRun
  private readonly unstarted: Value
  private shown?: Backtest
  /**
   * Replaced for a past run, so that its time stamps come from back then.
   */
  private now: () => number = Date.now

  constructor(
    private readonly market: Market,
    readonly asset: Asset,
    readonly draft: Draft,
    private readonly options: RunOptions,
  ) {
    const { id, bound, sessionId, past, extra } = options
    this.id = id
    this.sessionId = sessionId
    this.stream = new LiveRun(STREAM_KINDS[NAMES[asset.kind].runCollection], id, {
      id,
      run_id: id,
      ...ownerOf(asset),
      ...draft,
      status: 'queued',
      attempt: 1,
      cancel_requested: false,
      source_revision: asset.source_revision,
      config_revision: asset.config_revision,
      session_id: sessionId,
      code_sha256: sha256(draft.code),
      created_at: new Date(past ?? Date.now()).toISOString(),
      progress: { percent: 0, stage_timings: {} },
      result_versions: {},
      billing_mode: 'enforced',
      billing_status: 'pending',
      ...(asset.kind === 'factor'
        ? { factor_kind: 'code', params: draft.parameters }
        : {
            purpose: 'backtest',
            factor_version_snapshot: bindingSnapshot(bound),
            strategy_parameters: declaredParameters(draft.code),
          }),
      ...extra,
    })
    // Kept for a restart. Each change clones the record before touching it, so this object stays
    // as it was created.
    this.unstarted = this.stream.value
  }

  get live(): LiveRun {
    this.catchUp()
    return this.stream
  }

  get value(): Value {
    return this.live.value
  }

  /** A backtest's results as far as it has come. */
  get backtest(): Backtest | undefined {
    this.catchUp()
    return this.shown
  }

  /** `share` shortens every step, for the many runs of a tuning. */
  play(pace: Pace, share = 1): Promise<void> {
    // Taken before the first pause, so the failure falls to this run and not to one that starts a
    // moment later.
    const mustFail = pace.takeFailure()
    const isCancelled = () => this.stream.value.cancel_requested === true
    const isOver = () => isCancelled() || this.stream.hasEnded
    // Stopping at a yield drops the generator there, so the work after that pause isn't done.
    // Without a limit the count stays infinite and never reaches zero.
    const attempt = async (steps: Iterable<string | undefined>, most = Infinity) => {
      for (const stage of steps) {
        await pace.step(stage, isCancelled, share)
        if (isCancelled() || --most === 0) return
      }
    }
    const walk = async () => {
      this.isPlaying = true
      if (pace.takeRestart()) {
        // The eighth pause ends the first attempt. For a backtest without a bound factor, five
        // stages and three simulation steps have been entered by then, and two sixths of the
        // results shown.
        await attempt(this.steps(false), STEPS_BEFORE_RESTART)
        if (!isOver()) {
          // Followers get the fresh record whole, as attempt 2. The results shown so far have to
          // go as well, or they could still be read next to a queued record.
          this.stream.change({ reset: { ...this.unstarted, attempt: 2 } })
          this.shown = undefined
        }
      }
      if (!isOver()) await attempt(this.steps(mustFail))
      // The steps end the run themselves on success or failure, so a record still open here was
      // cancelled.
      if (!this.stream.hasEnded) this.end('cancelled')
      this.isPlaying = false
    }
    this.ended = walk()
    return this.ended
  }

  cancel(): void {
    // Reading through the getter completes a past run first, so it counts as ended and keeps its
    // outcome.
    if (this.live.hasEnded) return
    this.stream.change({ ops: setting({ cancel_requested: true }) })
    // A run under way notices the request after its current pause and ends itself; ending it here
    // too would close the record twice.
    if (!this.isPlaying) this.end('cancelled')
  }

  private catchUp(): void {
    let time = this.options.past
    if (time === undefined || this.stream.hasEnded) return
    // The clock reads the variable and not a copy, so it moves on with each step that the loop
    // below adds.
    this.now = () => time!
    const steps = this.steps(false, 1)
    // Each gap derives from the id and the time reached, so a past run gets the same time stamps
    // on each computation.
    while (!steps.next().done) time += 1500 + (hashOf(`${this.id}${time}`) % 6000)
  }

  /** Changes the record step by step, and between two steps yields the stage in which it may be held. */
  private *steps(mustFail: boolean, simulationSteps = SIMULATION_STEPS): Generator<string | undefined> {
    const { kind } = this.asset
    // A bound factor is built right after the queue, giving nine stages. The copy leaves the
    // shared list untouched.
    const stages = this.options.bound ? STAGES[kind].toSpliced(2, 0, 'factor_build') : STAGES[kind]
    let analysis: Analysis | undefined
    try {
      for (const [at, stage] of stages.entries()) {
        // Counts stages passed plus the share of this one: halfway through the sixth of eight
        // stages is 5.5 / 8, shown as 69.
        const percentAt = (share: number) => Math.round(((at + share) / stages.length) * 100)
        const started = this.now()
        this.enter(stage, percentAt(0), at > 0 && stage !== 'queued')
        if (stage === 'simulation') {
          // The whole backtest is computed once and then revealed in growing parts, so later parts
          // agree with the earlier ones.
          const whole = backtest(this.market, this.draft, this.options.bound?.draft)
          for (let step = 1; step <= simulationSteps; step++) {
            // Only the fourth of six steps yields the stage name, so a run held in the simulation
            // already shows half of its results.
            yield step === simulationSteps / 2 + 1 ? stage : undefined
            // Code that raises fails at the first step, before any result. A requested failure
            // waits for step 4, so it leaves partial results behind.
            this.throwIfFailing(mustFail && step > simulationSteps / 2)
            this.showBacktest(backtestUpTo(whole, step / simulationSteps), percentAt(step / simulationSteps))
          }
        } else {
          yield stage
        }
        if (kind === 'factor' && stage === 'factor_build') this.throwIfFailing(mustFail)
        if (stage === 'analysis') {
          analysis = analyse(this.market, this.draft)
          // Shows the headline results early; the full analysis follows with the summary stage.
          this.showAnalysis({ metrics: analysis.metrics, group_return_summary: analysis.group_return_summary })
        }
        if (analysis && stage === 'summary') this.showAnalysis(analysis)
        const timing = { finished_at: this.time(), elapsed_ms: this.now() - started }
        this.stream.change({ ops: setting(timing, ['progress', 'stage_timings', stage]) })
      }
      this.end('succeeded')
    } catch (error) {
      const { message, cause, stack } = error as Error
      // Errors end up in the record instead of rejecting the play. An expected failure shows its
      // prepared traceback, any other error its stack.
      this.end('failed', { error: { message, diagnostic: error instanceof RunFailure ? (cause ?? message) : stack } })
    }
  }

  private throwIfFailing(mustFail: boolean): void {
    const line = raisingLine(this.draft.code)
    if (!line && !mustFail) return
    const statement = line ? this.draft.code.split('\n')[line - 1].trim() : 'raise MemoryError()'
    // From raise ValueError("bad window") this takes the type and the text, giving "ValueError:
    // bad window". A raise without quoted text leaves the type alone, and a bare raise falls back
    // to Exception.
    const [, type = 'Exception', text = ''] = /raise (\w+)(?:\(['"](.*)['"]\))?/.exec(statement) ?? []
    const message = text ? `${type}: ${text}` : type
    const place = `  File "${this.asset.kind}.py", line ${line || 1}`
    throw new RunFailure(message, {
      cause: `Traceback (most recent call last):\n${place}\n    ${statement}\n${message}`,
    })
  }

  private enter(stage: string, percent: number, isExecuting: boolean): void {
    // Turns the record to running just once, at the first stage after the start and the queue;
    // later stages find another status and add no such operations.
    const starts = isExecuting && this.stream.value.status === 'queued'
    this.stream.change({
      ops: [
        ...setting(starts ? { status: 'running', execution_phase: 'executing', started_at: this.time() } : {}),
        ...setting({ stage, percent }, ['progress']),
        ...setting({ [stage]: { started_at: this.time() } }, ['progress', 'stage_timings']),
      ],
    })
  }

  private showAnalysis(results: Partial<Analysis>): void {
    const versions = Object.keys(results).map((field): [string, number] => [field, 1])
    this.stream.change({ ops: setting(results), result_versions: Object.fromEntries(versions) })
  }

  private showBacktest(result: Backtest, percent: number): void {
    this.shown = result
    const windows: Value = {}
    const rows: Value = {}
    for (const section of SECTIONS) {
      const all = sectionRows(result, section)
      // Keeps the newest rows: of 250 the record holds those from offset 150 on, with the total
      // telling how many exist.
      const offset = Math.max(0, all.length - LIVE_ROWS)
      windows[section] = { offset, total: all.length }
      rows[section] = all.slice(offset)
    }
    const changed = [...SECTIONS, 'metrics', 'equity', 'chart', 'account_summary']
    // The number of closings serves as the version, so it rises as more days are shown.
    this.stream.change({
      ops: [
        ...setting({ ...backtestFigures(result), ...rows, live_windows: windows }),
        ...setting({ percent }, ['progress']),
      ],
      result_versions: Object.fromEntries(changed.map((section) => [section, result.closings.length])),
    })
  }

  /**
   * Closes the record for good, success or not, and thereby ends the followers' streams. Credits
   * are charged only on success, and the given members come last, so they win over the defaults.
   */
  private end(status: 'succeeded' | 'failed' | 'cancelled', members: Value = {}): void {
    const succeeded = status === 'succeeded'
    const billing = { billing_status: succeeded ? 'settled' : 'not_charged', refunded_credits: '0' }
    const usage = { peak_rss_bytes: 6e8 + (hashOf(this.id) % 9e8), usage_complete: true }
    const charged_credits = succeeded ? String(CREDITS[this.asset.kind]) : '0'
    this.stream.change({
      ops: [
        ...setting({
          status,
          execution_phase: null,
          finished_at: this.time(),
          ...billing,
          charged_credits,
          ...usage,
          ...members,
        }),
        ...setting(succeeded ? { percent: 100 } : {}, ['progress']),
      ],
      terminal: true,
    })
  }

  private time(): string {
    return new Date(this.now()).toISOString()
  }
}
