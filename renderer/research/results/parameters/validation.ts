/*
 * Checks factor analysis and backtest parameters against the market and gathers the problems in
 * one list instead of stopping at the first. Both exported checks turn unknown input into a
 * record, so a missing object reads as one with no fields. They then take the issues array from
 * the shared date check and add their own findings. A period comes back only when the dates were
 * usable, so the order and length rules wait for it.
 */
import type { PlainObject } from '@/renderer/research/foundation/records/plain-object'
import { addYearsToIsoDate } from './iso-dates'
import { isBenchmarkSymbol, isForeignStockPool, isOverseasMarket, isStockPool } from './market-tables'
import { checkPeriodDates, parameterIssue, rejectedValueIssue, type ParameterIssue } from './parameter-issues'
import { asRecord } from '../records/readers'
import { hasOwnKey, integerOrNone, parseNumericInput } from './parameter-values'

export const ADJUSTMENT_CYCLES: readonly number[] = [1, 3, 5, 10, 20, 30]
export const GROUP_NUMBERS: readonly number[] = [3, 5, 10, 20]
export const MAX_ETF_SYMBOLS = 500
export const MAX_ANALYSIS_YEARS = 5

const FACTOR_CHOICES = [
  { field: 'adjustment_cycle', label: '调仓周期', accepted: ADJUSTMENT_CYCLES },
  { field: 'group_number', label: '分组数量', accepted: GROUP_NUMBERS },
  { field: 'factor_direction', label: '因子方向', accepted: [1, -1] },
]

const BACKTEST_SPANS = [
  { frequency: '1d', years: 10, message: '日线回测最长为 10 年' },
  { frequency: '1M', years: 1, message: '分钟回测最长为 1 年' },
]

const marketMismatch = (field: string) => parameterIssue(field, '分析参数与市场不一致')
/**
 * ISO dates sort as text in calendar order, so plain string comparison works. The limit itself
 * still passes: if it comes out as 2025-01-01, that end date is accepted and 2025-01-02 is not.
 * When no limit can be computed, `end > end` is false and nothing is reported.
 */
const exceedsYears = (start: string, end: string, years: number) => end > (addYearsToIsoDate(start, years) ?? end)

/** Empty when the analysis may run. */
export function validateFactorAnalysisParameters(
  parameters: unknown,
  market: string | undefined,
  now: Date | number = Date.now(),
): ParameterIssue[] {
  const values = asRecord(parameters)
  const { issues, period } = checkPeriodDates(values.period_start, values.period_end, '', now)
  // Equal dates are refused here, while a backtest may start and end on the same day.
  if (period && period.end <= period.start) issues.push(parameterIssue('period_end', '结束日期必须晚于开始日期'))
  else if (period && exceedsYears(period.start, period.end, MAX_ANALYSIS_YEARS)) {
    issues.push(parameterIssue('period_end', '分析区间不能超过五年'))
  }

  for (const { field, label, accepted } of FACTOR_CHOICES) {
    // `includes` compares without conversion, so the string '5' is rejected although 5 is
    // accepted, and so is a missing field. The cast only satisfies the type checker.
    if (!accepted.includes(values[field] as number)) issues.push(rejectedValueIssue(values[field], label, field))
  }
  return [...issues, ...universeIssues(values, market)]
}

function* universeIssues(values: PlainObject, market: string | undefined): Generator<ParameterIssue> {
  const { symbols, stock_pool: pool, market_type: contractType } = values
  // A `symbols` key brings other markets into this branch too. A stock run that has one gets the
  // mismatch and, if the list is also bad, a second issue.
  if (market === 'etf' || hasOwnKey(values, 'symbols')) {
    if (market !== 'etf' || contractType != null || pool != null) yield marketMismatch('symbols')
    if (!isEtfUniverse(symbols)) yield parameterIssue('symbols', '请填写不重复的 ETF 代码，如 510050.SH，最多 500 只')
  } else if (market === 'stock') {
    if (contractType != null) yield marketMismatch('market_type')
    yield* stockPoolIssues(values, market)
  } else if (market === 'future') {
    if (pool != null) yield marketMismatch('stock_pool')
    // The contract type of a future may be left out, but once given it must be exactly this value.
    if (hasOwnKey(values, 'market_type') && contractType !== '主力') {
      yield rejectedValueIssue(contractType, '合约类型', 'market_type')
    }
  } else if (isOverseasMarket(market)) {
    yield* stockPoolIssues(values, market)
    if (hasOwnKey(values, 'market_type')) yield marketMismatch('market_type')
  }
}

