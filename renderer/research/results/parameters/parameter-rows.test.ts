/*
 * Pins down the texts that the parameter rows and summaries show for each market, and the pool
 * rules they rest on. One backtest fixture is placed under `params` or under `parameters.backtest`
 * to show which place is read for which market.
 */
import { expect, test } from 'vitest'
import type { StrategyBacktest } from '@/renderer/research/foundation/records/runs'
import { translatorFor } from '../records/text'
import { isForeignStockPool, stockPoolOptions } from './market-tables'
import {
  backtestParameterEntries,
  backtestParameterRows,
  factorParameterSummary,
  runIdentityRows,
} from './parameter-rows'

const t = translatorFor()
/**
 * The trailing zero in "0.00030" tells the two outputs apart: summaries show 0.0003, the report
 * keeps the stored text. Without a `period_end` the period reads as a start alone.
 */
const backtest = {
  period_start: '2020-01-01',
  frequency: '1M',
  init_balance: '500',
  commission_rate: '0.00030',
  slippage: 2,
  margin_rate: 1.2,
  standard_symbol: 'csi500',
}

// csi500 is dropped for future and hk because it is not in a benchmark list of theirs. The last
// case is empty because an hk run is not read from `params`.
test.each<[StrategyBacktest, string]>([
  [
    { market: 'stock', params: backtest },
    '开始 2020-01-01 · 分钟 · 初始资金 ¥500.00 · 手续费率 0.0003 · 滑点 2 · 基准指数 中证 500',
  ],
  [
    { market: 'future', parameters: { backtest } },
    '开始 2020-01-01 · 分钟 · 初始资金 ¥500.00 · 手续费倍率 0.0003 · 滑点 2 · 保证金倍率 1.2 倍',
  ],
  [
    { market: 'hk', parameters: { backtest } },
    '开始 2020-01-01 · 分钟 · 初始资金 HK$500.00 · 手续费率 0.0003 · 滑点 2',
  ],
  [{ market: 'hk', params: backtest }, ''],
])('summarises the parameters of backtest %#', (run, summary) => {
  expect(backtestParameterEntries(run, t).summary).toBe(summary)
})

// The us case has no pool at all and still reads as the whole market.
test.each([
  ['stock', { stock_pool: '沪深300' }, '股票池 沪深300'],
  ['us', {}, '股票池 全市场'],
  ['etf', { symbols: ['A', 'B'] }, 'ETF 标的池 A, B'],
  ['future', { market_type: '主力' }, '合约类型 主力'],
] as const)('summarises a factor analysis of the %s market', (market, universe, text) => {
  const params = {
    period_start: '2020-01-01',
    period_end: '2023-12-31',
    adjustment_cycle: 3,
    group_number: 5,
    factor_direction: -1,
    ...universe,
  }
  expect(factorParameterSummary({ market, params }, t)).toBe(
    `2020-01-01 至 2023-12-31 · 调仓 3 日 · 分组 5 组 · 反向 · ${text}`,
  )
})

test('the report has the costs as stored, and the bound factor', () => {
  const run: StrategyBacktest = {
    id: 'run',
    market: 'stock',
    parameters: { backtest },
    source_revision: 0,
    config_revision: 2,
    code_sha256: 'own',
    factor_binding: { factor_id: 'f', factor_version_id: 'v' },
    factor_version_snapshot: { title: '动量', version: 3, name: '定稿', code_sha256: 'bound' },
  }
  expect(Object.fromEntries(backtestParameterRows(run, 'zh-CN', t))).toMatchObject({
    手续费率: '0.00030',
    因子绑定: '动量',
    因子版本: 'V3 · 定稿',
  })
  // Drops the labels, so the checks below depend on the order of the rows.
  const identity = (of: StrategyBacktest) => runIdentityRows('strategy', of, 'zh-CN', t).map(([, value]) => value)
  // The filter removes the two unset times. Revision 0 must still appear as r0, since zero is a
  // value and not a blank.
  expect(identity(run).filter(Boolean)).toEqual(['run', '股票', 'r0', 'r2', 'own', 'f', 'v', 'bound'])
  // A null binding ends the list with "未绑定", without the version rows.
  expect(identity({ ...run, factor_binding: null }).at(-1)).toBe('未绑定')
})

test('knows which pools belong to another market and which can be chosen', () => {
  const foreignTo = (market: string) =>
    ['all', 'SPX', 'HSI.HK', '沪深300', 'unknown'].filter((pool) => isForeignStockPool(market, pool))
  // "all" and HSI.HK are hk's own pools, and "unknown" is in no market's list, so none of them is
  // foreign.
  expect(foreignTo('hk')).toEqual(['SPX', '沪深300'])
  expect(foreignTo('stock')).toEqual(['all', 'SPX', 'HSI.HK'])
  expect(stockPoolOptions('us', 'zh-TW').slice(0, 2)).toEqual([
    { value: 'all', label: '全市場' },
    { value: 'SPX', label: '標普 500', disabled: true },
  ])
})
