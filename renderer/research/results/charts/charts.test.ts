/*
 * Checks the chart helpers for results: fitting the value axis to a window, snapping a zoom
 * window, reading and labelling dates, and building options from loosely structured payloads. The
 * last test runs the whole path from a raw payload to the chart option.
 */
import { expect, test } from 'vitest'
import { dateKey, dateLabelFilter, snapZoomToDates } from './date-axis'
import { factorChartsFromOption } from './factor-chart-data'
import { factorChartOption } from './factor-chart-option'
import { visibleYDomains, type DomainSeries } from './visible-domains'

const ramp = [
  { x: 0, y: 0 },
  { x: 10, y: 100 },
]

// The window is passed as [4, 2], so its ends may come in reverse. Between x 2 and 4 the ramp runs
// from 20 to 40, and 5% of that span on each side gives 19 to 41. The smooth line is fitted to all
// of its points, and the bar's range includes zero.
test.each<[string, Partial<DomainSeries>, number[] | undefined]>([
  ['a straight line', { points: ramp }, [19, 41]],
  ['a smooth line', { points: ramp, smooth: true }, [-5, 105]],
  ['a bar', { kind: 'bar', points: [{ x: 3, y: 5 }] }, [-0.25, 5.25]],
  ['a lone value', { points: [{ x: 3, y: 3 }] }, [2.85, 3.15]],
  ['an interrupted line', { points: [ramp[0], { ...ramp[1], breakBefore: true }] }, undefined],
  ['a line with a gap', { points: [ramp[0], { x: 3, y: null }, ramp[1]] }, undefined],
  ['a hidden line', { points: ramp, visible: false }, undefined],
])('fits the axis to %s in the window', (_name, series, domain) => {
  const [fitted] = visibleYDomains([{ axisIndex: 0, kind: 'line', points: [], ...series }], [4, 2], 1)
  expect(fitted?.map((end) => Number(end.toFixed(9)))).toEqual(domain)
})

/**
 * Six categories, three hours on each of two days, so neighbours lie 20% apart.
 */
const twoDays = ['2024-01-01', '2024-01-02'].flatMap((day) => [9, 10, 11].map((hour) => `${day} ${hour}:00`))

// The window 0 to 30 holds only the first two hours of one day, so it moves to 40 to 60, where the
// date changes. A single date cannot be widened to two and yields the full window.
test.each([
  [[0, 30], twoDays, true, [40, 60]],
  [[70, 100], twoDays, true, [40, 60]],
  [[10, 70], twoDays, true, [10, 70]],
  [[0, 50], twoDays.slice(0, 3), true, [0, 100]],
  [[50, 55], [1, 2, 3, 4, 5], false, [50, 75]],
  [[100, 100], [1, 2, 3, 4, 5], false, [75, 100]],
] as const)('widens the window %j to two dates or categories (%#)', (window, categories, dated, snapped) => {
  expect(snapZoomToDates(window, categories, dated)).toEqual(snapped)
})

// 2000 was a leap year and 1900 was not.
test('accepts only real dates, and labels each once', () => {
  expect(['2000-02-29', '20240105', '1900-02-29', '2024-13-01', '2024-1-5'].map(dateKey)).toEqual([
    '2000/02/29',
    '2024/01/05',
    null,
    null,
    null,
  ])
  // The second date first occurs at index 2 of this window, but its label moves to the last
  // position, index 3.
  expect(twoDays.slice(1, 5).map(dateLabelFilter(twoDays, 1, 4))).toEqual(['2024/01/01', '', '', '2024/01/02'])
})

// Numeric text is read as a number and a pair gives its last entry, while blank text and booleans
// become gaps.
test('finds wrapped charts, and draws them although their series are malformed', () => {
  const charts = factorChartsFromOption({
    ic_seq_chart: {
      option: { xAxis: { data: [1, 2] }, series: [{ data: ['0.5', { value: [0, -1] }] }, { data: [' ', true] }] },
    },
    ic_den_chart: { x: [{ data: [3] }], y: [{ data: 7, yAxisIndex: 1 }, null] },
    note: 'none',
  })
  expect(charts.map(({ key, dates }) => [key, dates])).toEqual([
    ['ic_seq_chart', [1, 2]],
    ['ic_den_chart', [3]],
  ])
  const common = { seriesLabel: String, colors: ['#000000'] }
  expect(factorChartOption({ ...common, chart: charts[0], chartType: 'ic-sequence' }).series).toMatchObject([
    { type: 'bar', yAxisIndex: 0, data: [0.5, -1] },
    { type: 'line', yAxisIndex: 1, data: [null, null] },
  ])
  // The single category locks both zooms, and axis 1, which a histogram lacks, falls back to axis
  // 0.
  expect(factorChartOption({ ...common, chart: charts[1], chartType: 'histogram' })).toMatchObject({
    dataZoom: [{ zoomLock: true }, { zoomLock: true }],
    series: [{ yAxisIndex: 0, data: [] }, { data: [] }],
  })
})
