/*
 * Covers the activity code from the response to the screen: which responses are rejected, what the
 * insight rows and captions say, how the heatmap grades and groups days, and how the loader and
 * the display behave over time. One complete usage response and one complete run response serve as
 * the base, and cases copy them with a small part changed, so a failure points at that part. The
 * service is stubbed, and the composables run inside the scope that the stub returns. In the timed
 * tests the waits are part of the check and cannot be changed freely.
 */
import { expect, test, vi } from 'vitest'
import { shallowRef } from 'vue'
import { later, stubService, wait } from '../testing/stub-service'
import { loadProfileActivity } from './activity-api'
import type { ActivityMetric, RunActivity, UsageActivity } from './activity-records'
import { describeActivityScope, formatTokenAmount, showsNoUsageNote } from './activity-texts'
import { heatmapLevel, heatmapWeeks } from './heatmap/heatmap-grid'
import { useActivityDisplay } from './heatmap/use-activity-display'
import { buildInsights } from './insights'
import { useActivityLoader } from './use-activity-loader'

/**
 * The base becomes the first digit: `spend(1)` gives '13', '12' and '11', `spend(2)` gives '23',
 * '22' and '21'. Six different values reveal a row that reads the wrong field.
 */
const spend = (base: number) => ({
  compute_lifetime: `${base}3`,
  compute_last_365_days: `${base}2`,
  compute_last_7_days: `${base}1`,
})
const span = { start_date: '2024-02-29', end_date: '2025-03-01', timezone: 'Asia/Shanghai' }
/**
 * The days are chosen for the edges of the periods. With the end on 1 March, the 7 days begin on
 * 23 February and the 30 days on 31 January, so the entry of 30 January falls just outside. Three
 * entries lie after the end and must stay out of both sums. '4.0' and '4' are equal peaks in
 * different spelling, and '0.00' must not count as a day with spending.
 */
const usage = {
  ...span,
  missing_usage_runs: 0,
  pending_compute_runs: 2,
  summary_status: 'ready',
  updated_at: null,
  days: [
    { date: '2025-01-30', compute: '4.0', tokens: 90_000 },
    { date: '2025-02-22', compute: '4', tokens: 0 },
    { date: '2025-02-23', compute: '0.1', tokens: 20_000 },
    { date: '2025-03-01', compute: '0.2', tokens: 10_000 },
    { date: '2025-03-02', compute: '1', tokens: 40_000 },
    { date: '2025-03-03', compute: '1', tokens: 0 },
    { date: '2025-03-04', compute: '0.00', tokens: 0 },
  ],
  insights: {
    total_runs: 1,
    active_days: 1,
    longest_streak: 1,
    current_streak: 1,
    web_search_count: 17,
    total_tokens: 200_000,
    peak_daily_tokens: 90_000,
    total_compute: '10.3',
    peak_daily_compute: '4.00',
    most_used_model: { id: 'm', name: 'M1', count: 8, percentage: 100 },
    most_used_thinking: { id: 'medium', count: 5, percentage: 50 },
    research_compute: { factor: spend(1), strategy: spend(2) },
  },
} as unknown as UsageActivity
/**
 * The figures differ from each other so that swapped fields show. The average memory has a
 * fraction, which the rules allow there, and the return is negative.
 */
const runs: RunActivity = {
  ...span,
  days: [{ date: '2025-03-01', runs: 1 }],
  insights: {
    peak_daily_runs: 11,
    peak_daily_runs_date: null,
    runs_today: 1,
    runs_last_7_days: 7,
    runs_last_30_days: 30,
    total_runs: 1365,
    average_runs_on_active_days: 2.346,
    active_days: 60,
    positive_return_runs: 9,
    versions_created: 4,
    max_total_return: -0.05,
    max_peak_rss_bytes: 1.5 * 2 ** 30,
    avg_peak_rss_bytes: 2 ** 29 + 0.3,
  },
}
/**
 * Replaces single insights and keeps the rest; a field set to undefined counts as removed once the
 * response has been through JSON.
 */
const changed = (base: UsageActivity | RunActivity, insights: object) => ({
  ...base,
  insights: { ...base.insights, ...insights },
})
/**
 * Keeps only the first day, with the given fields replaced, so the rest of the response stays
 * valid.
 */
const withDay = (day: object) => ({ ...usage, days: [{ ...usage.days[0], ...day }] })

