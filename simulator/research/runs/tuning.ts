/*
 * Simulates a parameter search over one asset. The constructor creates a run for each variation of
 * the draft and a stream that lists them as queued candidates. For a live batch, play() walks the
 * runs one after another, copies each result into the stream and then closes it with the best
 * candidate. A batch with a past time is not played: the first read of its live state fills in the
 * results and closes it.
 */
import type { Asset, Draft } from '../assets/asset'
import { partId } from '../assets/ids'
import type { Lab } from '../assets/lab'
import { ownerOf } from '../assets/records'
import { declaredParameters, withParameters } from '../assets/source'
import { previewCurve } from './backtest-results'
import { LiveRun, setting, type Value } from './live-run'
import type { Pace } from './pace'
import type { Run } from './run'

/** Each candidate stretches the declared numbers, and a factor's takes another rebalancing cycle. */
const VARIATIONS: { stretch: number[]; cycle?: number }[] = [
  { stretch: [1, 1] },
  { stretch: [0.5, 1], cycle: 3 },
  { stretch: [1.5, 1], cycle: 10 },
  { stretch: [0.7, 0.6], cycle: 20 },
  { stretch: [1.2, 1.5], cycle: 1 },
  { stretch: [2, 2], cycle: 30 },
]
const CURVE_POINTS = 250
const CANDIDATE_PACE = 0.25

/**
 * Multiplies the declared numbers by the stretch factors in turn. With stretch [0.7, 0.6],
 * declared values 20 and 0.5 become 14 and 0.3, and a third number would take 0.7 again. Integers
 * are rounded so that a window of days stays whole.
 */
function vary(draft: Draft, isFactor: boolean, { stretch, cycle }: (typeof VARIATIONS)[number]): Draft {
  const numbers = Object.entries(declaredParameters(draft.code)).map(([name, value], at): [string, number] => {
    const stretched = value * stretch[at % stretch.length]
    return [name, Number.isInteger(value) ? Math.round(stretched) : stretched]
  })
  // The copy leaves the asset's draft untouched. A variation without a cycle, such as the
  // baseline, keeps the draft's own parameters.
  return {
    ...draft,
    code: withParameters(draft.code, Object.fromEntries(numbers)),
    parameters: isFactor && cycle ? { ...draft.parameters, adjustment_cycle: cycle } : draft.parameters,
  }
}

/** A batch of runs of one asset with varied parameters, the first of them its baseline. */
export class Tuning {
  readonly id: string
  readonly sessionId?: string
  readonly runs: Run[]
  ended: Promise<void> = Promise.resolve()
  isPlaying = false
  private readonly stream: LiveRun
  /**
   * Start time in milliseconds of a batch that already happened; undefined for one that is to be
   * played.
   */
  private readonly past?: number

  constructor(
    lab: Lab,
    readonly asset: Asset,
    readonly draft: Draft,
    { id, sessionId, past }: { id: string; sessionId?: string; past?: number },
  ) {
    this.id = id
    this.sessionId = sessionId
    this.past = past
    const isFactor = asset.kind === 'factor'
    // Runs of a past batch start a minute apart, so the third begins at past + 120,000 ms. The
    // order of the variations matters: position 0 is marked as the baseline here and in the
    // stream.
    this.runs = VARIATIONS.map((variation, at) =>
      lab.createRun(asset, vary(draft, isFactor, variation), {
        id: partId(id, `run-${at + 1}`),
        sessionId,
        past: past && past + at * 60_000,
        extra: {
          tuning_id: id,
          tuning_task_id: id,
          tuning_candidate_id: this.candidateId(at),
          candidate_index: at,
          purpose: at === 0 ? 'tuning_baseline' : 'tuning_candidate',
        },
      }),
    )
    this.stream = new LiveRun(`${asset.kind}_tuning`, id, {
      id,
      tuning_id: id,
      ...ownerOf(asset),
      title: asset.title,
      market: asset.market,
      session_id: sessionId,
      status: 'running',
      cancel_requested: false,
      created_at: new Date(past ?? Date.now()).toISOString(),
      objective: isFactor ? 'rank_ic_mean' : 'sharpe',
      candidates: this.runs.map((run, at) => ({
        id: this.candidateId(at),
        run_id: run.id,
        candidate_index: at,
        baseline: at === 0,
        status: 'queued',
        ...(isFactor
          ? {
              trial_id: this.candidateId(at),
              phase: 'research',
              analysis_parameters: run.draft.parameters,
              factor_parameters: declaredParameters(run.draft.code),
            }
          : { candidate_id: this.candidateId(at), index: at, strategy_parameters: declaredParameters(run.draft.code) }),
      })),
    })
  }

