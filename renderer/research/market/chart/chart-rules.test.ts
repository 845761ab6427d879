/*
 * Pins down the rules behind the chart's derived figures: average prices, volume averages, day
 * labels, baseline shading and legend texts. The tests call the plain functions directly, without
 * a chart, on small hand-made inputs.
 */
import { expect, test } from 'vitest'
import { at, bar } from '../testing/fixtures'
import { toChartBar } from './chart-inputs'
import { candleLegend } from './chart-legend'
import { baselineSegments } from './indicators/baseline'
import { computeAveragePrice, computeCumulativeVwap, computeLotAverages } from './indicators/calculations'
import { labelDays } from './time-axis'

/**
 * Makes one bar per pair, with its index as timestamp and a close of 10.
 */
const traded = (...pairs: [volume: number | null, turnover?: number][]) =>
  pairs.map(([volume, turnover], index) => bar(index, 10, { volume, turnover }))

test('an average price starts with the first trade and ends at the first contradiction', () => {
  // The third bar gives (1000 + 1400) / 200 = 12. The fourth has volume but no turnover, and
  // nothing after it is averaged again.
  expect(computeCumulativeVwap(traded([0, 0], [100, 1000], [100, 1400], [50, 0], [10, 100]))).toEqual([
    {},
    { vwap: 10 },
    { vwap: 12 },
    {},
    {},
  ])
})

test("a future's average price is per unit and needs the multiplier", () => {
  const bars = traded([1, 240], [1])
  // First 240 / 20 = 12. The second turnover is estimated as 1 × 10 × 20 = 200, so the average
  // becomes 440 / 40 = 11.
  expect(computeAveragePrice(bars, { multiplier: 20, estimate: true })).toEqual([{ v: 12 }, { v: 11 }])
  expect(computeAveragePrice(bars, { multiplier: null, estimate: true })).toEqual([{}, {}])
})

test('volume is averaged in lots, with a gap after a missing value', () => {
  // The length 2.7 counts as 2 bars. In lots the first average is (9.5 + 0.5) / 2 = 5, and the
  // null empties both windows that contain it.
  const rows = computeLotAverages(traded([950], [50], [150], [null], [300], [500]), [2.7])
  expect(rows[0].volume).toBe(9.5)
  expect(rows.map(({ ma1 }) => ma1)).toEqual([undefined, 5, 1, undefined, undefined, 4])
})

test('the time axis names each new day', () => {
  const times = ['2024-05-06T11:00', '2024-05-06T14:00', '2024-05-07T11:00', '2024-05-09T11:00']
  const ticks = times.map((time) => ({ coord: 0, value: Date.parse(`${time}+08:00`), text: time.slice(11) }))
  expect(labelDays(ticks, 'Asia/Shanghai').map(({ text }) => text)).toEqual([
    '2024-05-06',
    '14:00',
    '2024-05-07',
    '2024-05-09',
  ])
})

test('the shading changes colour where the price crosses the baseline', () => {
  // y grows downwards, so 60 lies below the baseline. The line reaches 50 after 10 of its 40
  // units, a quarter of the way, hence x = 2.
  expect(
    baselineSegments(
      [
        { x: 0, y: 60 },
        { x: 8, y: 20 },
      ],
      50,
    ),
  ).toMatchObject([
    { to: { x: 2, y: 50 }, side: 'down' },
    { from: { x: 2 }, side: 'up' },
  ])
})

test.each([
  ['stock', ['10.00', '13.00', '9.00', '12.00', '+50.00%', '5', '6000']],
  ['future', ['10.000', '13.000', '9.000', '12.000', '+50.00%', '500', '—']],
  ['hk', ['10.000', '13.000', '9.000', '12.000', '+50.00%', '500', '—']],
] as const)('the legend of a %s bar without a turnover', (market, values) => {
  const current = toChartBar(bar(at('09:31'), 12, { open: 10, high: 13, low: 9, volume: 500 }))
  // The time zone is not a valid name, yet the legend must still show 09:31.
  const inputs = {
    market,
    instrument: { symbol: 'A', timezone: 'Nowhere' },
    period: '1d',
    locale: 'zh-CN',
    domestic: market !== 'hk',
  } as const
  const legend = candleLegend(current, toChartBar(bar(0, 8)), inputs)
  expect(legend.map(({ value }) => (typeof value === 'string' ? value : value.text))).toEqual([
    '2024/5/6 09:31:00',
    ...values,
  ])
})
