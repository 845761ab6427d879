/*
 * Defines the readers for analyses, backtests, tunings, charts and shared results. Small readers
 * for points, rows and previews are combined into larger ones, and a wrong inner value costs only
 * its own field, not the whole record. They are constants built at load time, so the order of
 * declaration matters. Fields that are not named pass through unchanged.
 */
import type {
  BacktestChart,
  BacktestResultPage,
  BacktestSymbolResult,
  SymbolBars,
  TradeMarker,
} from '../../records/backtest-results'
import type { FactorAnalysis, PerformancePreview, StrategyBacktest } from '../../records/runs'
import type { SharedBacktest, SharedFactorAnalysis, ShareRecord } from '../../records/shares'
import type { TuningCandidate, TuningTask } from '../../records/tunings'
import { anyRecord, listOfRecords, reader, type Read } from './reader'

const readPoint = reader({ scalars: 'ts t' })
/**
 * Drops entries that are not records: `[null, { ts: 1 }]` becomes `[{ ts: 1 }]`.
 */
const points = listOfRecords(readPoint)

const readPreview = reader<PerformancePreview>({ inner: { curve: points, equity: points } })

/**
 * Serves symbol results, trades and logs alike, so it names the fields of all of them; those a row
 * does not have are skipped. A `symbol` sent as the number 700 becomes the text '700'.
 */
const readRow = reader<BacktestSymbolResult>({
  texts: 'symbol name message',
  scalars: 'ts date day trade_id order_id log_id trade_count',
})

/** A log line may be plain text, and the summary page has a record in place of the rows. */
const rows: Read = (value) => (Array.isArray(value) ? value.map((row) => readRow(row) ?? row) : value)

/** A factor analysis or a backtest, also one that is still running. */
export const readRun = reader<FactorAnalysis & StrategyBacktest>({
  texts: 'title factor_title strategy_title',
  sources: 'code',
  scalars: `id run_id factor_id strategy_id tuning_id tuning_task_id tuning_candidate_id candidate_index created_at
    started_at finished_at completed_at`,
  inner: {
    progress: anyRecord,
    metrics: anyRecord,
    performance_preview: readPreview,
    factor_version_snapshot: reader({ texts: 'name title factor_title', scalars: 'version' }),
    last_date_top_factor: listOfRecords(readRow),
    symbol_performance: rows,
    trades: rows,
    logs: rows,
  },
})

/**
 * Used for the days of a chart and for the markers of a result page. The trades inside go through
 * `rows`, so an entry that is not a record is kept there.
 */
const tradeDays = listOfRecords(reader({ scalars: 'day ts count total buy_count sell_count', inner: { trades: rows } }))

/**
 * The chart and its benchmark have their points read the same way. A benchmark that is not a
 * record is removed and the chart is still usable.
 */
export const readChart = reader<BacktestChart>({
  scalars: 'run_id source_count',
  inner: {
    points,
    benchmark: reader({ texts: 'standard_symbol', inner: { points } }),
    date_anchors: listOfRecords(reader({ scalars: 'day' })),
    trade_days: tradeDays,
  },
})

/**
 * `items`, `rows` and `data` are all read with `rows`, which keeps plain text lines and a record
 * in place of a list. The cast on `trade_markers` changes the type only and checks nothing at run
 * time.
 */
export const readResultPage = reader<BacktestResultPage>({
  scalars: 'run_id offset total',
  inner: { items: rows, rows, data: rows, trade_markers: tradeDays as Read<TradeMarker[]> },
})

/**
 * Bars only have to be records; their values are not checked here.
 */
export const readSymbolBars = reader<SymbolBars>({ texts: 'symbol', inner: { bars: listOfRecords(anyRecord) } })

const readCandidate = reader<TuningCandidate>({
  scalars: 'trial_id id candidate_id candidate_index index run_id',
  inner: { metrics: anyRecord, performance_preview: readPreview },
})

/**
 * Candidates are read the same way under both names, and neither list has to be present.
 */
export const readTuning = reader<TuningTask>({
  texts: 'title factor_title strategy_title',
  scalars: 'id tuning_id factor_id strategy_id created_at finished_at best_candidate_id',
  inner: { candidates: listOfRecords(readCandidate), trials: listOfRecords(readCandidate) },
})

/**
 * Naming few fields hides nothing: whatever else the service sends is still in the result.
 */
export const readSharedAnalysis = reader<SharedFactorAnalysis>({
  texts: 'title',
  scalars: 'latest_values_total',
  inner: { metrics: anyRecord, last_date_top_factor: listOfRecords(readRow) },
})

export const readSharedBacktest = reader<SharedBacktest>({
  texts: 'title',
  inner: { metrics: anyRecord, chart: readChart },
})

/**
 * A share whose `result` is not a record is still returned, without that field.
 */
export const readAnalysisShare = reader<ShareRecord<SharedFactorAnalysis>>({ inner: { result: readSharedAnalysis } })
export const readBacktestShare = reader<ShareRecord<SharedBacktest>>({ inner: { result: readSharedBacktest } })
