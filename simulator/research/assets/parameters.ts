/*
 * Supplies the parameters that a new asset starts with and finds those that no run could compute
 * with. A factor keeps its fields at the top level and a strategy under `backtest`, and both
 * functions follow that split.
 */
import { addDays, dayAt } from '../market/calendar'
import { INSTRUMENTS, isOverseas, type MarketKind } from '../market/instruments'
import type { Value } from '../runs/live-run'
import type { AssetKind } from './asset'

const BENCHMARKS: Partial<Record<MarketKind, string>> = { stock: 'csi300', etf: 'csi300', hk: 'HSI.HK', us: 'SPX' }

/** Three years up to the end of the month before `now`. */
export function defaultParameters(kind: AssetKind, market: MarketKind, now: number): Value {
  const month = dayAt('stock', now).slice(0, 7)
  // In January 2024 the month is "2024-01", which gives 2021-01-01 to 2023-12-31.
  const period = {
    period_start: `${Number(month.slice(0, 4)) - 3}${month.slice(4)}-01`,
    period_end: addDays(`${month}-01`, -1),
  }
  if (kind === 'factor') {
    const universe = {
      stock: { stock_pool: '沪深300' },
      etf: { symbols: INSTRUMENTS.etf.map(({ symbol }) => symbol) },
      future: { market_type: '主力' },
      hk: { stock_pool: 'all' },
      us: { stock_pool: 'all' },
    }[market]
    return { ...period, adjustment_cycle: 5, group_number: 5, factor_direction: 1, ...universe }
  }
  // Spreading false or undefined adds no field, so overseas markets get no `margin_rate` and
  // futures, which have no benchmark, no `standard_symbol`.
  return {
    backtest: {
      ...period,
      frequency: '1d',
      init_balance: market === 'future' ? 5_000_000 : 1_000_000,
      commission_rate: market === 'future' ? 1 : 0.0003,
      slippage: 0.0002,
      ...(!isOverseas(market) && { margin_rate: 1 }),
      ...(BENCHMARKS[market] && { standard_symbol: BENCHMARKS[market] }),
    },
  }
}

/** Only what would make the computation meaningless; the client checks the rest before it starts a run. */
export function parameterDiagnostics(kind: AssetKind, parameters: Value) {
  // A missing `backtest` becomes an empty object, so its fields are reported as invalid instead of
  // throwing.
  const own = (kind === 'factor' ? parameters : (parameters.backtest ?? {})) as Value
  // The pattern fixes the form, and parsing then rejects a month such as 13.
  const isDay = (value: unknown) => /^\d{4}-\d\d-\d\d$/.test(String(value)) && !Number.isNaN(Date.parse(String(value)))
  // Numbers in strings, such as "5", don't count here, unlike in the amount checks below, which
  // convert first.
  const isCount = (value: unknown) => Number.isInteger(value) && Number(value) > 0
  const rules: [field: string, holds: boolean, message: string][] = [
    ['period_start', isDay(own.period_start), '开始日期无效'],
    ['period_end', isDay(own.period_end), '结束日期无效'],
  ]
  if (kind === 'factor') {
    rules.push(['adjustment_cycle', isCount(own.adjustment_cycle), '调仓周期无效'])
    rules.push(['group_number', isCount(own.group_number) && Number(own.group_number) >= 3, '分组数量无效'])
  } else {
    rules.push(['init_balance', Number(own.init_balance) > 0, '初始资金必须大于 0'])
    rules.push(['commission_rate', Number(own.commission_rate) >= 0, '手续费率不能小于 0'])
    rules.push(['slippage', Number(own.slippage) >= 0, '滑点不能小于 0'])
  }
  // The field is given as a path into the parameters, for example `backtest.slippage`.
  return rules
    .filter(([, holds]) => !holds)
    .map(([field, , message]) => ({
      code: 'INVALID_PARAMETERS',
      field: kind === 'factor' ? field : `backtest.${field}`,
      message,
    }))
}
