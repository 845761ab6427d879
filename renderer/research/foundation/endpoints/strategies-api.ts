/*
 * Builds the client for strategies, their backtests, versions, tunings and public shares. Calls
 * escape their ids into a path, send the request and hand the reply to a reader for its kind of
 * record. expectRecord and expectLists serve replies that must have content, while optionalRecord
 * serves those that may come without a record. Shared results use a separate request that takes a
 * share token in place of a backtest id, and live progress comes from event streams. The groups
 * are merged into one flat object at the end.
 */
import { isSafeCount, isRecord } from '@/renderer/utils/values'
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
import type { ResultSection } from '../records/backtest-results'
import type { FactorBinding } from '../records/factor-binding'
import type { StrategyBacktest } from '../records/runs'
import type { ShareToken } from '../records/shares'
import type { SessionJobs, TuningTask } from '../records/tunings'
import {
  liveResultRequest,
  publicBacktestRequest,
  strategiesRequest,
  type RequestOptions,
} from '../requests/request-variants'
import { DELETE, patch, path, post, put, query } from './endpoint-helpers'
import { readAsset, readDiagnostic, readRestored, readVersion } from './readers/assets'
import {
  readBacktestShare,
  readChart,
  readResultPage,
  readRun,
  readSharedBacktest,
  readSymbolBars,
  readTuning,
} from './readers/runs'
import { expectLists, expectRecord, expectTunings, optionalRecord } from './responses'

export interface StrategyPageQuery {
  limit?: number
  cursor?: string | null
  market?: string
  query?: string
  includeCounts?: boolean
}

/**
 * Counts under any other key are dropped, so a new market has to be added here before its number
 * can reach the page.
 */
const COUNTED_MARKETS = ['stock', 'future', 'hk', 'us', 'etf'] as const

/** Keeps only valid counts; null without a valid total. */
function readCounts(counts: unknown): MarketCounts | null {
  // The total is required: without a valid `all`, even valid counts for single markets are
  // discarded.
  if (!isRecord(counts) || !isSafeCount(counts.all)) return null
  // A market whose count is absent or invalid gets no key at all, which keeps unknown apart from
  // zero. With all 7, stock 5 and an invalid hk, the result is { all: 7, stock: 5 }.
  const given = COUNTED_MARKETS.filter((market) => isSafeCount(counts[market])).map((market) => [
    market,
    counts[market],
  ])
  return { all: counts.all, ...Object.fromEntries(given) }
}

const strategies = {
  // The search text is renamed from `query` because a parameter of that name would hide the query
  // helper used in the body.
  listPage: async ({
    limit = 24,
    cursor,
    market = 'all',
    query: search = '',
    includeCounts = true,
  }: StrategyPageQuery = {}) => {
    // Defaults are expressed by leaving the parameter out: 'all' sends no market, and counts are
    // mentioned only when they are not wanted. Thus { market: 'hk', includeCounts: false } adds
    // market=hk and include_counts=false.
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
      { strategies: readAsset },
    )
    // Replaces whatever the service sent, so counts is either a checked object or null, also when
    // no counts were requested.
    return { ...page, counts: readCounts(page.counts) }
  },
  get: (strategyId: string) => expectRecord(strategiesRequest(path`strategies/${strategyId}`), readAsset),
  getSource: (strategyId: string) => expectRecord(strategiesRequest(path`strategies/${strategyId}/source`), readAsset),
  create: (strategy: NewAsset) => expectRecord(strategiesRequest('strategies', post(strategy)), readAsset),
  // The `patch` called inside is the imported helper; a property name creates no variable, so the
  // method does not call itself.
  patch: (strategyId: string, changes: ConfigChange & { factor_binding?: FactorBinding | null }) =>
    expectRecord(strategiesRequest(path`strategies/${strategyId}`, patch(changes)), readAsset),
  saveSource: (strategyId: string, change: SourceChange) =>
    expectRecord(strategiesRequest(path`strategies/${strategyId}/source`, put(change)), readAsset),
  // The reply is passed on unread, and an error for a strategy that is already gone is not turned
  // into success here.
  delete: (strategyId: string) => strategiesRequest<unknown>(path`strategies/${strategyId}`, DELETE),
  // Only the id and the expected source revision are sent, not the source text, so edits have to
  // be saved before they can be validated.
  validate: (source: { strategy_id: string; expected_source_revision: number }) =>
    expectLists<ValidationResult>(strategiesRequest('strategies/validate', post(source)), {
      diagnostics: readDiagnostic,
    }),
}