/**
 * A missing pool is fine. A pool that fails gets one issue, worded as a market mismatch or as a
 * rejected value.
 */
function stockPoolIssues(values: PlainObject, market: string): ParameterIssue[] {
  const pool = values.stock_pool
  if (!hasOwnKey(values, 'stock_pool') || isStockPool(market, pool)) return []
  return [
    isForeignStockPool(market, pool) ? marketMismatch('stock_pool') : rejectedValueIssue(pool, '股票池', 'stock_pool'),
  ]
}

/**
 * The lower bound matters because `every` and the size comparison both hold for an empty list.
 * Duplicates shrink the set: the same code twice gives size 1 against length 2.
 */
const isEtfUniverse = (symbols: unknown) =>
  Array.isArray(symbols) &&
  symbols.length >= 1 &&
  symbols.length <= MAX_ETF_SYMBOLS &&
  symbols.every((symbol) => typeof symbol === 'string' && /^\d{6}\.(?:SH|SZ)$/.test(symbol)) &&
  new Set(symbols).size === symbols.length

/** Checks the `backtest` record of a strategy's parameters; empty when the backtest may run. */
export function validateBacktestParameters(
  parameters: unknown,
  market: string | undefined,
  now: Date | number = Date.now(),
): ParameterIssue[] {
  const values = asRecord(asRecord(parameters).backtest)
  const { issues, period } = checkPeriodDates(values.period_start, values.period_end, 'backtest.', now)
  const reject = (key: string, label: string, rule?: string) =>
    issues.push(rejectedValueIssue(values[key], label, `backtest.${key}`, rule))
  // Input that cannot be parsed becomes -1, which fails both the `<= 0` and the `< 0` checks
  // below, so a missing fee is reported instead of passing as zero.
  const numberAt = (key: string) => parseNumericInput(values[key]) ?? -1

  // An unknown frequency leaves no span, so the length check is skipped and only the frequency is
  // reported.
  const span = BACKTEST_SPANS.find(({ frequency }) => frequency === values.frequency)
  if (!span) reject('frequency', '回测频率')
  if (period && period.end < period.start) {
    issues.push(parameterIssue('backtest.period_end', '结束日期不能早于开始日期'))
  } else if (period && span && exceedsYears(period.start, period.end, span.years)) {
    issues.push(parameterIssue('backtest.period_end', span.message))
  }

  const isFuture = market === 'future'
  if (numberAt('init_balance') <= 0) reject('init_balance', '初始资金', '必须大于 0')
  if (numberAt('commission_rate') < 0) reject('commission_rate', isFuture ? '手续费倍率' : '手续费率', '不能小于 0')
  if (numberAt('slippage') < 0) reject('slippage', '滑点', '不能小于 0')

  const isDomesticEquity = market === 'stock' || market === 'etf'
  // A rate that is no integer counts as 0 and so fails the same test as one below 1.
  if ((isDomesticEquity || isFuture) && (integerOrNone(values.margin_rate) ?? 0) < 1) {
    reject('margin_rate', isFuture ? '保证金倍率' : '保证金倍数', '必须为大于等于 1 的整数')
  }
  if (isOverseasMarket(market) && values.margin_rate != null) issues.push(marketMismatch('backtest.margin_rate'))

  if (!isBenchmarkSymbol(market, values.standard_symbol)) {
    // Other markets, futures among them, get no issue for a benchmark that does not match.
    if (isDomesticEquity) reject('standard_symbol', '基准指数')
    else if (isOverseasMarket(market) && hasOwnKey(values, 'standard_symbol')) {
      issues.push(marketMismatch('backtest.standard_symbol'))
    }
  }
  return issues
}
