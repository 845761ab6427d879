/*
 * Fixes the wording of the billing texts: the charge line, the rows of the list and the figures of
 * the details. Each case lays a few fields over a minimal entry, so the expected text shows what
 * those fields do. The larger fixtures are shared by the list, detail and English tests, so
 * changing one figure affects several expectations.
 */
import { expect, test } from 'vitest'
import type { ResearchLocale } from '@/renderer/research/foundation/i18n'
import type { BillingEntry } from './billing-api'
import { describeCharge } from './describe-charge'
import { entryDetails } from './entry-details'
import { billingEntryTitle, entryUsageLines } from './entry-lines'

type Fields = Partial<BillingEntry>

const GIB = 1024 ** 3
/**
 * These fields make an entry count as billed by the minute, which changes what a state means:
 * "stopped" is then a finished charge, and "active" reads as 计费中 instead of 状态待确认.
 */
const byMinute = { kind: 'sandbox', category: 'sandbox', billing_strategy: 'sandbox_minute_v1' }

// Each case gives the fields, the main text and the status. Leaving out the status means it must
// be undefined. The cases with state "settled" show why null and absent differ: null makes the
// charge unknown, while absent falls back to the amount of 5, except for a sandbox entry.
test.each<[Fields, string, string?]>([
  [{ mode: 'shadow', state: 'settled', settled_amount: '2' }, '试算：5 算力', '未扣费'],
  [{ state: 'released', settled_amount: '2' }, '本次扣费：0 算力', '未扣费'],
  [{ state: 'pending', settled_amount: '0' }, '预计扣费：5 算力', '待结算'],
  [{ state: 'collecting', settled_amount: 'x', amount: null }, '预计扣费：—', '待结算'],
  [{ state: 'settled', settled_amount: null }, '本次扣费：—', '扣费信息未知'],
  [{ state: 'settled' }, '本次扣费：5 算力'],
  [{ state: 'settled', category: 'sandbox' }, '本次扣费：—', '扣费信息未知'],
  [{ state: 'settled', settled_amount: '2' }, '本次扣费：2 算力', '部分扣费，应扣 5 算力'],
  [{ state: 'settled', settled_amount: '5.000' }, '本次扣费：5 算力'],
  [{ state: 'settled', settled_amount: '0' }, '本次扣费：0 算力'],
  [{ ...byMinute, state: 'stopped', settled_amount: '2' }, '本次扣费：2 算力'],
  [{ state: 'pending', settled_amount: '3' }, '已扣：3 算力', '部分扣费，应扣 5 算力'],
  [{ state: 'processing', settled_amount: '6' }, '已扣：6 算力', '待结算'],
  [{ state: 'needs_review', settled_amount: '5' }, '已扣：5 算力', '待复核'],
  [{ state: 'stopped', settled_amount: '5' }, '已扣：5 算力', '状态待确认'],
  [{ state: 'needs_review' }, '预计扣费：5 算力', '待复核'],
  [{ ...byMinute, state: 'active' }, '预计扣费：5 算力', '计费中'],
  [{ ...byMinute, state: 'closing' }, '预计扣费：5 算力', '对账中'],
  [{ state: 'active', amount: undefined }, '扣费信息待确认'],
  [{ state: 'active' }, '预计扣费：5 算力', '状态待确认'],
])('the charge line of %j', (fields, main, status?: string) => {
  // The case's fields come last, so an explicit null or undefined amount replaces the default of
  // 5.
  expect(describeCharge({ id: '1', amount: '5', ...fields }, 'zh-CN')).toMatchObject({ main, status })
})

/**
 * Input with cache is 10,000 + 20,000 + 40,000 = 70,000, shown as 7 万. The token figures all
 * differ, so reading the wrong field changes the text. The negative fetch price stands for an
 * unusable one and must appear as a dash.
 */
const conversation: Fields = {
  model_id: 'm1',
  request_count: 2,
  model_amount: '1.25',
  search_count: 3,
  search_amount: '0.3',
  fetch_count: 4,
  fetch_amount: '0.04',
  usage: { input: 10_000, cacheRead: 20_000, cacheWrite: 40_000, output: 5000 },
  display: { currency: 'CNY', web_search_unit_cny: '0.0100', web_fetch_unit_cny: '-1' },
  request_items: [
    { kind: 'search', quantity: 3, compute: '0', state: 'released', reason: 'search_failed_waived' },
    { kind: 'model', compute: '0.5', usage: { input: 100, cacheRead: 200, cacheWrite: 400, output: 800 } },
  ],
}
/**
 * The runtime is 3,723 seconds, or 1 hour, 2 minutes and 3 seconds. The 63 billed minutes are a
 * field of their own and differ from the 62 full minutes, so the two can't be confused.
 */
const amounts = { amount: '7', settled_amount: '6', refunded_amount: '1', billed_minutes: 63, runtime_ms: 3_723_000 }
const backtest: Fields = {
  ...amounts,
  category: 'strategy_backtest',
  rate_per_minute: '2.5',
  failure_category: 'user',
  peak_rss_bytes: 1.5 * GIB,
  usage_complete: false,
}
const tuning: Fields = {
  ...amounts,
  kind: 'factor_parameter_tuning',
  category: 'factor_backtest',
  completed_child_count: 2,
  child_count: 9,
  children: [
    {
      candidate_index: 3,
      state: 'pending',
      settled_amount: '0.5',
      billed_minutes: 8,
      run_id: 'r1',
      transaction_count: 12,
      transactions_tail: [{ type: 'refund', minute: 5, transaction_id: 'x1' }],
    },
  ],
}
/**
 * Both durations are set so that the tests show which one is used: the active-minute policy picks
 * 61 seconds, and a null policy picks the 9 seconds online.
 */
