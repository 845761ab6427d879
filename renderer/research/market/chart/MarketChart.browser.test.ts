/*
 * Drives the market chart in a real browser and reads the results from klinecharts itself: its
 * data, indicators, axes, styles and pixels. The chart is mounted in a box of fixed size, as the
 * pointer positions and pane heights below depend on it. A test then changes the reactive props as
 * the surrounding page would, waits some frames for the chart to follow, and compares.
 */
import { getSupportedOverlays } from 'klinecharts'
import { afterEach, expect, test, vi } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { h, shallowReactive } from 'vue'
import { crosshairOf, initCandleChart } from '@/renderer/research/foundation/charts/candle-chart'
import { renderInResearch } from '@/renderer/research/foundation/kit/testing/helpers'
import { domesticMarketApi } from '../api/market-api'
import type { MarketBar } from '../api/records'
import { DAY, MINUTE } from '../feeds/market-time'
import { at, bar, wavyBars } from '../testing/fixtures'
import { DRAWING_TOOLS } from '../toolbar/drawing-tools'
import type { ChartInputs, MarketChartProps } from './chart-inputs'
import { formatBarTime } from './chart-legend'
import { MAIN_INDICATOR_OPTIONS, SUB_INDICATOR_OPTIONS } from './indicators/indicator-options'
import MarketChart from './MarketChart.vue'
import MarketChartBoundary from './MarketChartBoundary.vue'

// Spies sit on shared objects such as the canvas prototype and would reach into the next test.
afterEach(() => vi.restoreAllMocks())

const days = (count: number) => wavyBars(count, at('00:00'), DAY)

/**
 * A changed prop passes through Vue's update and the chart's own scheduled drawing, so one frame
 * could still show the old state.
 */
async function frames(): Promise<void> {
  for (let frame = 0; frame < 4; frame++) await new Promise(requestAnimationFrame)
}

async function showChart(inputs: Partial<MarketChartProps>) {
  const props = shallowReactive<MarketChartProps>({
    market: 'stock',
    instrument: { symbol: 'A' },
    period: '1d',
    bars: days(160),
    domestic: true,
    ...inputs,
  })
  // The chart only hands over older bars; its parent has to put them in front, and this plays that
  // part.
  const onHistory = (older: MarketBar[]) => (props.bars = [...older, ...props.bars])
  const chart = () => h(MarketChart, { ...props, onHistory })
  await renderInResearch(() => () => h('div', { style: 'width: 800px; height: 600px' }, h(MarketChartBoundary, chart)))
  await frames()
  const host = document.querySelector<HTMLElement>('.market-chart-canvas')
  // Without a canvas element, as when the chart is replaced by a message, chart is null despite
  // its type.
  return { props, chart: (host && initCandleChart(host))! }
}

test('history is paged in and older bars are corrected without moving the view', async () => {
  const all = days(560)
  const klines = vi.spyOn(domesticMarketApi, 'klines')
  // The first answer is empty and repeats the cursor 5, which would lead nowhere, so the chart
  // offers a retry. The second overlaps the loaded bars by ten: 410 + 160 - 10 = 560.
  klines
    .mockResolvedValueOnce({ bars: [], has_more: true, next_before: 5 })
    .mockResolvedValueOnce({ bars: all.slice(0, 410), has_more: false })
  const { chart, props } = await showChart({ bars: all.slice(400), hasMore: true, nextBefore: 5 })
  // The bar is followed by its timestamp because its index grows by 400 when history is put in
  // front.
  const watchedX = () => chart.convertToPixel({ timestamp: all[420].timestamp })

  chart.scrollToDataIndex(40)
  await frames()
  const place = watchedX()
  await page.getByRole('button', { name: '历史分页游标无效 · 重试' }).click()
  await expect.poll(() => chart.getDataList().length).toBe(560)
  expect({ barCount: props.bars.length, watchedX: watchedX() }).toEqual({ barCount: 560, watchedX: place })

  props.bars = props.bars.map((old, index) => (index === 500 ? { ...old, volume: 1 } : old))
  await frames()
  expect({ volume: chart.getDataList()[500].volume, watchedX: watchedX() }).toEqual({ volume: 1, watchedX: place })
  // The second page said there is no more, so neither the scrolled view nor the correction may ask
  // again.
  expect(klines).toHaveBeenCalledTimes(2)
})

