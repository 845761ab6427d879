/*
 * Checks the chart component and its zoom overlay in a real browser, with real layout, canvas and
 * input. The first three tests mount a whole chart and wait for its state attribute or its canvas
 * to change, since the library loads and draws asynchronously. The last one mounts the overlay
 * alone and holds the range itself, feeding each chosen window back in as the next prop.
 */
import { expect, onTestFinished, test, vi } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { h, reactive, ref } from 'vue'
import { renderInResearch } from '../kit/testing/helpers'
import type { ChartOption } from './chart-style'
import ChartZoomOverlay from './ChartZoomOverlay.vue'
import ResearchChart from './ResearchChart.vue'
import type { ZoomWindow } from './zoom-window'

/**
 * Only one y axis exists, so an index above 0 points the series at a missing axis and makes
 * drawing fail.
 */
const lineOption = (yAxisIndex = 0): ChartOption => ({
  animation: false,
  xAxis: { type: 'value' },
  yAxis: {},
  dataZoom: [{ id: 'bar', type: 'slider', minSpan: 25 }],
  series: [
    {
      type: 'line',
      yAxisIndex,
      data: [
        [0, 1],
        [10, 2],
      ],
    },
  ],
})

const chartState = () => document.querySelector('[data-pdf-chart-state]')?.getAttribute('data-pdf-chart-state')

test('draws once it has a size, obeys the chart’s zoom limit, and recovers from a failure', async () => {
  // Without a width the render stops before it creates a chart, and the state stays at loading
  // until the resize.
  const shown = reactive({ width: '0', option: lineOption() })
  const onZoom = vi.fn()
  renderInResearch(
    () => () => h(ResearchChart, { title: '收益', option: shown.option, style: { width: shown.width }, onZoom }),
  )
  const end = page.getByRole('slider', { name: '收益 可见范围终点' })
  await expect.element(end).toBeDisabled()
  expect(chartState()).toBe('loading')
  shown.width = '400px'
  await expect.poll(chartState, { timeout: 20_000 }).toBe('ready')

  ;(end.element() as HTMLElement).focus()
  // Home asks for an end of 0, but `minSpan` keeps a quarter of the data in view, so the handle
  // settles at 25.
  await userEvent.keyboard('{Home}')
  await expect.element(end).toHaveAttribute('aria-valuenow', '25')
  expect(onZoom).toHaveBeenCalledOnce()

  shown.option = lineOption(3)
  await expect.poll(chartState).toBe('error')
  await expect.element(page.getByRole('alert').getByRole('button', { name: '重试' })).toBeVisible()
  shown.option = lineOption()
  await expect.poll(chartState).toBe('ready')
  await expect.element(page.getByRole('alert')).not.toBeInTheDocument()
})

test('an open chart is drawn anew for a sharper screen', async () => {
  renderInResearch(() => () => h(ResearchChart, { option: lineOption(), style: { width: '400px' } }))
  const widthInPixels = () => document.querySelector('canvas')?.width
  await expect.poll(widthInPixels, { timeout: 20_000 }).toBe(400)
  // The canvas keeps the ratio it was made with, so 800 pixels for 400 CSS pixels prove that a new
  // chart was made.
  vi.stubGlobal('devicePixelRatio', 2)
  onTestFinished(() => void vi.unstubAllGlobals())
  window.dispatchEvent(new Event('resize'))
  await expect.poll(widthInPixels).toBe(800)
})

test('a chart draws itself again once the graphics process has restarted', async () => {
  renderInResearch(() => () => h(ResearchChart, { option: lineOption(), style: { width: '400px' } }))
  await expect.poll(chartState, { timeout: 20_000 }).toBe('ready')
  const canvas = document.querySelector('canvas')!
  const drawn = canvas.toDataURL()
  // Wipes the canvas while the chart still believes it is drawn; the event alone must bring the
  // same pixels back.
  canvas.getContext('2d')!.reset()
  expect(canvas.toDataURL()).not.toBe(drawn)
  canvas.dispatchEvent(new Event('contextrestored'))
  await expect.poll(() => canvas.toDataURL() === drawn).toBe(true)
})

test('the zoom window follows drags, presses on the track and keys', async () => {
  const range = ref<ZoomWindow>([30, 60])
  const onRangeChange = (chosen: ZoomWindow) => (range.value = chosen)
  renderInResearch(
    () => () =>
      h(ChartZoomOverlay, {
        label: '图',
        range: range.value,
        onRangeChange,
        style: 'left: 50px; top: 50px; width: 1000px',
      }),
  )
  const track = page.getByRole('group')
  const rounded = () => range.value.map(Math.round)

  // The start goes to 75% of the track and passes the end at 60, so the two swap roles.
  await userEvent.dragAndDrop(page.getByRole('slider', { name: '图 可见范围起点' }), track, {
    targetPosition: { x: 750, y: 20 },
  })
  expect(rounded()).toEqual([60, 75])
  // A span of 15 can start at 85 at the latest, which stops the window at the right edge.
  await track.click({ position: { x: 990, y: 20 } })
  expect(rounded()).toEqual([85, 100])
  await page.getByRole('slider', { name: '图 可见区间' }).click()
  // Home gives 0 to 15, Shift with the right arrow adds 10, and the left arrow takes 1 off.
  await userEvent.keyboard('{Home}{Shift>}{ArrowRight}{/Shift}{ArrowLeft}')
  expect(rounded()).toEqual([9, 24])
})
