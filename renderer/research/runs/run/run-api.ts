/*
 * Gives both kinds of run one interface, so that callers can list, read, cancel and subscribe
 * without branching on the kind. A fixed table holds one adapter per kind, which forwards to the
 * matching endpoints and evens out their differing names and argument shapes.
 */
import { factorsApi } from '@/renderer/research/foundation/endpoints/factors-api'
import { strategiesApi } from '@/renderer/research/foundation/endpoints/strategies-api'
import type { ResearchEventKind } from '@/renderer/research/foundation/events/research-event'
import type { ResearchEventStream, ResearchEventStreamOptions } from '@/renderer/research/foundation/events/stream'
import { subscribeFactorAnalysisEvents } from '@/renderer/research/foundation/events/subscriptions'
import type { ResearchAssetKind } from '@/renderer/research/foundation/records/assets'
import type { ResearchRun } from '@/renderer/research/foundation/records/runs'

/** "factor" is a factor analysis, "strategy" a backtest. */
export type RunKind = ResearchAssetKind

export interface RunApi {
  eventKind: ResearchEventKind
  runs(assetId: string): Promise<ResearchRun[]>
  detail(runId: string, signal?: AbortSignal): Promise<ResearchRun>
  /**
   * May resolve without a record, so callers must accept undefined.
   */
  cancel(runId: string): Promise<ResearchRun | undefined>
  subscribe(runId: string, options: ResearchEventStreamOptions<ResearchRun>): ResearchEventStream
}

const RUN_APIS: Record<RunKind, RunApi> = {
  factor: {
    eventKind: 'factor_analysis',
    runs: async (factorId) => (await factorsApi.analyses(factorId)).runs,
    detail: (runId, signal) => factorsApi.runDetail(runId, signal),
    // The arrow looks the method up at call time, so a spy set on factorsApi later still takes
    // effect.
    cancel: (runId) => factorsApi.cancel(runId),
    subscribe: subscribeFactorAnalysisEvents,
  },
  strategy: {
    eventKind: 'strategy_backtest',
    runs: async (strategyId) => (await strategiesApi.backtests(strategyId)).runs,
    detail: (runId, signal) => strategiesApi.runDetail(runId, { signal }),
    cancel: (runId) => strategiesApi.cancelRun(runId),
    subscribe: (runId, options) => strategiesApi.subscribeRunEvents(runId, options),
  },
}

/**
 * Hands out the same object each time; replacing a method on it therefore changes it for all
 * callers.
 */
export const runApiFor = (kind: RunKind): RunApi => RUN_APIS[kind]