test('the reading stays with the bar under a resting pointer when bars are read again, and follows the bars that move', async () => {
  const { chart, props } = await showChart({ period: 'intraday', bars: wavyBars(120, at('09:30'), MINUTE) })
  await userEvent.hover(page.elementLocator(chart.getDom()!), { position: { x: 300, y: 100 } })
  const label = () => document.querySelector('.crosshair-time')?.textContent.trim()
  const pointed = () => crosshairOf(chart).kLineData!.timestamp
  const first = { time: pointed(), label: label() }
  // The pointer must rest on a bar before the last one, or a reading that had jumped to the latest
  // bar would go unnoticed.
  expect(first.time).toBeLessThan(props.bars.at(-1)!.timestamp)

  props.bars = props.bars.map((old, index) => (index === 5 ? { ...old, volume: 1 } : old))
  await frames()
  expect({ time: pointed(), label: label() }).toEqual(first)

  // Later bars move under the resting pointer, and no pointer event tells the chart about it.
  chart.scrollByDistance(-200)
  await frames()
  expect(pointed()).toBeGreaterThan(first.time)
  expect(label()).toBe(formatBarTime(pointed(), props as ChartInputs))
})

test('candles are drawn again once the graphics process has restarted', async () => {
  const { chart } = await showChart({})
  const canvas = chart.getDom()!.querySelector('canvas')!
  const drawn = canvas.toDataURL()
  // A reset empties the canvas as a lost context does; the next check makes sure that something
  // was really wiped.
  canvas.getContext('2d')!.reset()
  expect(canvas.toDataURL()).not.toBe(drawn)
  canvas.dispatchEvent(new Event('contextrestored'))
  await frames()
  // Comparing beforehand keeps two long data URLs out of a failure message.
  expect(canvas.toDataURL() === drawn).toBe(true)
})

test('the wheel scrolls to the indicators that do not fit, and passes a chart that shows everything', async () => {
  const { chart, props } = await showChart({ subIndicators: ['VOL'] })
  const isLeftToPage = (y: number, deltaY: number) => {
    const { left, top } = chart.getDom()!.getBoundingClientRect()
    const [clientX, clientY] = [left + 200, top + y]
    // Only a cancelable event can show that it was taken: dispatchEvent returns false once a
    // listener has prevented the default. True therefore means that the turn is left to the page.
    const turn = new WheelEvent('wheel', { bubbles: true, cancelable: true, deltaY, clientX, clientY })
    return document.elementFromPoint(clientX, clientY)!.dispatchEvent(turn)
  }
  expect(isLeftToPage(500, 100)).toBe(false)
  props.subIndicators = SUB_INDICATOR_OPTIONS
  await frames()
  // With every sub-indicator shown, a turn low on the chart is left alone, while one near the top
  // is still taken by the chart.
  expect(isLeftToPage(500, 100)).toBe(true)
  expect(isLeftToPage(50, 100)).toBe(false)
  // Turns that the chart takes have an end: after enough of them in one direction the next one is
  // passed on.
  for (let turns = 0; turns < 40; turns++) isLeftToPage(50, 100)
  expect(isLeftToPage(50, 100)).toBe(true)
})

