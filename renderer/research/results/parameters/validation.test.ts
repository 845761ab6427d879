/*
 * Checks the validators, the merging of issues, and the date, number and draft helpers they work
 * with. Both validators are driven by tables: each case overlays a few changes on a valid set and
 * lists the exact issues expected, in order. The valid sets sit right on the limits, so moving a
 * date by one day is enough to break a rule. A fixed `NOW` keeps the results independent of the
 * day the tests run.
 */
import { describe, expect, it } from 'vitest'
import { addDaysToIsoDate, addYearsToIsoDate, researchDateBounds, todayInShanghai } from './iso-dates'
import { mergeParameterIssues, parameterIssue, type ParameterIssue } from './parameter-issues'
import { mergeParametersDraft, parseNumericInput } from './parameter-values'
import { validateBacktestParameters, validateFactorAnalysisParameters } from './validation'

// Already 1 January 2026 in Shanghai.
const NOW = Date.parse('2025-12-31T16:30:00Z')
const MISMATCH = '分析参数与市场不一致'
const BAD_ETFS = 'symbols 请填写不重复的 ETF 代码，如 510050.SH，最多 500 只'
/**
 * Joins field and message into one string. A null field reads as "null".
 */
const lines = (issues: ParameterIssue[]) => issues.map(({ field, message }) => `${field} ${message}`)

describe('factor analysis parameters', () => {
  // The period is exactly five years and ends on the day before `NOW` in Shanghai, so both limits
  // are met with nothing to spare.
  const valid = {
    period_start: '2020-12-31',
    period_end: '2025-12-31',
    adjustment_cycle: 5,
    group_number: 5,
    factor_direction: -1,
  }

  // An end of 2026-01-01 also exceeds five years, yet only the "before today" issue appears,
  // because the two dates are compared only when each is acceptable alone. A cycle of '5' is
  // invalid since text is not converted here. A null or empty field of another market is
  // tolerated, but a filled one is a mismatch, reported for ETFs under `symbols`.
  it.each([
    ['stock', {}, []],
    ['stock', { period_start: '2023-02-29' }, ['period_start 开始日期无效']],
    ['stock', { period_end: '2026-01-01' }, ['period_end 结束日期必须早于今天']],
    ['stock', { period_start: '2025-12-31' }, ['period_end 结束日期必须晚于开始日期']],
    ['stock', { period_start: '2020-12-30' }, ['period_end 分析区间不能超过五年']],
    [
      'stock',
      { adjustment_cycle: '5', group_number: ' ' },
      ['adjustment_cycle 调仓周期无效', 'group_number 分组数量不能为空'],
    ],
    ['stock', { stock_pool: 'HSI.HK', market_type: null }, [`stock_pool ${MISMATCH}`]],
    ['stock', { stock_pool: '沪深800' }, ['stock_pool 股票池无效']],
    ['stock', { stock_pool: '', symbols: ['510050.SH'] }, [`symbols ${MISMATCH}`]],
    ['etf', { symbols: ['510050.SH', '159915.SZ'] }, []],
    ['etf', { symbols: ['510050.SH', '510050.SH'], stock_pool: 'all' }, [`symbols ${MISMATCH}`, BAD_ETFS]],
    ['etf', { symbols: ['510050.sh'] }, [BAD_ETFS]],
    ['future', { market_type: '次主力' }, ['market_type 合约类型无效']],
    ['hk', { stock_pool: 'all', market_type: null }, [`market_type ${MISMATCH}`]],
  ])('%s %j', (market, changes, expected) => {
    expect(lines(validateFactorAnalysisParameters({ ...valid, ...changes }, market, NOW))).toEqual(expected)
  })

  it('reads anything but a record as empty', () => {
    // One issue for each of the five fields in `valid`; the stock pool may be absent.
    expect(validateFactorAnalysisParameters(null, 'stock', NOW)).toHaveLength(5)
  })
})

