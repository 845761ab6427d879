/*
 * Mounts the factor chart in a real browser, moves its zoom with keys and wheel, and checks the
 * slider's ARIA values, the tooltip text and whether wheel events were cancelled. Slider values
 * are percentages of the whole date axis, so the expected numbers follow from the number of dates.
 */
import { expect, test } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { h } from 'vue'
import { renderInResearch } from '@/renderer/research/foundation/kit/testing/helpers'
import FactorChart from './FactorChart.vue'

test('the slider zooms down to two dates, and the tooltip shows a gap as missing', async () => {
  const dates = ['2024-01-01', '2024-01-02', '2024-01-03', '2024-01-04', '2024-01-05']
  const series = [
    { name: 'group_1', data: [1, 2, 3, 0.25, 0.25] },
    { name: 'group_2', data: [5, 6, 7, null, null] },
  ]
  renderInResearch(() => () => h(FactorChart, { title: '收益', chart: { key: 'return_chart', dates, series } }))
  const start = page.getByRole('slider', { name: '收益 可见范围起点' })
  await expect.element(start).toBeEnabled()
  start.element().focus()
  await userEvent.keyboard('{End}')
  // Five dates make four steps of 25%, so a window that still holds two dates starts at 75.
  await expect.element(start).toHaveAttribute('aria-valuenow', '75')

  const plot = page.getByRole('img', { name: '收益' })
  await plot.hover()
  // The pointer may land on either of the last two dates; both hold 0.25 and null, so one pattern
  // fits both.
  await expect.element(plot).toHaveTextContent(/^2024\/01\/0[45]第 1 组0\.2500第 2 组—$/)
})

test('the wheel zooms around the pointer, and scrolls the page at both limits of the zoom', async () => {
  const dates = Array.from({ length: 28 }, (_, day) => `2024-02-${String(day + 1).padStart(2, '0')}`)
  const series = [{ name: 'group_1', data: dates.map((_, day) => day) }]
  renderInResearch(() => () => h(FactorChart, { title: '收益', chart: { key: 'return_chart', dates, series } }))
  const handles = ['起点', '终点'].map((end) => page.getByRole('slider', { name: `收益 可见范围${end}` }))
  await expect.element(handles[0]).toBeEnabled()
  const shown = () => handles.map((handle) => Number(handle.element().ariaValueNow))
  const canvas = document.querySelector('canvas')!
  const { x, y, width, height } = canvas.getBoundingClientRect()
  const pointer = { bubbles: true, cancelable: true, clientX: x + width * 0.75, clientY: y + height / 2 }

  canvas.dispatchEvent(new WheelEvent('wheel', { ...pointer, deltaY: -120 }))
  await expect.poll(() => shown()[1] - shown()[0]).toBeCloseTo(100 / 1.1, 1)
  // The pointer sits at three quarters of the width, so more is cut off on the left than on the
  // right.
  expect(shown()[0]).toBeGreaterThan(100 - shown()[1])
  canvas.dispatchEvent(new WheelEvent('wheel', { ...pointer, deltaY: 480 }))
  await expect.poll(shown).toEqual([0, 100])
  // dispatchEvent returns false once a listener calls preventDefault, so true means the page would
  // scroll.
  const isLeftToPage = (deltaY: number) => canvas.dispatchEvent(new WheelEvent('wheel', { ...pointer, deltaY }))
  expect(isLeftToPage(120)).toBe(true)
  // Every poll zooms in further, until the chart stops taking the wheel.
  await expect.poll(() => isLeftToPage(-480)).toBe(true)
  expect(shown()[1] - shown()[0]).toBeLessThan((2 * 100) / 27)
})