/** Retries while a running backtest's results are not readable yet. */
const runDetail = (backtestId: string, options?: RequestOptions) =>
  expectRecord(liveResultRequest(path`strategy-backtests/${backtestId}`, options), readRun)

/**
 * runDetail and backtest are the same function under two names. It uses liveResultRequest, while
 * the other plain requests in this group use strategiesRequest.
 */
const backtests = {
  /** The parameters are those saved with the strategy. */
  run: (strategyId: string, revisions: ExpectedRevisions) =>
    expectRecord(strategiesRequest(path`strategies/${strategyId}/backtests`, post(revisions)), readRun),
  backtests: (strategyId: string) =>
    expectLists<{ runs: StrategyBacktest[] }>(strategiesRequest(path`strategies/${strategyId}/backtests`), {
      runs: readRun,
    }),
  // The reply has its own reader, readRestored, so its shape should not be taken for that of a run
  // or of a plain strategy.
  restoreBacktest: (strategyId: string, backtestId: string, revisions: ExpectedRevisions) =>
    expectRecord(
      strategiesRequest(path`strategies/${strategyId}/backtests/${backtestId}/restore`, post(revisions)),
      readRestored,
    ),
  // One reply holds two lists, each with its own reader. Without a chatRunId the parameter is left
  // out and the request names only the session.
  sessionBacktests: (sessionId: string, chatRunId?: string) =>
    expectLists<SessionJobs<StrategyBacktest>>(
      strategiesRequest(path`sessions/${sessionId}/strategy-backtests` + query({ chat_run_id: chatRunId })),
      { runs: readRun, tunings: readTuning },
    ),
  runDetail,
  backtest: runDetail,
  // The type parameter only describes the events to the compiler. Nothing here converts them, so a
  // caller who picks another Value must make sure that the options produce it.
  subscribeRunEvents: <Value extends object = StrategyBacktest>(
    backtestId: string,
    options: ResearchEventStreamOptions<Value>,
  ) => openStrategiesEventStream('strategy-backtests', 'strategy_backtest', backtestId, options),
  // The reply may come without a run, so callers must handle an empty result and should not rely
  // on it for the new status.
  cancelRun: (backtestId: string) =>
    optionalRecord(strategiesRequest(path`strategy-backtests/${backtestId}/cancel`, post({})), readRun),
  // Pages are addressed by offset and not by cursor: with the default limit of 100, the third page
  // starts at offset 200. Search text and symbol are trimmed, and left out when undefined.
  runResult: (
    backtestId: string,
    field: ResultSection,
    offset = 0,
    limit = 100,
    { q, symbol, signal }: { q?: string; symbol?: string; signal?: AbortSignal } = {},
  ) =>
    expectRecord(
      strategiesRequest(
        path`strategy-backtests/${backtestId}/result` +
          query({ field, offset, limit, q: q?.trim(), symbol: symbol?.trim() }),
        { signal },
      ),
      readResultPage,
    ),
  // The symbol is sent exactly as given, without the trimming that runResult does.
  symbolKlines: (backtestId: string, symbol: string, signal?: AbortSignal) =>
    expectRecord(
      strategiesRequest(path`strategy-backtests/${backtestId}/symbol-klines` + query({ symbol }), { signal }),
      readSymbolBars,
    ),
  runChart: (
    backtestId: string,
    options: { maxPoints?: number; from?: string; to?: string; signal?: AbortSignal } = {},
  ) => {
    // At most 2000 points are requested unless the caller says otherwise. Without from and to, the
    // query sets no bounds on the range.
    const { maxPoints = 2000, from, to, signal } = options
    const range = query({ max_points: maxPoints, from, to })
    return expectRecord(strategiesRequest(path`strategy-backtests/${backtestId}/chart` + range, { signal }), readChart)
  },
  // The signal is added after the spread, so the method and body from post stay intact.
  createShare: (backtestId: string, signal?: AbortSignal) =>
    expectRecord(
      strategiesRequest(path`strategy-backtests/${backtestId}/share`, { ...post({}), signal }),
      readBacktestShare,
    ),
  revokeShare: (backtestId: string) => strategiesRequest<unknown>(path`strategy-backtests/${backtestId}/share`, DELETE),
}

/**
 * These calls need only the share token, not a backtest id. Sections are chosen by the `field`
 * parameter and not by a path of their own; an empty query asks for the share itself.
 */
