import { isPlainObject, type PlainObject } from '../errors/api-error'
import { openStrategiesEventStream } from '../events/subscriptions'
import type { ResearchEventStreamOptions } from '../events/stream'
import { publicBacktestRequest, strategiesRequest, type RequestOptions } from '../requests/request-variants'
import {
  DELETE,
  patch,
  path,
  post,
  put,
  query,
  type ExpectedRevisions,
  type NewVersion,
  type ShareRecord,
  type SourceChange,
  type TuningList,
} from './endpoint-helpers'

export interface StrategyPageQuery {
  limit?: number
  cursor?: string | null
  market?: string
  query?: string
  includeCounts?: boolean
}

const COUNTED_MARKETS = ['stock', 'future', 'hk', 'us', 'etf'] as const
export type MarketCounts = { all: number } & Partial<Record<(typeof COUNTED_MARKETS)[number], number>>

const isCount = (value: unknown): value is number => Number.isSafeInteger(value) && (value as number) >= 0

/** Only counts that can be right, and none at all without the total. */
function readCounts(counts: unknown): MarketCounts | null {
  if (!isPlainObject(counts) || !isCount(counts.all)) return null
  const given = COUNTED_MARKETS.filter((market) => isCount(counts[market])).map((market) => [market, counts[market]])
  return { all: counts.all, ...Object.fromEntries(given) }
}

const strategies = {
  listPage: async <Strategy = unknown>({
    limit = 24,
    cursor,
    market = 'all',
    query: search = '',
    includeCounts = true,
  }: StrategyPageQuery = {}) => {
    const page = await strategiesRequest<{ strategies: Strategy[]; next_cursor?: string | null; counts?: unknown }>(
      `strategies${query({
        limit,
        cursor,
        market: market === 'all' ? undefined : market,
        q: search.trim(),
        include_counts: includeCounts ? undefined : 'false',
      })}`,
    )
    return { ...page, counts: readCounts(page.counts) }
  },
  get: <Strategy = unknown>(strategyId: string) => strategiesRequest<Strategy>(path`strategies/${strategyId}`),
  getSource: <Strategy = unknown>(strategyId: string) =>
    strategiesRequest<Strategy>(path`strategies/${strategyId}/source`),
  create: <Strategy = unknown>(strategy: {
    title: string
    description: string
    market: string
    code: string
    request_id: string
  }) => strategiesRequest<Strategy>('strategies', post(strategy)),
  patch: <Strategy = unknown>(
    strategyId: string,
    changes: {
      base_config_revision: number
      title?: string
      description?: string
      parameters_draft?: unknown
      factor_binding?: unknown
    },
  ) => strategiesRequest<Strategy>(path`strategies/${strategyId}`, patch(changes)),
  saveSource: <Strategy = unknown>(strategyId: string, change: SourceChange) =>
    strategiesRequest<Strategy>(path`strategies/${strategyId}/source`, put(change)),
  delete: (strategyId: string) => strategiesRequest<unknown>(path`strategies/${strategyId}`, DELETE),
  validate: <Validation = unknown>(source: { strategy_id: string; expected_source_revision: number }) =>
    strategiesRequest<Validation>('strategies/validate', post(source)),
}

/** Results of a running backtest may take a moment to become readable: the request waits for them. */
const runDetail = <Run = unknown>(backtestId: string, options?: RequestOptions) =>
  strategiesRequest<Run>(path`strategy-backtests/${backtestId}`, { ...options, retryLiveResult: true })

const backtests = {
  /** The parameters are those saved with the strategy. */
  run: <Run = unknown>(strategyId: string, revisions: ExpectedRevisions) =>
    strategiesRequest<Run>(path`strategies/${strategyId}/backtests`, post(revisions)),
  backtests: <Run = unknown>(strategyId: string) =>
    strategiesRequest<{ runs: Run[] }>(path`strategies/${strategyId}/backtests`),
  restoreBacktest: <Strategy = unknown>(strategyId: string, backtestId: string, revisions: ExpectedRevisions) =>
    strategiesRequest<{ strategy: Strategy }>(
      path`strategies/${strategyId}/backtests/${backtestId}/restore`,
      post(revisions),
    ),
  sessionBacktests: <Jobs = unknown>(sessionId: string, chatRunId?: string) =>
    strategiesRequest<Jobs>(path`sessions/${sessionId}/strategy-backtests` + query({ chat_run_id: chatRunId })),
  runDetail,
  backtest: runDetail,
  subscribeRunEvents: <Value extends object = PlainObject>(
    backtestId: string,
    options: ResearchEventStreamOptions<Value>,
  ) => openStrategiesEventStream('strategy-backtests', 'strategy_backtest', backtestId, options),
  cancelRun: <Run = unknown>(backtestId: string) =>
    strategiesRequest<Run>(path`strategy-backtests/${backtestId}/cancel`, post({})),
  runResult: <Page = unknown>(
    backtestId: string,
    field: string,
    offset = 0,
    limit = 100,
    { q, symbol, signal }: { q?: string; symbol?: string; signal?: AbortSignal } = {},
  ) =>
    strategiesRequest<Page>(
      path`strategy-backtests/${backtestId}/result` +
        query({ field, offset, limit, q: q?.trim(), symbol: symbol?.trim() }),
      { signal },
    ),
  symbolKlines: <Bars = unknown>(backtestId: string, symbol: string, signal?: AbortSignal) =>
    strategiesRequest<Bars>(path`strategy-backtests/${backtestId}/symbol-klines` + query({ symbol }), { signal }),
  runChart: <Chart = unknown>(
    backtestId: string,
    options: { maxPoints?: number; from?: string; to?: string; signal?: AbortSignal } = {},
  ) => {
    const { maxPoints = 2000, from, to, signal } = options
    const range = query({ max_points: maxPoints, from, to })
    return strategiesRequest<Chart>(path`strategy-backtests/${backtestId}/chart` + range, { signal })
  },
  createShare: <Share = ShareRecord>(backtestId: string, signal?: AbortSignal) =>
    strategiesRequest<Share>(path`strategy-backtests/${backtestId}/share`, { ...post({}), signal }),
  revokeShare: (backtestId: string) => strategiesRequest<unknown>(path`strategy-backtests/${backtestId}/share`, DELETE),
}

