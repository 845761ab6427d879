import { isSafeCount } from '@/renderer/utils/values'
import { openStrategiesEventStream } from '../events/subscriptions'
import type { ResearchEventStreamOptions } from '../events/stream'
import type {
  AssetListPage,
  AssetVersion,
  ConfigChange,
  ExpectedRevisions,
  MarketCounts,
  NewAsset,
  NewVersion,
  ResearchAsset,
  SourceChange,
  ValidationResult,
} from '../records/assets'
import type { BacktestChart, BacktestResultPage, ResultSection, SymbolBars } from '../records/backtest-results'
import type { FactorBinding } from '../records/factor-binding'
import { isPlainObject } from '../records/plain-object'
import type { StrategyBacktest } from '../records/runs'
import type { SharedBacktest, ShareRecord, ShareToken } from '../records/shares'
import type { SessionJobs, TuningTask } from '../records/tunings'
import { publicBacktestRequest, strategiesRequest, type RequestOptions } from '../requests/request-variants'
import { DELETE, patch, path, post, put, query } from './endpoint-helpers'
import { expectLists, expectRecord, expectTunings, optionalRecord } from './responses'

export interface StrategyPageQuery {
  limit?: number
  cursor?: string | null
  market?: string
  query?: string
  includeCounts?: boolean
}

const COUNTED_MARKETS = ['stock', 'future', 'hk', 'us', 'etf'] as const

/** Keeps only valid counts; null without a valid total. */
function readCounts(counts: unknown): MarketCounts | null {
  if (!isPlainObject(counts) || !isSafeCount(counts.all)) return null
  const given = COUNTED_MARKETS.filter((market) => isSafeCount(counts[market])).map((market) => [
    market,
    counts[market],
  ])
  return { all: counts.all, ...Object.fromEntries(given) }
}

const strategies = {
  listPage: async ({
    limit = 24,
    cursor,
    market = 'all',
    query: search = '',
    includeCounts = true,
  }: StrategyPageQuery = {}) => {
    const page = await expectLists<AssetListPage & { strategies: ResearchAsset[] }>(
      strategiesRequest(
        `strategies${query({
          limit,
          cursor,
          market: market === 'all' ? undefined : market,
          q: search.trim(),
          include_counts: includeCounts ? undefined : 'false',
        })}`,
      ),
      'strategies',
    )
    return { ...page, counts: readCounts(page.counts) }
  },
  get: (strategyId: string) => expectRecord<ResearchAsset>(strategiesRequest(path`strategies/${strategyId}`)),
  getSource: (strategyId: string) =>
    expectRecord<ResearchAsset>(strategiesRequest(path`strategies/${strategyId}/source`)),
  create: (strategy: NewAsset) => expectRecord<ResearchAsset>(strategiesRequest('strategies', post(strategy))),
  patch: (strategyId: string, changes: ConfigChange & { factor_binding?: FactorBinding | null }) =>
    expectRecord<ResearchAsset>(strategiesRequest(path`strategies/${strategyId}`, patch(changes))),
  saveSource: (strategyId: string, change: SourceChange) =>
    expectRecord<ResearchAsset>(strategiesRequest(path`strategies/${strategyId}/source`, put(change))),
  delete: (strategyId: string) => strategiesRequest<unknown>(path`strategies/${strategyId}`, DELETE),
  validate: (source: { strategy_id: string; expected_source_revision: number }) =>
    expectLists<ValidationResult>(strategiesRequest('strategies/validate', post(source)), 'diagnostics'),
}

/** Retries while a running backtest's results are not readable yet. */
const runDetail = (backtestId: string, options?: RequestOptions) =>
  expectRecord<StrategyBacktest>(
    strategiesRequest(path`strategy-backtests/${backtestId}`, { ...options, retryLiveResult: true }),
  )

const backtests = {
  /** The parameters are those saved with the strategy. */
  run: (strategyId: string, revisions: ExpectedRevisions) =>
    expectRecord<StrategyBacktest>(strategiesRequest(path`strategies/${strategyId}/backtests`, post(revisions))),
  backtests: (strategyId: string) =>
    expectLists<{ runs: StrategyBacktest[] }>(strategiesRequest(path`strategies/${strategyId}/backtests`), 'runs'),
  restoreBacktest: (strategyId: string, backtestId: string, revisions: ExpectedRevisions) =>
    expectRecord<{ strategy?: ResearchAsset }>(
      strategiesRequest(path`strategies/${strategyId}/backtests/${backtestId}/restore`, post(revisions)),
    ),
  sessionBacktests: (sessionId: string, chatRunId?: string) =>
    expectLists<SessionJobs<StrategyBacktest>>(
      strategiesRequest(path`sessions/${sessionId}/strategy-backtests` + query({ chat_run_id: chatRunId })),
      'runs',
      'tunings',
    ),
  runDetail,
  backtest: runDetail,
  subscribeRunEvents: <Value extends object = StrategyBacktest>(
    backtestId: string,
    options: ResearchEventStreamOptions<Value>,
  ) => openStrategiesEventStream('strategy-backtests', 'strategy_backtest', backtestId, options),
  cancelRun: (backtestId: string) =>
    optionalRecord<StrategyBacktest>(strategiesRequest(path`strategy-backtests/${backtestId}/cancel`, post({}))),
  runResult: (
    backtestId: string,
    field: ResultSection,
    offset = 0,
    limit = 100,
    { q, symbol, signal }: { q?: string; symbol?: string; signal?: AbortSignal } = {},
  ) =>
    expectRecord<BacktestResultPage>(
      strategiesRequest(
        path`strategy-backtests/${backtestId}/result` +
          query({ field, offset, limit, q: q?.trim(), symbol: symbol?.trim() }),
        { signal },
      ),
    ),
  symbolKlines: (backtestId: string, symbol: string, signal?: AbortSignal) =>
    expectRecord<SymbolBars>(
      strategiesRequest(path`strategy-backtests/${backtestId}/symbol-klines` + query({ symbol }), { signal }),
    ),
  runChart: (
    backtestId: string,
    options: { maxPoints?: number; from?: string; to?: string; signal?: AbortSignal } = {},
  ) => {
    const { maxPoints = 2000, from, to, signal } = options
    const range = query({ max_points: maxPoints, from, to })
    return expectRecord<BacktestChart>(
      strategiesRequest(path`strategy-backtests/${backtestId}/chart` + range, { signal }),
    )
  },
  createShare: (backtestId: string, signal?: AbortSignal) =>
    expectRecord<ShareRecord<SharedBacktest>>(
      strategiesRequest(path`strategy-backtests/${backtestId}/share`, { ...post({}), signal }),
    ),
  revokeShare: (backtestId: string) => strategiesRequest<unknown>(path`strategy-backtests/${backtestId}/share`, DELETE),
}

