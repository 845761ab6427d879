/*
 * Mounts the equity chart with sample curves and checks when it reports a new range and what it
 * says when it has no curve. The props are a shallowReactive object that is spread on every
 * render, so assigning a field updates the mounted chart.
 */
import { afterEach, expect, test, vi } from 'vitest'
import { page } from 'vitest/browser'
import { h, shallowReactive } from 'vue'
import { renderInResearch } from '@/renderer/research/foundation/kit/testing/helpers'
import { everyFrame } from '@/renderer/utils/testing/timing'
import { sampleBacktest, sampleCurve } from '../testing/samples'
import StrategyEquityChart from './StrategyEquityChart.vue'

afterEach(() => vi.useRealTimers())

test('reports one range per pause, and keeps the window while data arrives', async () => {
  const overview = sampleCurve(101)
  const onRangeChange = vi.fn()
  const props = shallowReactive({ run: sampleBacktest(), overview, data: overview, onRangeChange })
  renderInResearch(() => () => h(StrategyEquityChart, { ...props }))
  const start = page.getByRole('slider', { name: '净值曲线 可见范围起点' })
  await expect.element(start, { timeout: 20_000 }).toBeEnabled()

  // Faked after the chart is ready, and limited to timeouts, so that animation frames keep
  // running.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
  for (let step = 1; step <= 3; step++) {
    start.element().dispatchEvent(new KeyboardEvent('keydown', { key: 'PageUp' }))
    props.data = sampleCurve(101 - step)
    // Each key press comes 170 ms after the last one, too soon for a report; the 10 ms added below
    // make the pause 180 ms.
    await vi.advanceTimersByTimeAsync(170)
  }
  expect(onRangeChange).not.toHaveBeenCalled()
  await vi.advanceTimersByTimeAsync(10)
  vi.useRealTimers()
  await everyFrame(2, () => {})
  // 101 points make steps of 1%, so a start at 30 is point 30 of the overview, although the data
  // has shrunk since.
  expect(onRangeChange.mock.calls).toEqual([[{ from: overview.points?.[30].ts, to: overview.extent?.to }]])
  await expect.element(start).toHaveAttribute('aria-valuenow', '30')
})

test('says why there is no curve', async () => {
  const props = shallowReactive({ run: sampleBacktest(), data: {}, loading: true, error: '' })
  renderInResearch(() => () => h(StrategyEquityChart, { ...props }))
  await expect.element(page.getByRole('status', { name: '策略回测正在生成净值曲线' })).toBeVisible()
  props.run = { ...props.run, status: 'failed' }
  await expect.element(page.getByText('正在加载净值数据…')).toBeVisible()
  props.loading = false
  const nothingToDraw = page.getByText('暂无可绘制的净值数据')
  await expect.element(nothingToDraw).toBeVisible()
  // The error takes the place of the empty message.
  props.error = 'HTTP 500'
  await expect.element(page.getByRole('alert')).toBeVisible()
  await expect.element(nothingToDraw).not.toBeInTheDocument()
})