const publicShares = {
  publicShare: <Shared = unknown>(shareToken: string, signal?: AbortSignal) =>
    publicBacktestRequest<Shared>(shareToken, '', signal),
  publicShareSection: <Page = unknown>(
    shareToken: string,
    field: string,
    offset: number,
    limit: number,
    search = '',
    signal?: AbortSignal,
  ) => publicBacktestRequest<Page>(shareToken, query({ field, offset, limit, q: search.trim() }), signal),
  publicShareSymbolTrades: <Page = unknown>(
    shareToken: string,
    symbol: string,
    offset: number,
    limit: number,
    signal?: AbortSignal,
  ) => publicBacktestRequest<Page>(shareToken, query({ field: 'trades', offset, limit, symbol }), signal),
  publicShareSymbolKlines: <Bars = unknown>(shareToken: string, symbol: string, signal?: AbortSignal) =>
    publicBacktestRequest<Bars>(shareToken, query({ field: 'klines', symbol }), signal),
}

const versionsAndTunings = {
  versions: <Version = unknown>(strategyId: string) =>
    strategiesRequest<{ versions: Version[] }>(path`strategies/${strategyId}/versions`),
  version: <Version = unknown>(versionId: string) => strategiesRequest<Version>(path`strategy-versions/${versionId}`),
  createVersion: <Version = unknown>(strategyId: string, version: NewVersion) =>
    strategiesRequest<Version>(path`strategies/${strategyId}/versions`, post(version)),
  restoreVersion: <Strategy = unknown>(strategyId: string, versionId: string, revisions: ExpectedRevisions) =>
    strategiesRequest<Strategy>(path`strategies/${strategyId}/versions/${versionId}/restore`, post(revisions)),
  /** Factor versions that a strategy of the market can bind. */
  factorVersions: <Version = unknown>(search: {
    market: string
    query?: string
    factorId?: string
    limit?: number
    cursor?: string | null
  }) => {
    const { market, query: q, factorId, limit = 24, cursor } = search
    return strategiesRequest<{ versions: Version[]; next_cursor?: string | null }>(
      `factor-versions${query({ market, limit, q: q?.trim(), factor_id: factorId, cursor })}`,
    )
  },
  factorVersion: <Version = unknown>(versionId: string) =>
    strategiesRequest<Version>(path`factor-versions/${versionId}`),
  tunings: <Tuning = unknown>(strategyId: string, signal?: AbortSignal) =>
    strategiesRequest<TuningList<Tuning>>(path`strategies/${strategyId}/tunings`, { signal }),
  tuningDetail: <Tuning = unknown>(tuningId: string, signal?: AbortSignal) =>
    strategiesRequest<Tuning>(path`strategy-tunings/${tuningId}`, { signal }),
  subscribeTuningEvents: <Value extends object = PlainObject>(
    tuningId: string,
    options: ResearchEventStreamOptions<Value>,
  ) => openStrategiesEventStream('strategy-tunings', 'strategy_tuning', tuningId, options),
  cancelTuning: <Tuning = unknown>(tuningId: string) =>
    strategiesRequest<Tuning>(path`strategy-tunings/${tuningId}/cancel`, post({})),
  rerunTuning: <Tuning = unknown>(tuningId: string, requestId: string) =>
    strategiesRequest<Tuning>(path`strategy-tunings/${tuningId}/rerun`, post({ request_id: requestId })),
  applyTuning: (tuningId: string, choice: ExpectedRevisions & { candidate_id: string }) =>
    strategiesRequest<unknown>(path`strategy-tunings/${tuningId}/apply`, post(choice)),
}

export const strategiesApi = { ...strategies, ...backtests, ...publicShares, ...versionsAndTunings }
