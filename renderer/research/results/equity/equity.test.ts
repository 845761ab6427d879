/*
 * Checks the equity chart's helpers without drawing a chart: tick placement, axis labels and
 * ranges, trade markers, tooltip text and position, and the reading of a zoom. The tests share a
 * small calendar in which index 0 is midnight of 1 January 2024 at UTC+8 and each further index is
 * one DAY_MS later. Expected times can therefore be written as day numbers, and a curve is just a
 * list of equity values.
 */
import { expect, test } from 'vitest'
import { marketDayKey } from '../records/market-time'
import { sampleBacktest } from '../testing/samples'
import { benchmarkSeriesOf, curvePoints, DAY_MS, tradeDayMarkerPoints } from './chart-record'
import { dayTickValues, equityAxisDomains, equityAxisUnit, formatPercentValue, maxTickCount } from './equity-axes'
import { containedTooltipPosition, equityTooltipFormatter, tradeDayTooltipHtml } from './equity-tooltip'
import { rangeFromZoomOption } from './time-window'

/**
 * The offset is part of the string, so the instant does not depend on the time zone of the machine
 * that runs the tests.
 */
const start = Date.parse('2024-01-01T00:00:00+08:00')
const day = (index: number) => start + index * DAY_MS
const iso = (index: number) => new Date(day(index)).toISOString()
const curve = (...values: number[]) => values.map((equity, index) => ({ ts: iso(index), equity }))
/**
 * Splits at the tags and drops the empty pieces, which leaves the visible texts in reading order.
 */
const textsOf = (html: string) => html.split(/<[^>]+>/).filter(Boolean)

test('places as many day ticks as the width allows', () => {
  const ticks = (count: number, days = 30) =>
    dayTickValues([start, day(days)], count, start).map((tick) => marketDayKey(tick).slice(8))
  expect([1000, 400, 200].map((width) => maxTickCount(width, 1))).toEqual([8, 3, 2])
  // The 30 days take 7 ticks in steps of 5 days when 8 are allowed, and 3 ticks in steps of 15
  // days when 3 are allowed. Half a day holds one midnight and so gets one tick.
  expect(ticks(8)).toEqual(['01', '06', '11', '16', '21', '26', '31'])
  expect(ticks(3)).toEqual(['01', '16', '31'])
  expect(ticks(8, 0.5)).toEqual(['01'])
})

test('labels the axes with enough digits', () => {
  // The label counts in units of 10,000, so 1,000,012 is 100.0012. The axis spans only 50, or
  // 0.005 units, so fewer than three decimals would make neighbouring ticks read the same.
  expect(equityAxisUnit('stock', 'zh-CN', [1_000_000, 1_000_050]).label(1_000_012)).toBe('100.001')
  const overseas = equityAxisUnit('hk', 'zh-CN', [100_000, 100_500])
  expect({ title: overseas.title, label: overseas.label(100_240) }).toEqual({ title: '账户净值/K', label: '100.2' })
  expect([-0.00001, 12.3456789, ''].map((value) => formatPercentValue(value))).toEqual(['0.00%', '12.3457%', '—'])
})

test('fits both axes to the shown curves, once the window is loaded', () => {
  // The third point, 9,000,000, lies on day 2 and so outside the window of days 0 to 1. It would
  // stretch the left axis if it were counted.
  const record = {
    points: curve(1_000_000, 1_200_000, 9_000_000),
    benchmark: { standard_symbol: 'csi300', points: curve(800_000, 900_000) },
    range: { from: iso(0), to: iso(2) },
  }
  const domains = (benchmark: boolean, range = record.range) =>
    equityAxisDomains(sampleBacktest(), { ...record, range }, [day(0), day(1)], { strategy: true, benchmark })
  // The strategy spans 1,000,000 to 1,200,000, and 5% of that span is added at each end: 990,000
  // to 1,210,000. The right axis is the same range as a return on 1,000,000, so -1% to 21%.
  expect(domains(false)).toEqual({ left: [990_000, 1_210_000], right: [expect.closeTo(-1), expect.closeTo(21)] })
  // The benchmark lowers the minimum to 800,000, so the span is 400,000 and the margin 20,000.
  expect(domains(true).left).toEqual([780_000, 1_220_000])
  // A record that starts on day 1 does not cover a window from day 0, so no range is fitted yet.
  expect(domains(true, { from: iso(1), to: iso(2) }).left).toBeNull()
  expect(benchmarkSeriesOf({ market: 'future' }, record)).toBeNull()
  expect(benchmarkSeriesOf({ market: 'us' }, { benchmark: { ...record.benchmark, standard_symbol: 'SPX' } })).toBeNull()
})

