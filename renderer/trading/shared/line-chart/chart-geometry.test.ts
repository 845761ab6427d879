/*
 * Checks where points lie across a chart, which one the pointer picks, and how values become
 * heights and axis steps.
 */
import { expect, test } from 'vitest'
import { axisSteps, createTimeAxis, heightsOf } from './chart-geometry'

test.each([
  ['by time', ['2026-01-05 09:00:00', '2026-01-05T10:00:00', '2026-01-05 13:00:00'], [0, 0.25, 1]],
  ['with a date alone at local midnight', ['2026-01-05', '2026-01-05 06:00:00', '2026-01-06'], [0, 0.25, 1]],
  ['evenly where one time is missing', ['2026-01-05', '', '2026-01-09'], [0, 0.5, 1]],
  ['evenly when the times do not advance', ['2026-01-05', '2026-01-06', '2026-01-05'], [0, 0.5, 1]],
])('points are placed %s', (_case, times, places) => {
  expect(createTimeAxis(3, times).places).toEqual(places)
})

test('the pointer picks the nearest time, the earlier one on a tie', () => {
  const axis = createTimeAxis(4, ['2026-01-01', '2026-01-02', '2026-01-03', '2026-01-09'])
  // The span is eight days: 1/16 is half a day in, level between the first two points, and 0.6 is
  // 4.8 days in, 2.8 from the third and 3.2 from the last. A place below 0 counts as 0.
  expect([-1, 1 / 16, 0.6, 0.7].map(axis.nearest)).toEqual([0, 0, 2, 3])
  expect({ axisMiddle: axis.middle, createTimeAxisMiddle: createTimeAxis(4).middle }).toEqual({
    axisMiddle: 2,
    createTimeAxisMiddle: 1,
  })
})

test('values span the frame, and equal ones lie flat', () => {
  const frame = { width: 800, height: 180, top: 25, bottom: 160, gridLines: [] }
  // Heights count from the top, so 3 gets 25, 1 gets 160 and 2 lands halfway.
  expect(heightsOf([1, 3, 2], frame)).toEqual([160, 25, 92.5])
  expect(heightsOf([2, 2], frame)).toEqual([160, 160])
  expect(axisSteps([9, 0])).toEqual([9, 6, 3, 0])
  expect(axisSteps([5, 5])).toEqual([5, 5, 5, 5])
})