const publicShares = {
  publicShare: (shareToken: ShareToken, signal?: AbortSignal) =>
    expectRecord<SharedBacktest>(publicBacktestRequest(shareToken, '', signal)),
  publicShareSection: (
    shareToken: ShareToken,
    field: ResultSection,
    offset: number,
    limit: number,
    search = '',
    signal?: AbortSignal,
  ) =>
    expectRecord<BacktestResultPage>(
      publicBacktestRequest(shareToken, query({ field, offset, limit, q: search.trim() }), signal),
    ),
  publicShareSymbolTrades: (
    shareToken: ShareToken,
    symbol: string,
    offset: number,
    limit: number,
    signal?: AbortSignal,
  ) =>
    expectRecord<BacktestResultPage>(
      publicBacktestRequest(shareToken, query({ field: 'trades', offset, limit, symbol }), signal),
    ),
  publicShareSymbolKlines: (shareToken: ShareToken, symbol: string, signal?: AbortSignal) =>
    expectRecord<SymbolBars>(publicBacktestRequest(shareToken, query({ field: 'klines', symbol }), signal)),
}

const versionsAndTunings = {
  versions: (strategyId: string) =>
    expectLists<{ versions: AssetVersion[] }>(strategiesRequest(path`strategies/${strategyId}/versions`), 'versions'),
  version: (versionId: string) => expectRecord<AssetVersion>(strategiesRequest(path`strategy-versions/${versionId}`)),
  createVersion: (strategyId: string, version: NewVersion) =>
    optionalRecord<AssetVersion>(strategiesRequest(path`strategies/${strategyId}/versions`, post(version))),
  restoreVersion: (strategyId: string, versionId: string, revisions: ExpectedRevisions) =>
    optionalRecord<ResearchAsset>(
      strategiesRequest(path`strategies/${strategyId}/versions/${versionId}/restore`, post(revisions)),
    ),
  /** Factor versions that a strategy of the market can bind. */
  factorVersions: (search: {
    market: string
    query?: string
    factorId?: string
    limit?: number
    cursor?: string | null
  }) => {
    const { market, query: q, factorId, limit = 24, cursor } = search
    return expectLists<{ versions: AssetVersion[]; next_cursor?: string | null }>(
      strategiesRequest(`factor-versions${query({ market, limit, q: q?.trim(), factor_id: factorId, cursor })}`),
      'versions',
    )
  },
  factorVersion: (versionId: string) =>
    expectRecord<AssetVersion>(strategiesRequest(path`factor-versions/${versionId}`)),
  tunings: (strategyId: string, signal?: AbortSignal) =>
    expectTunings(strategiesRequest(path`strategies/${strategyId}/tunings`, { signal })),
  tuningDetail: (tuningId: string, signal?: AbortSignal) =>
    expectRecord<TuningTask>(strategiesRequest(path`strategy-tunings/${tuningId}`, { signal })),
  subscribeTuningEvents: <Value extends object = TuningTask>(
    tuningId: string,
    options: ResearchEventStreamOptions<Value>,
  ) => openStrategiesEventStream('strategy-tunings', 'strategy_tuning', tuningId, options),
  cancelTuning: (tuningId: string) =>
    optionalRecord<TuningTask>(strategiesRequest(path`strategy-tunings/${tuningId}/cancel`, post({}))),
  rerunTuning: (tuningId: string, requestId: string) =>
    expectRecord<TuningTask>(
      strategiesRequest(path`strategy-tunings/${tuningId}/rerun`, post({ request_id: requestId })),
    ),
  applyTuning: (tuningId: string, choice: ExpectedRevisions & { candidate_id: string }) =>
    strategiesRequest<unknown>(path`strategy-tunings/${tuningId}/apply`, post(choice)),
}

export const strategiesApi = { ...strategies, ...backtests, ...publicShares, ...versionsAndTunings }