const publicShares = {
  publicShare: (shareToken: ShareToken, signal?: AbortSignal) =>
    expectRecord(publicBacktestRequest(shareToken, '', signal), readSharedBacktest),
  // The signal is the last of six positional arguments, so a caller without search text must still
  // pass undefined or an empty string before it.
  publicShareSection: (
    shareToken: ShareToken,
    field: ResultSection,
    offset: number,
    limit: number,
    search = '',
    signal?: AbortSignal,
  ) =>
    expectRecord(
      publicBacktestRequest(shareToken, query({ field, offset, limit, q: search.trim() }), signal),
      readResultPage,
    ),
  // Fixes the field to 'trades' and filters by symbol, where publicShareSection sends free search
  // text as q.
  publicShareSymbolTrades: (
    shareToken: ShareToken,
    symbol: string,
    offset: number,
    limit: number,
    signal?: AbortSignal,
  ) =>
    expectRecord(
      publicBacktestRequest(shareToken, query({ field: 'trades', offset, limit, symbol }), signal),
      readResultPage,
    ),
  // Uses the same endpoint as the other sections, but the reply holds bars, so it needs
  // readSymbolBars and takes no offset or limit.
  publicShareSymbolKlines: (shareToken: ShareToken, symbol: string, signal?: AbortSignal) =>
    expectRecord(publicBacktestRequest(shareToken, query({ field: 'klines', symbol }), signal), readSymbolBars),
}

const versionsAndTunings = {
  versions: (strategyId: string) =>
    expectLists<{ versions: AssetVersion[] }>(strategiesRequest(path`strategies/${strategyId}/versions`), {
      versions: readVersion,
    }),
  // A version id is enough on its own; the strategy it belongs to is not part of the path.
  version: (versionId: string) => expectRecord(strategiesRequest(path`strategy-versions/${versionId}`), readVersion),
  // The created version may be absent from the reply, in which case the list from `versions` has
  // to be read to see it.
  createVersion: (strategyId: string, version: NewVersion) =>
    optionalRecord(strategiesRequest(path`strategies/${strategyId}/versions`, post(version)), readVersion),
  // Gives the strategy after the restore, not the version, and possibly nothing. The expected
  // revisions are sent along in the body.
  restoreVersion: (strategyId: string, versionId: string, revisions: ExpectedRevisions) =>
    optionalRecord(
      strategiesRequest(path`strategies/${strategyId}/versions/${versionId}/restore`, post(revisions)),
      readAsset,
    ),
  /** Factor versions that a strategy of the market can bind. */
  factorVersions: (search: {
    market: string
    query?: string
    factorId?: string
    limit?: number
    cursor?: string | null
  }) => {
    // Renamed to q for the same reason as in listPage: the query helper is needed below. An
    // undefined search text stays undefined and is left out.
    const { market, query: q, factorId, limit = 24, cursor } = search
    return expectLists<{ versions: AssetVersion[]; next_cursor?: string | null }>(
      strategiesRequest(`factor-versions${query({ market, limit, q: q?.trim(), factor_id: factorId, cursor })}`),
      { versions: readVersion },
    )
  },
  factorVersion: (versionId: string) =>
    expectRecord(strategiesRequest(path`factor-versions/${versionId}`), readVersion),
  tunings: (strategyId: string, signal?: AbortSignal) =>
    expectTunings(strategiesRequest(path`strategies/${strategyId}/tunings`, { signal })),
  tuningDetail: (tuningId: string, signal?: AbortSignal) =>
    expectRecord(strategiesRequest(path`strategy-tunings/${tuningId}`, { signal }), readTuning),
  // Works like subscribeRunEvents, with the tuning's own path and event name; Value again affects
  // types only.
  subscribeTuningEvents: <Value extends object = TuningTask>(
    tuningId: string,
    options: ResearchEventStreamOptions<Value>,
  ) => openStrategiesEventStream('strategy-tunings', 'strategy_tuning', tuningId, options),
  cancelTuning: (tuningId: string) =>
    optionalRecord(strategiesRequest(path`strategy-tunings/${tuningId}/cancel`, post({})), readTuning),
  // Unlike cancelTuning, this must get a tuning back, so a reply without a record is an error.
  rerunTuning: (tuningId: string, requestId: string) =>
    expectRecord(
      strategiesRequest(path`strategy-tunings/${tuningId}/rerun`, post({ request_id: requestId })),
      readTuning,
    ),
  // Sends the chosen candidate together with the expected revisions. The reply is typed as
  // unknown, so the resulting strategy has to be loaded with `get`.
  applyTuning: (tuningId: string, choice: ExpectedRevisions & { candidate_id: string }) =>
    strategiesRequest<unknown>(path`strategy-tunings/${tuningId}/apply`, post(choice)),
}

/**
 * Member names must be unique across the groups, because a later spread silently replaces an
 * earlier member of the same name.
 */
export const strategiesApi = { ...strategies, ...backtests, ...publicShares, ...versionsAndTunings }