test('after ticks every indicator equals its calculation over all bars', async () => {
  const bars = days(1500)
  const { chart, props } = await showChart({
    bars,
    mainIndicators: MAIN_INDICATOR_OPTIONS,
    subIndicators: SUB_INDICATOR_OPTIONS,
    indicatorParams: { MA: [2.5] },
  })
  const list = chart.getDataList()
  // Covers both kinds of tick at once: the last bar gets a new close, and a new day is appended.
  props.bars = [
    ...bars.slice(0, -1),
    { ...bars.at(-1)!, close: 49 },
    bar(at('00:00') + DAY, 51, { volume: 700, turnover: 35_000 }),
  ]
  await frames()
  // The same array shows that the chart was updated in place and not loaded anew.
  expect(chart.getDataList()).toBe(list)
  // Index 1499 is the changed bar and 1500 the appended one.
  const lastRows = () =>
    chart.getIndicators().map(({ name, result }) => ({ name, rows: result.slice(1499) as Record<string, number>[] }))
  const afterTicks = lastRows()
  expect(afterTicks).toHaveLength(27)

  // Loading everything again yields the full calculation that the rows after the ticks are
  // measured against.
  chart.resetData()
  await frames()
  lastRows().forEach(({ name, rows }, position) => {
    // Two empty rows would be equal and prove nothing.
    expect(Object.keys(rows[1]), name).not.toEqual([])
    // Values carried forward from tick to tick may differ from a full calculation by rounding, so
    // a difference below 0.0005 is accepted.
    const close = rows.map((row) =>
      Object.fromEntries(Object.entries(row).map(([key, value]) => [key, expect.closeTo(value, 3)])),
    )
    expect(afterTicks[position].rows, name).toEqual(close)
  })
  expect(getSupportedOverlays()).toEqual(expect.arrayContaining(Object.keys(DRAWING_TOOLS)))
})

test('no price label stands where a tick moves the last-price mark; the axis keeps the scale of its reader', async () => {
  const { chart, props } = await showChart({})
  const [axis] = chart.getYAxes({ paneId: 'candle_pane' })
  const host = page.elementLocator(chart.getDom()!)
  // In a box 800 pixels wide, x = 790 lies on the price axis; dragging there sets its scale by
  // hand.
  const [sourcePosition, targetPosition] = [50, 150].map((y) => ({ x: 790, y }))
  const ownRange = axis.getRange()
  await userEvent.dragAndDrop(host, host, { sourcePosition, targetPosition })
  const range = axis.getRange()
  expect(range).not.toEqual(ownRange)
  // A tick with a blank label gives an empty string and a missing tick undefined, so the two
  // cannot be confused.
  const labelAt = (value: number) => axis.getTicks().find((tick) => Number(tick.value) === value)?.text
  const [low, high] = axis.getTicks().map(({ value }) => Number(value))
  // The last price is put on each of the two ticks in turn, so the label that was blank has to
  // come back.
  for (const [close, free] of [
    [low, high],
    [high, low],
  ]) {
    props.bars = [...props.bars.slice(0, -1), { ...props.bars.at(-1)!, close }]
    await frames()
    expect({ atLastPrice: labelAt(close), elsewhere: labelAt(free) }).toEqual({
      atLastPrice: '',
      elsewhere: free.toFixed(2),
    })
  }
  expect(axis.getRange()).toEqual(range)
})

test('drawings and all else on the chart are written in the font of the page', async () => {
  const fonts = new Set<string>()
  // The replacement still has to draw, and it is a plain function because the canvas context
  // arrives as this.
  const draw = CanvasRenderingContext2D.prototype.fillText
  vi.spyOn(CanvasRenderingContext2D.prototype, 'fillText').mockImplementation(function (
    this: CanvasRenderingContext2D,
    ...text
  ) {
    // Cuts off everything up to the size, so "bold 12px Arial" counts as "Arial".
    fonts.add(this.font.replace(/^.*?px /, ''))
    draw.apply(this, text)
  })
  const bars = days(160)
  const { chart } = await showChart({ bars })
  // Here at is a bar index and hides the fixture of that name.
  const points = [80, 100, 120, 140].map((at) => ({ timestamp: bars[at].timestamp, value: bars[at].close }))
  for (const name of Object.keys(DRAWING_TOOLS)) chart.createOverlay({ name, points, extendData: 'Note' })
  await frames()
  expect([...fonts]).toEqual([getComputedStyle(chart.getDom()!).fontFamily])
})