  /**
   * Settles a past batch on first use, with its end six minutes after its start for six runs. The
   * helpers called here must read the stream field directly, because going through this getter
   * before the stream has ended would recurse.
   */
  get live(): LiveRun {
    if (this.past !== undefined && !this.stream.hasEnded) {
      this.runs.forEach((_, at) => this.showResult(at))
      this.end(this.past + this.runs.length * 60_000)
    }
    return this.stream
  }

  get value(): Value {
    return this.live.value
  }

  /**
   * Runs one candidate at a time. The walk starts before this method returns, so isPlaying is
   * already true for the caller, and the promise is also kept in ended for others to wait on.
   */
  play(pace: Pace, onRunEnded: (run: Run) => void): Promise<void> {
    const walk = async () => {
      this.isPlaying = true
      for (const [at, run] of this.runs.entries()) {
        // A run that has already ended, for instance by cancel(), is not played and not reported
        // to the callback, but its result is still shown.
        if (!run.live.hasEnded) {
          this.stream.change({ ops: setting({ status: 'running', execution_phase: 'executing' }, ['candidates', at]) })
          await run.play(pace, CANDIDATE_PACE)
          onRunEnded(run)
        }
        this.showResult(at)
      }
      this.end(Date.now())
      this.isPlaying = false
    }
    this.ended = walk()
    return this.ended
  }

  /**
   * Sets the flag that end() later reads, then cancels the runs. The stream is not closed here:
   * the walk in play() still passes the remaining runs and calls end().
   */
  cancel(): void {
    if (this.live.hasEnded) return
    this.stream.change({ ops: setting({ cancel_requested: true }) })
    for (const run of this.runs) run.cancel()
  }

  candidate(id: unknown): Run | undefined {
    return this.runs.find((_, at) => this.candidateId(at) === id)
  }

  markApplied(candidate_id: unknown): void {
    this.live.change({ ops: setting({ apply: { status: 'applied', candidate_id } }), terminal: true })
  }

  /**
   * Ids count from 1 while candidate_index counts from 0, so index 0 has the part "trial-1".
   */
  private candidateId(at: number): string {
    return partId(this.id, `trial-${at + 1}`)
  }

  /**
   * The metric's name comes from the stream, so the score follows the objective announced there.
   * Null means that the run did not succeed, which differs from a score of 0.
   */
  private objectiveOf({ value }: Run): number | null {
    return value.status === 'succeeded' ? Number((value.metrics as Value)[String(this.stream.value.objective)]) : null
  }

  private showResult(at: number): void {
    const run = this.runs[at]
    const { status, metrics, error, performance_preview: preview } = run.value
    // Only a backtest adds a curve to the preview. Spreading undefined or false adds nothing, so a
    // factor keeps its preview as it is and a run without success gets no figures.
    const curve = run.backtest && { curve: previewCurve(run.backtest, CURVE_POINTS) }
    const figures = status === 'succeeded' && { metrics, performance_preview: { ...(preview as Value), ...curve } }
    const members = {
      status,
      execution_phase: null,
      objective_value: this.objectiveOf(run),
      error: error ?? null,
      ...figures,
    }
    this.stream.change({ ops: setting(members, ['candidates', at]) })
  }

  private end(time: number): void {
    // Runs without a score count as -Infinity, so they cannot beat even a negative score. Scores
    // of null, 1.2 and 0.8 make the second candidate the best, and on a tie the earlier one wins.
    const scores = this.runs.map((run) => this.objectiveOf(run) ?? -Infinity)
    const best = Math.max(...scores)
    const withoutResult = this.asset.kind === 'factor' ? 'failed' : 'no_valid_candidates'
    const outcome = best > -Infinity ? 'succeeded' : withoutResult
    // A cancel request outranks the outcome, yet the best candidate among the runs that did
    // succeed is still named.
    const members = {
      status: this.stream.value.cancel_requested ? 'cancelled' : outcome,
      best_candidate_id: best > -Infinity ? this.candidateId(scores.indexOf(best)) : null,
      finished_at: new Date(time).toISOString(),
    }
    this.stream.change({ ops: setting(members), terminal: true })
  }
}
