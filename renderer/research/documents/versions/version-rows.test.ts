/*
 * Checks the order and the text of the sections that a strategy version yields, with each row
 * flattened to label=value.
 */
import { expect, test } from 'vitest'
import { versionSections } from './version-rows'

test('a strategy version ties each row to its field', () => {
  // No named row covers extra.seed, so it must reappear under its full dotted path. Without a
  // standard_symbol there is no benchmark row.
  const backtest = {
    period_start: '2024-01-02',
    period_end: '2024-06-28',
    frequency: '1M',
    init_balance: 500000,
    commission_rate: 1.5,
    slippage: 0.002,
    margin_rate: 3,
    extra: { seed: 7 },
  }
  const sections = versionSections(
    'strategy',
    {
      id: 'v1',
      market: 'future',
      parameters: { backtest, warmup_trading_days: 20 },
      params: { fast: 5 },
      factor_binding: { factor_id: 'f1', factor_version_id: 'fv1' },
      factor_version_snapshot: { version: 2, name: '首版' },
    },
    'zh-CN',
  )
  // The snapshot has no title, so the factor name falls back to the id f1.
  expect(sections.map(({ rows }) => rows.map(({ label, value }) => `${label}=${value}`).join(' '))).toEqual([
    '开始日期=2024-01-02 结束日期=2024-06-28 频率=分钟 初始资金=500000 手续费倍率=1.5 滑点=0.002 保证金倍率=3 倍 backtest.extra.seed=7',
    'fast=5',
    '因子名称=f1 因子版本=V2 · 首版 因子版本 ID=fv1 因子 ID=f1',
  ])
})