test('an unknown volume is not shown as zero', async () => {
  const { chart } = await showChart({ market: 'hk', domestic: false, bars: [bar(0, 9, { volume: 70 }), bar(DAY, 9)] })
  // A zero would claim that nothing was traded on the second day.
  expect(chart.getIndicators({ name: 'VOL' })[0].result).toMatchObject([{ volume: 70 }, { volume: undefined }])
})

test('panes follow the order of choosing and share the height; the theme restyles the same chart', async () => {
  const { chart, props } = await showChart({})
  props.subIndicators = ['MACD', 'KDJ', 'VOL']
  // The theme is no prop of the chart; it has to notice the attribute on the root element.
  document.querySelector<HTMLElement>('.yune-next-root')!.dataset.theme = 'light'
  await frames()
  const panes = ['macd_pane', 'kdj_pane', 'volume_pane'].map((id) => chart.getSize(id)!)
  // Each pane is 85 pixels high and followed by a separator of one pixel, so the tops lie 86
  // apart.
  expect(panes.map(({ top, height }) => [top - panes[0].top, height])).toEqual([
    [0, 85],
    [86, 85],
    [172, 85],
  ])
  expect(chart.getStyles().yAxis.tickText.color).toBe('#666')
})

test('a small chart shows its legends only under the pointer', async () => {
  const { chart } = await showChart({})
  const legendRules = () =>
    [chart.getStyles().candle, chart.getStyles().indicator].map(({ tooltip }) => tooltip.showRule)
  expect(legendRules()).toEqual(['always', 'always'])
  document.querySelector<HTMLElement>('.market-chart')!.style.width = '400px'
  // The width changes by style alone, so the chart learns of it some time later and the check is
  // repeated until then.
  await vi.waitFor(() => expect(legendRules()).toEqual(['follow_cross', 'follow_cross']))
})

test('the intraday view fits the day and centres both axes on the previous close, while there is one', async () => {
  const { chart, props } = await showChart({
    period: 'intraday',
    bars: wavyBars(240, at('15:00'), MINUTE),
    previousClose: 47.3,
  })
  const [price, percent] = chart.getYAxes({ paneId: 'candle_pane' })
  expect(chart.getVisibleRange()).toMatchObject({ from: 0, to: 240 })
  expect((price.getRange().from + price.getRange().to) / 2).toBeCloseTo(47.3)
  // The percent axis restates the price axis: with a previous close of 47.3, a top of 48.246 would
  // read 2 %.
  expect(percent.getRange().displayTo).toBeCloseTo((price.getRange().to / 47.3 - 1) * 100)
  expect(price.getTicks().map(({ text }) => text)).toContain('47.30')

  // A minute that rises on a losing day does not make the day's loss look like a gain.
  const lastBar = props.bars.at(-1)!
  // The minute rises from 46.1 to 46.2 but stays below 47.3, so both colours of the mark must be
  // the falling one.
  props.bars = [...props.bars.slice(0, -1), { ...lastBar, open: 46.1, close: 46.2 }]
  await frames()
  expect(chart.getStyles().candle.priceMark.last).toMatchObject({ upColor: '#5BD0A0', downColor: '#5BD0A0' })

  // Without a previous close there is nothing to take percentages from: the second axis goes, and
  // the mark's colours differ again.
  props.previousClose = null
  await frames()
  expect(chart.getYAxes({ paneId: 'candle_pane' })).toHaveLength(1)
  expect(chart.getIndicators().map(({ name }) => name)).toEqual(['YUNE_INTRADAY_VWAP', 'YUNE_VOLUME_HANDS'])
  expect(chart.getStyles().candle.area.lineColor).toBe('#4C9AFF')
  expect(chart.getStyles().candle.priceMark.last).toMatchObject({ upColor: '#E06A82', downColor: '#5BD0A0' })
})

test('a chart that fails to start is replaced by a message', async () => {
  // The failure is intended, and its error output would only clutter the run.
  vi.spyOn(console, 'error').mockImplementation(() => {})
  await showChart({ bars: [null, null] as never })
  await expect.element(page.getByText('图表暂时无法初始化，行情摘要仍可用。')).toBeVisible()
})
