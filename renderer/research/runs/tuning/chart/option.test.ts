/*
 * Checks the chart option through its formatters, without drawing a chart. The curves rise in a
 * straight line, so the value at a position is the position times the slope and each expected
 * figure can be worked out by hand.
 */
import { expect, it } from 'vitest'
import { addDaysToIsoDate } from '@/renderer/research/results/parameters/iso-dates'
import type { CandidateCurve } from '../records/curves'
import { tuningChartOption, withZoomWindow } from './option'

const curve = (index: number, slope: number): CandidateCurve => ({
  id: `c${index}`,
  index,
  label: `#${index + 1}`,
  color: 'hsl(1 60% 58%)',
  baseline: false,
  points: Array.from({ length: 40 }, (_, day) => ({
    date: addDaysToIsoDate('2024-01-01', day)!,
    value: (day + 1) * slope,
  })),
})
/**
 * Deliberately not in index order, so that the tooltip's sorting shows.
 */
const CURVES = [curve(2, 0.01), curve(0, 0.01), curve(1, 0.02)]

it('fits the y axis and the date labels to the zoom window', () => {
  const whole = tuningChartOption(CURVES)
  expect([0, 1, 15, 16, 40].map(whole.xAxis.axisLabel.formatter)).toEqual([
    '起点\n2024/01/01',
    '',
    '',
    '2024/01/16',
    '2024/02/09',
  ])

  const { xAxis, yAxis } = withZoomWindow(whole, CURVES, [25, 75])
  // The window covers positions 10 to 30. The value 9 lies a full position outside, while 9.5 is
  // pulled to the first visible date.
  expect([9, 9.5, 30].map(xAxis.axisLabel.formatter)).toEqual(['', '2024/01/10', '2024/01/30'])
  expect({ min: yAxis.min, max: yAxis.max }).toEqual({ min: expect.closeTo(0.07, 1), max: expect.closeTo(0.63, 1) })
})

it('lists the candidates best first with what differs, and escapes what the service sent', () => {
  const parameters = { c0: 'a=1\nb=2', c1: 'a=1\nb=<img src=x>\nc=3', c2: 'a=1\nb=4' }
  const { formatter } = tuningChartOption(CURVES, undefined, parameters).tooltip
  // 4.8 rounds to position 5, where slope 0.02 gives 10% and the two equal curves follow by index.
  const html = formatter([{ axisValue: 4.8 }])
  expect(html.match(/#\d(?=<)|[\d.]+%(?=<)/g)).toEqual(['#2', '10.00%', '#1', '5.00%', '#3', '5.00%'])
  expect(html).toContain('<small>b=&lt;img src=x&gt; · c=3</small>')
  expect(formatter([{ axisValue: 0 }])).toBe('')

  const many = Array.from({ length: 25 }, (_, index) => curve(index, 0.01))
  expect(tuningChartOption(many).tooltip.formatter([{ axisValue: 1 }])).toContain('另有 15 组')
})