describe('backtest parameters', () => {
  // Exactly ten years, the most that daily bars allow. The amounts mix numbers and text, with
  // spaces and an exponent, because backtest costs are accepted in both forms.
  const valid = {
    period_start: '2014-01-01',
    period_end: '2024-01-01',
    frequency: '1d',
    init_balance: ' 1e3 ',
    commission_rate: 0,
    slippage: '0',
    margin_rate: 1,
    standard_symbol: 'csi300',
  }

  // A single-day period passes here, unlike in a factor analysis. With the unknown frequency '1w'
  // no length limit is reported. One year from 2020-02-29 ends on 2021-02-28, so 2021-03-01 is too
  // late for minute bars. The hk market rejects even a margin rate of 1, and accepts null.
  it.each([
    ['stock', {}, []],
    ['stock', { period_start: '2024-01-01' }, []],
    ['stock', { period_start: '2024-01-02' }, ['period_end 结束日期不能早于开始日期']],
    ['stock', { period_end: '2024-01-02' }, ['period_end 日线回测最长为 10 年']],
    ['stock', { period_end: '2024-01-02', frequency: '1w' }, ['frequency 回测频率无效']],
    [
      'etf',
      { period_start: '2020-02-29', period_end: '2021-03-01', frequency: '1M' },
      ['period_end 分钟回测最长为 1 年'],
    ],
    ['stock', { init_balance: 0, slippage: '' }, ['init_balance 初始资金必须大于 0', 'slippage 滑点不能为空']],
    [
      'stock',
      { margin_rate: '2', standard_symbol: 'SPX' },
      ['margin_rate 保证金倍数必须为大于等于 1 的整数', 'standard_symbol 基准指数无效'],
    ],
    [
      'future',
      { commission_rate: -1, margin_rate: null },
      ['commission_rate 手续费倍率不能小于 0', 'margin_rate 保证金倍率不能为空'],
    ],
    ['hk', {}, [`margin_rate ${MISMATCH}`, `standard_symbol ${MISMATCH}`]],
    ['hk', { margin_rate: null, standard_symbol: 'HSI.HK' }, []],
  ])('%s %j', (market, changes, expected) => {
    const issues = validateBacktestParameters({ backtest: { ...valid, ...changes } }, market, NOW)
    // Strategy issues carry the "backtest." prefix, which the table leaves out.
    expect(lines(issues)).toEqual(expected.map((line) => `backtest.${line}`))
  })
})

it("prefers the client's issue for a field and drops repeated diagnostics", () => {
  const general = { message: '参数冲突' }
  // The first entry loses to the client's issue for the same field and the second `general` is a
  // repeat. The last two are dropped because they have no text message.
  const diagnostics = [{ field: 'period_end', message: '太晚' }, general, general, { field: 'a', message: 1 }, null]
  const merged = mergeParameterIssues([parameterIssue('period_end', '结束日期无效')], diagnostics)
  expect(lines(merged)).toEqual(['period_end 结束日期无效', 'null 参数冲突'])
})

it('calculates with calendar dates', () => {
  expect(todayInShanghai(NOW)).toBe('2026-01-01')
  expect(addYearsToIsoDate('2024-02-29', 1)).toBe('2025-02-28')
  expect(addYearsToIsoDate('9999-01-01', 1)).toBeUndefined()
  expect(addDaysToIsoDate('2024-03-01', -1)).toBe('2024-02-29')
  expect(addDaysToIsoDate('0100-01-01', -1)).toBeUndefined()
  // The end is limited by the start plus five years, which comes before yesterday, 2025-12-31.
  // `exclusive` moves `endMin` and `startMax` by one day.
  expect(researchDateBounds('2020-01-10', '2024-02-29', 5, true, NOW)).toEqual({
    startMin: '2019-03-01',
    startMax: '2024-02-28',
    endMin: '2020-01-11',
    endMax: '2025-01-10',
  })
  // A span of 1.5 is not a whole number, so even the valid start sets no bound. `toStrictEqual`
  // also proves that unset bounds are absent keys, not undefined ones.
  expect(researchDateBounds('2020-01-10', '', 1.5, false, NOW)).toStrictEqual({ endMax: '2025-12-31' })
})

it('reads only decimal input as a number', () => {
  expect([' 12.5 ', '+.5', '5.', '1E3'].map(parseNumericInput)).toEqual([12.5, 0.5, 5, 1000])
  // '1e999' has a valid form but overflows to Infinity, and `true` is not converted to 1.
  expect(['', '.', '1e', '0x10', '1,000', '1e999', true].filter((v) => parseNumericInput(v) !== undefined)).toEqual([])
})

it('merges a draft one level deeper under "backtest"', () => {
  const saved = { a: 1, backtest: { x: 1, y: 2 } }
  expect(mergeParametersDraft(saved, { backtest: { y: 3 } })).toEqual({ a: 1, backtest: { x: 1, y: 3 } })
  // Null is not a record, so it replaces the saved settings instead of being merged with them.
  expect(mergeParametersDraft(saved, { backtest: null }).backtest).toBeNull()
  // Even without a draft the nested record is a copy, so assigning to its keys leaves `saved`
  // unchanged.
  expect(mergeParametersDraft(saved, null).backtest).not.toBe(saved.backtest)
})