// Each row breaks one rule. The first two rows after null have a valid shape and fail only because
// the requested metric needs the absent insight.
test.each<[string, ActivityMetric, unknown]>([
  ['null', 'compute', null],
  ['no research_compute', 'compute', changed(usage, { research_compute: undefined })],
  ['no web_search_count', 'token', changed(usage, { web_search_count: undefined })],
  ['a null web_search_count', 'compute', changed(usage, { web_search_count: null })],
  ['a model without a name', 'token', changed(usage, { most_used_model: { id: 'm', count: 1, percentage: 1 } })],
  ['100.5 percent', 'token', changed(usage, { most_used_thinking: { id: 'low', count: 1, percentage: 100.5 } })],
  ['29 February 2023', 'compute', withDay({ date: '2023-02-29' })],
  ['an exponent', 'compute', withDay({ compute: '1e3' })],
  ['a number for Credits', 'compute', withDay({ compute: 1 })],
  ['fractional tokens', 'token', withDay({ tokens: 1.5 })],
  ['another zone', 'factor', { ...runs, timezone: 'UTC' }],
  ['a summary status', 'factor', { ...runs, summary_status: 'ready' }],
  ['a missing return', 'strategy', changed(runs, { max_total_return: undefined })],
])('rejects %s for %s', async (_, metric, body) => {
  // The round trip through JSON drops keys whose value is undefined, so such a field is really
  // absent, as in a response from the network.
  stubService(() => JSON.parse(JSON.stringify(body)))
  await expect(loadProfileActivity(metric)).rejects.toThrow('活动数据格式无效。')
})

// The compute rows can be followed from the fixture: 0.1 + 0.2 gives 0.3 for 7 days, adding the 4
// of 22 February gives 4.3 for 30 days, and 10.3 over 6 days with spending gives 1.7167. Of the
// two equal peaks the later day is named. For tokens, 200,000 over 4 days gives 50,000, shown as 5
// 万.
test.each<[ActivityMetric, string[]]>([
  [
    'compute',
    [
      ...['累计算力消耗（最近一年） 10.3 算力', '单日算力峰值（2025-02-22） 4 算力', '算力消费天数（最近一年） 6 天'],
      ...[
        '日均算力消耗（按消费日） 1.7167 算力',
        '近 7 天算力消耗（含今天） 0.3 算力',
        '近 30 天算力消耗（含今天） 4.3 算力',
      ],
      ...['因子分析累计算力消耗 13 算力', '因子分析近一年算力消耗 12 算力', '因子分析近 7 天算力消耗 11 算力'],
      ...['策略回测累计算力消耗 23 算力', '策略回测近一年算力消耗 22 算力', '策略回测近 7 天算力消耗 21 算力'],
    ],
  ],
  [
    'token',
    [
      ...[
        'Token 总量（最近一年） 20 万 Token',
        '单日 Token 峰值（2025-01-30） 9 万 Token',
        'Token 使用天数（最近一年） 4 天',
      ],
      ...['日均 Token 用量（按使用日） 5 万 Token', '近 7 天 Token 用量（含今天） 3 万 Token'],
      ...['近 30 天 Token 用量（含今天） 3 万 Token', '最常用模型（最近一年） M1 · 8 次'],
      ...['最常用思考等级（最近一年） 中 · 5 次', '已发出联网搜索次数（最近一年） 17 次'],
    ],
  ],
  [
    'strategy',
    [
      ...[
        '策略回测单日运行次数峰值（暂无） 11 次',
        '今天策略回测运行次数 1 次',
        '近 7 天策略回测运行次数（含今天） 7 次',
      ],
      ...[
        '近 30 天策略回测运行次数（含今天） 30 次',
        '最近一年策略回测运行次数 1,365 次',
        '策略回测日均（按运行日） 2.35 次',
      ],
      ...[
        '运行天数（最近一年） 60 天',
        '正收益运行次数（最近一年） 9 次',
        '累计创建命名版本数 4',
        '最高回测收益（最近一年） -5%',
      ],
      ...['最高峰值内存（最近一年） 1.5 GiB', '平均峰值内存（最近一年） 0.5 GiB'],
    ],
  ],
])('each %s insight comes from its own field', (metric, expected) => {
  const rows = buildInsights(metric === 'strategy' ? runs : usage, metric, 'zh-CN')
  // The whole list is compared in order, so a missing, additional or moved row fails as well.
  expect(rows.map(({ label, value }) => `${label} ${value}`)).toEqual(expected)
})

