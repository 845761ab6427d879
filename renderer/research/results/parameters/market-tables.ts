/*
 * Holds the benchmark indexes and stock pools of each market, and answers which values belong to a
 * market, how they are labelled and which can be picked. The overseas pools are built from the
 * benchmark lists, so there an index symbol is also a pool value and takes its label from the same
 * entry. Membership checks accept unknown input and give false for a market without a list.
 */
import type { Translate } from '@/renderer/research/foundation/i18n'
import { ownEntry } from '@/renderer/utils/values'
import { asRecord } from '../records/readers'
import { MISSING, textForLocale, translatorFor, type TextTriple } from '../records/text'

export type BenchmarkMarket = 'stock' | 'etf' | 'hk' | 'us'
export type PoolMarket = 'stock' | 'hk' | 'us'

interface BenchmarkIndex {
  symbol: string
  label: TextTriple
}

/**
 * The order counts: `defaultBenchmark` takes the second entry here, csi300, but the first one of
 * an overseas list.
 */
const DOMESTIC_INDEXES: BenchmarkIndex[] = [
  { symbol: 'sse_composite', label: ['上证综指', '上證綜指', 'SSE Composite'] },
  { symbol: 'csi300', label: ['沪深 300', '滬深 300', 'CSI 300'] },
  { symbol: 'csi500', label: ['中证 500', '中證 500', 'CSI 500'] },
  { symbol: 'csi1000', label: ['中证 1000', '中證 1000', 'CSI 1000'] },
]

/**
 * Stock and ETF share one array, so a change made to it in place shows in both.
 */
export const BENCHMARK_INDEXES: Record<BenchmarkMarket, BenchmarkIndex[]> = {
  stock: DOMESTIC_INDEXES,
  etf: DOMESTIC_INDEXES,
  hk: [
    { symbol: 'HSI.HK', label: ['恒生指数', '恆生指數', 'Hang Seng Index'] },
    { symbol: 'HSCE.HK', label: ['恒生中国企业指数', '恆生中國企業指數', 'Hang Seng China Enterprises Index'] },
    { symbol: 'HSTECH.HK', label: ['恒生科技指数', '恆生科技指數', 'Hang Seng TECH Index'] },
  ],
  us: [
    { symbol: 'SPX', label: ['标普 500', '標普 500', 'S&P 500'] },
    { symbol: 'IXIC', label: ['纳斯达克综合指数', '納斯達克綜合指數', 'Nasdaq Composite'] },
    { symbol: 'NDX', label: ['纳斯达克 100', '納斯達克 100', 'Nasdaq-100'] },
    { symbol: 'DJI', label: ['道琼斯工业平均指数', '道瓊斯工業平均指數', 'Dow Jones Industrial Average'] },
  ],
}

/** The stored values; "all" is the whole market. */
const STOCK_POOLS: Record<PoolMarket, string[]> = {
  stock: ['沪深300', '沪深全A', '中证500', '中证1000'],
  hk: ['all', ...BENCHMARK_INDEXES.hk.map(({ symbol }) => symbol)],
  us: ['all', ...BENCHMARK_INDEXES.us.map(({ symbol }) => symbol)],
}

export const isOverseasMarket = (market: unknown): market is 'hk' | 'us' => market === 'hk' || market === 'us'

export const isBenchmarkSymbol = (market: unknown, symbol: unknown): symbol is string =>
  ownEntry(BENCHMARK_INDEXES, market)?.some((index) => index.symbol === symbol) ?? false

export const defaultBenchmark = (market: BenchmarkMarket): string =>
  BENCHMARK_INDEXES[market][isOverseasMarket(market) ? 0 : 1].symbol

/**
 * Searches the lists of all markets, and returns an unknown symbol as it is. An empty symbol
 * therefore stays empty, which lets `backtestParameterEntries` leave it out of its summary.
 */
export function benchmarkLabel(symbol: string, locale = 'zh-CN'): string {
  const index = Object.values(BENCHMARK_INDEXES)
    .flat()
    .find((index) => index.symbol === symbol)
  return index ? textForLocale(index.label, locale) : symbol
}

/** The run's `parameters.backtest`; empty when it has none. */
export const backtestSettingsOf = (run: unknown) => asRecord(asRecord(asRecord(run).parameters).backtest)

/**
 * Reads `parameters.backtest` only, not `params`, and checks the symbol against the run's own
 * market: SPX on an hk run gives undefined.
 */
export function backtestBenchmarkOf(run: unknown): string | undefined {
  const symbol = backtestSettingsOf(run).standard_symbol
  return isBenchmarkSymbol(asRecord(run).market, symbol) ? symbol : undefined
}

export const isStockPool = (market: unknown, value: unknown): boolean =>
  typeof value === 'string' && (ownEntry(STOCK_POOLS, market)?.includes(value) ?? false)

/** True for a pool carried over from another market; a pool that no market has is not foreign. */
export const isForeignStockPool = (market: string, value: unknown): boolean =>
  market in STOCK_POOLS &&
  !isStockPool(market, value) &&
  Object.keys(STOCK_POOLS).some((other) => isStockPool(other, value))

export function stockPoolLabel(
  value: unknown,
  market: string | undefined,
  locale = 'zh-CN',
  t: Translate = translatorFor(locale),
): string {
  // "all" is translated before the market is looked at. An index symbol gets its name only in its
  // own overseas market: HSI.HK is named for hk but returned as stored for stock.
  if (value === 'all') return t('全市场', '全市場', 'All market')
  if (isOverseasMarket(market) && isBenchmarkSymbol(market, value)) return benchmarkLabel(value, locale)
  return String(value ?? MISSING)
}

/** The overseas markets list their index pools, but only the whole market can be chosen. */
export const stockPoolOptions = (market: string, locale = 'zh-CN', t?: Translate) =>
  (ownEntry(STOCK_POOLS, market) ?? []).map((value) => ({
    value,
    label: stockPoolLabel(value, market, locale, t),
    ...(isOverseasMarket(market) && value !== 'all' && { disabled: true }),
  }))

/**
 * For an overseas market, null or undefined means the whole market. An empty string is kept, and
 * other markets get their value back unchanged, so a missing pool stays missing there.
 */
export const effectiveStockPool = <Value>(market: string | undefined, value: Value): Value | 'all' =>
  isOverseasMarket(market) ? (value ?? 'all') : value

/** Only code factors can be bound to a strategy. */
export function isBindableFactor(factor: unknown, market?: string): boolean {
  // A factor that states no kind counts as code, but a missing `code_type` becomes the text
  // "undefined" and is refused. Without a `market` argument the factor's market is not checked.
  const record = asRecord(factor)
  return (
    String(record.factor_kind ?? record.kind ?? 'code').toLowerCase() === 'code' &&
    ['python', 'formula'].includes(String(record.code_type).toLowerCase()) &&
    (!market || record.market === market)
  )
}