const sandbox: Fields = {
  ...byMinute,
  minute_billing_policy: 'active_minute_v1',
  active_ms: 61_000,
  online_ms: 9000,
  billed_minutes: 2,
  sandbox_configuration: { cpu_cores: 4, memory_bytes: 8 * GIB },
}

// The title and the usage lines are joined with "|" for comparison. The second case shows that a
// search count of 0 gives no search line, while missing model figures are kept as dashes.
test.each<[Fields, ResearchLocale, string]>([
  [
    conversation,
    'zh-CN',
    '会话运行扣费|模型：m1 · 2 轮|模型消耗：输入 7 万 · 输出 0.5 万 · 1.25 算力|联网搜索：3 次 · 0.3 算力|网页读取：4 次 · 0.04 算力',
  ],
  [{ search_count: 0, search_amount: '0.00' }, 'zh-CN', '会话运行扣费|模型：— · — 轮|模型消耗：输入 — · 输出 — · —'],
  [
    backtest,
    'en',
    'Strategy backtest charge|Runtime: 1 hr 2 min 3 sec · Billed 63 min|Peak memory: 1.5 GiB (incomplete metrics)',
  ],
  [tuning, 'zh-TW', '因子參數調優|候選：2 / 9 組已結算|總執行時間：1 小時 2 分鐘 3 秒 · 計費 63 分鐘'],
  [sandbox, 'zh-CN', '沙箱运行扣费|实际使用时长：1 分钟 1 秒 · 计费 2 分钟'],
  [{ ...sandbox, minute_billing_policy: null }, 'zh-CN', '沙箱运行扣费|在线时长：9 秒 · 计费 2 分钟'],
])('list row %#', (fields, locale, expected) => {
  const entry = { id: '1', ...fields }
  expect([billingEntryTitle(entry, locale), ...entryUsageLines(entry, locale)].join('|')).toBe(expected)
})

/**
 * Flattens figures and records into one object by label. The search record has the same title as
 * the search figure, so it is renamed; otherwise the later entry would overwrite the earlier one.
 */
const details = (fields: Fields, locale: ResearchLocale = 'zh-CN') =>
  Object.fromEntries(
    entryDetails({ id: '1', ...fields }, locale).flatMap(({ figures = [], records = [] }) => [
      ...figures,
      ...records.map(({ title, lines }) => [title === '联网搜索' ? '搜索请求' : title, lines.join('|')]),
    ]),
  )

// Whole objects are compared, so an unexpected extra figure fails as well as a wrong one.
test('each figure of the details comes from its own field', () => {
  expect(details(conversation)).toEqual({
    '输入（含缓存）': '7 万',
    非缓存输入: '1 万',
    缓存读取: '2 万',
    缓存写入: '4 万',
    输出: '0.5 万',
    模型消耗: '1.25 算力',
    联网搜索: '3 次 · 0.3 算力',
    网页读取: '4 次 · 0.04 算力',
    联网搜索单价: '¥0.01 / 次',
    网页读取单价: '— / 次',
    搜索请求: '3 次 · 0 算力 · 搜索失败，本次免收',
    '第 1 轮模型调用': '输入 0.07 万（非缓存 0.01 万 · 缓存读取 0.02 万 · 缓存写入 0.04 万） · 输出 0.08 万 · 0.5 算力',
  })
  expect(details(backtest)).toEqual({
    实际运行时长: '1 小时 2 分钟 3 秒',
    计费分钟: '63',
    内存峰值: '1.5 GiB（观测不完整）',
    结束原因: '策略运行错误',
    应扣算力: '7 算力',
    实际扣费: '6 算力',
    已退算力: '1 算力',
    计费标准: '2.5 算力 / 分钟',
  })
  expect(details(tuning)).toEqual({
    候选子任务: '2 / 9 已结算',
    总运行时长: '1 小时 2 分钟 3 秒',
    计费分钟: '63',
    应扣算力: '7 算力',
    实际净扣费: '6 算力',
    已退算力: '1 算力',
    '候选 4': '待结算 · 0.5 算力 · 8 分钟|子运行: r1|钱包流水: 退款 5 分钟 x1（共 12 笔）',
  })
  expect(details(sandbox)).toEqual({ 沙箱配置: '4 核 · 8 GiB', 实际使用时长: '1 分钟 1 秒', 计费分钟: '2' })
  // With nothing but the kind, the labels remain and the values fall back to their texts for
  // missing data.
  expect(details({ kind: 'sandbox' })).toEqual({ 沙箱配置: '未记录', 在线时长: '—', 计费分钟: '—' })
})

// The ranges cover Chinese characters and also full-width punctuation, so a leftover full-width
// bracket fails too.
test.each([conversation, backtest, tuning, sandbox])('English details %# hold no Chinese characters', (fields) =>
  expect(JSON.stringify(details(fields, 'en'))).not.toMatch(/[\u3000-\u9fff\uff00-\uffef]/),
)

test('prices in yuan are not shown in other languages or beside dollars', () => {
  // The currency is still CNY here, so the language alone hides the price; the next check keeps
  // the language and changes only the currency.
  expect(details(conversation, 'zh-TW')).not.toHaveProperty('联网搜索单价')
  expect(details({ ...conversation, display: { ...conversation.display, currency: 'USD' } })).not.toHaveProperty(
    '联网搜索单价',
  )
})