test('marks the days with trades', () => {
  const trade_days = [
    { day: '2024-01-02', equity: 1, buy_count: 2, sell_count: 1 },
    { ts: iso(2), equity: '2', sell_count: 1 },
    { ts: iso(3), equity: 3 },
    { equity: 4, buy_count: 1 },
  ]
  // A day with both kinds of trade goes into "both" alone. The row without counts and the row
  // without a time give no marker, and an equity sent as text is read as a number.
  expect(tradeDayMarkerPoints({ trade_days })).toEqual({ buys: [], sells: [[day(2), 2]], both: [[day(1), 1]] })
})

test('the tooltip ties each figure to its label', () => {
  const trades = Array.from({ length: 10 }, () => ({ symbol: 'X', side: 'buy', price: 2.5, quantity: 300 }))
  const format = equityTooltipFormatter({
    record: { trade_days: [{ day: '2024-01-02', buy_count: 6, sell_count: 4, trades }] },
    locale: 'zh-CN',
    initial: 1000,
    strategy: curvePoints(curve(1000, 1125)),
    benchmark: { label: '沪深 300', points: curvePoints(curve(1000, 970)) },
  })
  // The hovered value is 0, yet ¥1,125.00 is expected: only the time is taken from the pointer,
  // and the figures come from the curves.
  const texts = textsOf(format([{ value: [day(1), 0] }]))
  expect(texts.slice(0, 13).join('|')).toBe(
    '2024/1/2 00:00:00|账户净值|¥1,125.00|盈亏金额|+¥125.00|策略收益率|+12.50%|当日交易：|买入 6 笔|卖出 4 笔|X|买入|¥2.50 × 300',
  )
  // Eight of the ten trades are listed and the other two are only counted.
  expect(texts.slice(-3)).toEqual(['另有 2 笔', '沪深 300 收益率', '-3.00%'])
})

test('the tooltip escapes whatever the service sent', () => {
  const attack = '<img src=x onerror="go()">'
  const html = tradeDayTooltipHtml(
    { counts: { [attack]: 1 }, trades: [{ symbol: attack, side: attack, price: attack, qty: attack }] },
    'stock',
  )
  expect(html).not.toContain('<img')
  // The text goes in five times, as a count's key and as the trade's symbol, side, price and
  // quantity. Finding it five times shows that it is escaped and not dropped.
  expect(html.match(/&lt;img/g)).toHaveLength(5)
})

test('keeps a contained tooltip inside the chart', () => {
  const element = { offsetWidth: 200, offsetHeight: 100, style: { maxWidth: '', maxHeight: '' } }
  const place = (pointer: number[], width: number) =>
    containedTooltipPosition(pointer, element, { viewSize: [width, 300], contentSize: [0, 0] })
  // The box starts 12 to the right of the pointer and is centred on its height: 150 - 100 / 2 =
  // 100.
  expect(place([100, 150], 600)).toEqual([112, 100])
  // On the right the box would end at 762, beyond 600, so it flips to 550 - 12 - 200 = 338. The
  // top would be -30 and is held at 8.
  expect(place([550, 20], 600)).toEqual([338, 8])
  // Neither side has room here, so the width is limited to 150 and the box is pushed to 200 - 150
  // - 8 = 42.
  expect(place([100, 150], 200)).toEqual([42, 100])
  expect(element.style.maxWidth).toBe('150px')
})

// The cases cover percentages, values that are reversed and beyond the data (day 12 is cut to day
// 10), ends 1 ms short of the full extent, and a zoom that says nothing.
test.each([
  [
    { start: 50, end: 100 },
    { from: iso(5), to: iso(10) },
  ],
  [
    { startValue: day(12), endValue: day(3) },
    { from: iso(3), to: iso(10) },
  ],
  [
    { startValue: day(0) + 1, endValue: day(10) - 1 },
    { from: iso(0), to: iso(10) },
  ],
  [{}, null],
])('reads the range of the zoom %j', (dataZoom, range) => {
  expect(rangeFromZoomOption({ dataZoom }, [day(0), day(10)])).toEqual(range)
})