test('English token amounts change unit where they would round up to it', () => {
  // The last two counts lie on either side of the switch from M to B, one token apart.
  const amounts = [999, 1500, 1e9 - 51, 1e9 - 50].map((count) => formatTokenAmount(count, 'en'))
  expect(amounts).toEqual(['999 Tokens', '1.5 K Tokens', '1000 M Tokens', '1 B Tokens'])
})

test('the caption claims no usage only when that is certain', () => {
  const unused = { ...changed(usage, { total_compute: '0.0' }), days: [], pending_compute_runs: 0 } as UsageActivity
  // Each entry spoils one condition of `unused`; the last one keeps the total at '0.0' but brings
  // back days with spending.
  const doubtful = [{ summary_status: 'backfilling' as const }, { pending_compute_runs: 1 }, { days: usage.days }]
  expect(showsNoUsageNote(unused, 'compute')).toBe(true)
  for (const doubt of doubtful) expect(showsNoUsageNote({ ...unused, ...doubt }, 'compute')).toBe(false)
  expect(describeActivityScope('compute', usage)).toContain('；另有 2 个任务待结算，仅计入已成功扣款部分）')
})

test('levels are exact quarters of the peak, and weeks begin on Sunday', () => {
  // With a peak of 3 the limits are 0.75, 1.5 and 2.25, and a value on a limit belongs to the
  // lower level. The third value would equal 0.75 as a floating-point number, so its level 2 shows
  // that the comparison is exact.
  const values = ['0', '0.75', '0.75000000000000000001', '1.5', '1.51', '2.25', '2.26', '3']
  expect(values.map((value) => heatmapLevel(value, '3'))).toEqual([0, 1, 2, 2, 3, 3, 4, 4])
  const [friday, saturday, sunday] = ['2025-02-28', '2025-03-01', '2025-03-02'].map((date, at) => ({
    date,
    value: `0.${at + 1}`,
  }))
  // Friday and Saturday fill the last two places of their week, after five empty ones from Sunday
  // to Thursday. Their sum must be exactly '0.3', where floating point would give
  // 0.30000000000000004.
  expect(heatmapWeeks([friday, saturday, sunday])).toMatchObject([
    { start: friday.date, end: saturday.date, value: '0.3', days: [...Array.from({ length: 5 }), friday, saturday] },
    { start: sunday.date, value: '0.3' },
  ])
})

test('the loader ignores a metric that was left, and reads each one once', async () => {
  // The factor answer is late and invalid: if the loader did not ignore it after the switch back,
  // it would replace the usage with an error.
  const { scope, requests } = stubService((request) => (request.endsWith('factor') ? later(100, null) : usage))
  const loader = scope.run(useActivityLoader)!
  for (const metric of ['compute', 'factor', 'compute'] as const) {
    loader.metric.value = metric
    await wait(10)
  }
  // Long enough for the late factor answer to arrive before the state is read.
  await wait(100)
  expect({ activity: loader.activity.value, loading: loader.loading.value, error: loader.error.value }).toEqual({
    activity: usage,
    loading: false,
    error: '',
  })
  // Compute was selected twice but appears once, so the second visit used the response that was
  // already there.
  expect(requests).toEqual(['GET /profile/activity/compute', 'GET /profile/activity/factor'])
})

test('a response that never ends turns the placeholders into an error', async () => {
  // The promise never settles, so only the time limit of the request can end the loading state.
  const loader = stubService(() => new Promise(() => {})).scope.run(useActivityLoader)!
  await wait(60_000)
  expect({ loading: loader.loading.value, error: loader.error.value }).toEqual({
    loading: false,
    error: '活动数据请求失败，请检查网络后重试。',
  })
})

test('two quick switches play one exit and enter the last metric', async () => {
  const { scope } = stubService(vi.fn())
  const metric = shallowRef<ActivityMetric>('compute')
  const { displayed, phase } = scope.run(() =>
    useActivityDisplay(() => ({ metric: metric.value, view: 'day' }), vi.fn()),
  )!
  const seen: string[] = []
  // The second switch comes 40 ms into the exit. If it started the exit anew, the phase would
  // still be 'exit' 30 ms later; instead 'factor' is entering by then and 'token' was never shown.
  // Setting 'factor' again changes nothing and merely lets the entry finish.
  for (const [next, milliseconds] of [
    ['token', 40],
    ['factor', 30],
    ['factor', 430],
  ] as const) {
    metric.value = next
    await wait(milliseconds)
    seen.push(`${displayed.value.metric} ${phase.value}`)
  }
  expect(seen).toEqual(['compute exit', 'factor enter', 'factor idle'])
})
