/*
 * Turns raw bars and trade markers into what the candle chart draws. Bars are first reduced to
 * drawable ones, then each marker is tied to the bar of its market day, and finally the pixel
 * positions of those points become triangles. Markers, points and coordinates are linked by index
 * throughout, so their order must not change between the steps. The key given to each triangle
 * lets a hover handler find the marker again.
 */
import { isFiniteNumber } from '@/renderer/utils/values'
import type { OverlayFigure } from 'klinecharts'
import { isOverseasEdition } from '@/renderer/research/foundation/edition'
import { plural } from '@/renderer/research/foundation/formats'
import type { Translate } from '@/renderer/research/foundation/i18n'
import type { SymbolBar, TradeMarker } from '@/renderer/research/foundation/records/backtest-results'
import { BUY_LABEL, SELL_LABEL } from '../records/labels'
import { marketDayKey } from '../records/market-time'
import { asRecordList } from '../records/readers'
import { joinWithDots } from '../records/text'

/**
 * The overseas edition rises in green and falls in red; otherwise the two are swapped. Marker
 * colors follow along, as buys use `up` and sells `down`.
 */
export const candleColors = () => ({
  ...(isOverseasEdition() ? { up: '#36bf92', down: '#ef6b87' } : { up: '#ef6b87', down: '#36bf92' }),
  neutral: '#8a8a8f',
})

export interface MarkerOverlayData {
  /** One for each point of the overlay. */
  markers: TradeMarker[]
  colors: ReturnType<typeof candleColors>
}

/** Leaves out bars that lack a time or a price, which cannot be drawn. */
export const toChartBars = (bars: unknown): SymbolBar[] =>
  asRecordList(bars).flatMap(({ timestamp, open, high, low, close, volume, turnover }) =>
    isFiniteNumber(timestamp) &&
    isFiniteNumber(open) &&
    isFiniteNumber(high) &&
    isFiniteNumber(low) &&
    isFiniteNumber(close)
      ? [
          {
            timestamp,
            open,
            high,
            low,
            close,
            ...(isFiniteNumber(volume) && { volume }),
            ...(isFiniteNumber(turnover) && { turnover }),
          },
        ]
      : [],
  )

/**
 * A missing count is read as one trade. An offset other than open or close adds no text.
 */
export function tradeMarkerLabel({ side, offset, count = 1 }: TradeMarker, t: Translate): string {
  return joinWithDots([
    t(...(side === 'buy' ? BUY_LABEL : SELL_LABEL)),
    offset === 'open' && t('开仓', '開倉', 'Open'),
    offset === 'close' && t('平仓', '平倉', 'Close'),
    t(`${count} 笔`, `${count} 筆`, `${count} ${plural(count, 'trade')}`),
  ])
}

/** Buys sit at their day's low and sells at its high; a marker without a bar is dropped. */
export function tradeMarkerPoints(bars: SymbolBar[], markers: TradeMarker[], market?: string) {
  // Days are computed in the market's time, so a bar stamped late in the UTC day can belong to the
  // next one. If two bars share a day, the later in the list wins.
  const barsByDay = new Map<unknown, SymbolBar>(bars.map((bar) => [marketDayKey(bar.timestamp, market), bar]))
  return markers.flatMap((marker) => {
    const bar = barsByDay.get(marker.day)
    return bar ? [{ marker, timestamp: bar.timestamp, value: marker.side === 'buy' ? bar.low : bar.high }] : []
  })
}

/**
 * The index keeps keys distinct when a day has several markers of the same side and offset.
 */
export const markerKey = ({ day, side, offset }: TradeMarker, index: number): string =>
  `${day}:${side}:${offset || 'all'}:${index}`

/** Triangles that point at their bar; those of one day and side are stacked outwards. */
export function tradeMarkerFigures(
  coordinates: ({ x: number; y: number } | undefined)[],
  { markers, colors }: MarkerOverlayData,
): OverlayFigure[] {
  // Counts the triangles already placed for each day and side, so buys and sells stack
  // independently.
  const stackHeights = new Map<string, number>()
  return markers.flatMap((marker, index): OverlayFigure[] => {
    const anchor = coordinates[index]
    // A skipped marker does not count towards its stack, so it leaves no gap.
    if (!anchor) return []
    const stack = `${marker.day}:${marker.side}`
    const stacked = stackHeights.get(stack) ?? 0
    stackHeights.set(stack, stacked + 1)
    // Screen y grows downwards: 1 moves a buy below its low, -1 moves a sell above its high.
    const [outwards, color] = marker.side === 'buy' ? [1, colors.up] : [-1, colors.down]
    // For buys anchored at 100, the tips lie at 107, 119 and 131. Each triangle is 8 high, so the
    // first ends at 115 and leaves 4 pixels before the next.
    const apex = { x: anchor.x, y: anchor.y + outwards * (7 + 12 * stacked) }
    const base = [-5, 5].map((shift) => ({ x: apex.x + shift, y: apex.y + outwards * 8 }))
    // The mouse move and leave events are not among the ignored ones, because the marker tooltip
    // depends on them.
    return [
      {
        key: markerKey(marker, index),
        type: 'polygon',
        attrs: { coordinates: [apex, ...base] },
        styles: { style: 'stroke_fill', color, borderColor: color, borderSize: 1 },
        ignoreEvent: [
          'onPressedMoveStart',
          'onPressedMoving',
          'onPressedMoveEnd',
          'onClick',
          'onDoubleClick',
          'onRightClick',
          'onSelected',
          'onDeselected',
        ],
      },
    ]
  })
}
