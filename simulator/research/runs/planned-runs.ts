import { LiveRun, type RunStep } from './live-run'

export const STREAM_KINDS: Record<string, string> = {
  'factor-analyses': 'factor_analysis',
  'factor-tunings': 'factor_tuning',
  'strategy-backtests': 'strategy_backtest',
  'strategy-tunings': 'strategy_tuning',
}

/** A run to come: `POST /simulator/research/<edition>/runs` plans one, and following it sets it going. */
export interface RunPlan {
  collection: string
  id: string
  value?: Record<string, unknown>
  steps: RunStep[]
}

/** Runs that belong to no asset and do exactly what their script says. */
export class PlannedRuns {
  private readonly runs = new Map<string, LiveRun>()

  plan({ collection, id, value = {}, steps }: RunPlan): void {
    const run = new LiveRun(STREAM_KINDS[collection], id, { id, status: 'running', ...value }, steps)
    this.runs.set(`${collection}/${id}`, run)
  }

  find = (collection: string, id: string): LiveRun | undefined => this.runs.get(`${collection}/${id}`)
}
