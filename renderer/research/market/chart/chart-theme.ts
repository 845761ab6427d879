/*
 * Turns the page's theme and the market's colours into styles for the chart library.
 * applyChartTheme reads the theme from the root element and merges three sets in turn: the general
 * palette, the fonts, and last the frame and candle colours, which override part of the first.
 * colorDayChange has to run after it, because each full pass writes the last-price colours again.
 * Nothing is remembered here, so a theme switch simply repeats the pass.
 */
import type { Chart, DeepPartial, Styles } from 'klinecharts'
import { AXIS_COLOR, DOMESTIC_COLORS, INDICATOR_LINE_COLORS, OVERSEAS_COLORS, type MarketColors } from './chart-colors'

const PALETTES = {
  light: {
    line: 'rgba(0,0,0,0.16)',
    text: '#0a0a0a',
    background: '#ffffff',
    grid: 'rgba(0,0,0,0.06)',
    labelBorder: 'rgba(0,0,0,0.12)',
  },
  dark: {
    line: 'rgba(255,255,255,0.14)',
    text: '#e6e6ea',
    background: '#18181b',
    grid: 'rgba(255,255,255,0.06)',
    labelBorder: 'rgba(255,255,255,0.14)',
  },
}

/**
 * Set last, these win over the palette's colours for the grid, the axis lines and ticks, and the
 * separator. The palette's line colour remains in use for the tooltip's border.
 */
const FRAMES = {
  light: { grid: '#0000000f', line: '#00000029', tickText: '#666' },
  dark: { grid: '#ffffff10', line: '#ffffff3d', tickText: '#aaa' },
}

/**
 * A host outside the application's root element follows the theme of the document itself.
 */
export const themeRootOf = (host: HTMLElement): HTMLElement =>
  host.closest('.yune-next-root') ?? document.documentElement

function axisStyles(line: string, text: string) {
  const axis = { axisLine: { color: line }, tickLine: { color: line }, tickText: { color: text } }
  return { xAxis: axis, yAxis: axis }
}

function buildChartStyles(dark: boolean, colors?: MarketColors): DeepPartial<Styles> {
  const { line, text, background, grid, labelBorder } = PALETTES[dark ? 'dark' : 'light']
  // Without colours this is undefined, and the spreads below then add nothing, which leaves the
  // library's own colours in place.
  const change = colors && { upColor: colors.up, downColor: colors.down, noChangeColor: AXIS_COLOR }
  const tooltip = { title: { color: text }, legend: { color: text } }
  const crosshair = {
    line: { color: AXIS_COLOR },
    text: { color: text, backgroundColor: background, borderColor: labelBorder, borderSize: 1 },
  }
  return {
    grid: { show: true, horizontal: { color: grid }, vertical: { color: grid } },
    ...axisStyles(line, AXIS_COLOR),
    separator: { color: line, activeBackgroundColor: line },
    candle: {
      tooltip: { ...tooltip, rect: { color: background, borderColor: line } },
      priceMark: { high: { color: text }, low: { color: text }, last: { ...change } },
    },
    indicator: {
      ...(change && { ohlc: change, bars: [change], circles: [change] }),
      lines: INDICATOR_LINE_COLORS.map((color) => ({ color })),
      tooltip,
    },
    crosshair: { horizontal: crosshair, vertical: crosshair },
  }
}

function fontStyles(family: string): DeepPartial<Styles> {
  const font = { family }
  const tickText = { family, size: 11 }
  return {
    xAxis: { tickText },
    yAxis: { tickText },
    // The last-price mark lies on a light candle colour in both themes.
    candle: {
      tooltip: { legend: font },
      priceMark: {
        high: { textFamily: family },
        low: { textFamily: family },
        last: { text: { family, color: '#101013' } },
      },
    },
    indicator: { tooltip: { title: font, legend: font } },
    crosshair: { horizontal: { text: font }, vertical: { text: font } },
    overlay: { text: font },
  }
}

export function applyChartTheme(chart: Chart, host: HTMLElement, domestic: boolean): void {
  // Any value other than 'dark', a missing one included, counts as light.
  const dark = themeRootOf(host).dataset.theme === 'dark'
  const frame = FRAMES[dark ? 'dark' : 'light']
  const colors = domestic ? DOMESTIC_COLORS : OVERSEAS_COLORS
  // The overseas colours name no borders, so there the body colours stand in.
  const { up, down, upBorder = up, downBorder = down } = colors
  const gridLine = { color: frame.grid, style: domestic ? 'dashed' : 'solid' } as const
  // The library's own legend grey is too faint on the dark theme, so both families get the full palette.
  chart.setStyles(buildChartStyles(dark, colors))
  // Text on a canvas does not inherit the page's font, so the host's computed family is handed
  // over.
  chart.setStyles(fontStyles(getComputedStyle(host).fontFamily))
  chart.setStyles({
    grid: { horizontal: gridLine, vertical: gridLine },
    ...axisStyles(frame.line, frame.tickText),
    separator: { color: frame.line },
    candle: {
      bar: {
        upColor: up,
        downColor: down,
        noChangeColor: '#888',
        upBorderColor: upBorder,
        downBorderColor: downBorder,
        upWickColor: up,
        downWickColor: down,
      },
    },
  })
}

/** Colours the last price by its change since the previous close, not since the start of its minute. */
export function colorDayChange(chart: Chart, domestic: boolean, change: number): void {
  const { up, down } = domestic ? DOMESTIC_COLORS : OVERSEAS_COLORS
  // The sign -1, 0 or 1 becomes the index 0, 1 or 2: a change of -0.5 picks the down colour. NaN
  // would pick none, so the change must be a number.
  const color = [down, AXIS_COLOR, up][Math.sign(change) + 1]
  // All three get the same colour, so it no longer matters which of them the library chooses from
  // the last bar.
  chart.setStyles({ candle: { priceMark: { last: { upColor: color, downColor: color, noChangeColor: color } } } })
}
