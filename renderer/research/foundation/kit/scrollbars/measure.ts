import {
  clampNumber,
  isConversationViewport,
  isScrollableAxis,
  makeRect,
  maxScroll,
  SCROLLBAR_INSET,
  scrollPosition,
  thumbGeometry,
  type Axis,
  type Rect,
} from './geometry'
import { elementClientRect, type FrameView } from './view'

/** How far a bar may stand outside of its host, where a dialog leaves room at its edge. */
const MOST_ROOM = 8

export interface BarMeasure {
  length: number
  thumb: number
  offset: number
  position: number
  max: number
  isUncovered: boolean
  /** How far the bar stands from the right edge of the box that it is drawn in. */
  fromRight: number
}

export interface HostMeasure {
  /** The box that the bars are drawn in: the host's own, or a little more inside a dialog. */
  layerBox: Rect
  visible: Rect
  radius: string
  size: string
  hitSize: string
  wantsTrack: Record<Axis, boolean>
  /** No entry for an axis that cannot scroll, or of which nothing can be seen. */
  bars: Partial<Record<Axis, BarMeasure>>
}

export const wantsTrack = (host: Element, axis: Axis, style: CSSStyleDeclaration): boolean =>
  axis === 'x' ? isScrollableAxis(host, 'x', style) : isConversationViewport(host)

/** Reads all that a frame needs of a host, and writes nothing. */
export function measureHost(host: HTMLElement, view: FrameView, isThumbShown: boolean): HostMeasure {
  const style = getComputedStyle(host)
  const box = elementClientRect(host)
  const layerBox = widenInDialog(host, box, view)
  const visible = view.visibleClientRect(host, layerBox)
  const scrolls = { x: isScrollableAxis(host, 'x', style), y: isScrollableAxis(host, 'y', style) }
  const wanted = { x: scrolls.x, y: isConversationViewport(host) }
  const bars: HostMeasure['bars'] = {}

  for (const axis of ['x', 'y'] as const) {
    const isEmpty = !box.width || !box.height || !visible.width || !visible.height
    if (!scrolls[axis] || isEmpty || !(wanted[axis] || (axis === 'y' && isThumbShown))) continue
    const geometry = thumbGeometry(host, axis, box, scrolls.x && scrolls.y)
    const bar = wanted[axis]
      ? { from: SCROLLBAR_INSET, length: geometry.length }
      : { from: geometry.offset, length: geometry.thumb }
    const room = layerBox.right - box.right
    const isFreeAt = (fromRight: number) => isUncovered(host, view, axis, box, visible, bar, layerBox.right - fromRight)
    const isFree = isFreeAt(0)
    const isFreeInside = !isFree && axis === 'y' && room > 0 && isFreeAt(room)
    bars[axis] = {
      ...geometry,
      position: scrollPosition(host, axis),
      max: maxScroll(host, axis),
      isUncovered: isFree || isFreeInside,
      fromRight: isFreeInside ? room : 0,
    }
  }

  return {
    layerBox,
    visible,
    radius: style.borderRadius,
    size: style.getPropertyValue('--scrollbar-size'),
    hitSize: style.getPropertyValue('--scrollbar-hit-size'),
    wantsTrack: wanted,
    bars,
  }
}

/** A dialog's body ends before the dialog does: its bar may use the free strip between them. */
function widenInDialog(host: Element, box: Rect, view: FrameView): Rect {
  const popup = host.closest('[data-ui="dialog-popup"]')
  if (!popup || popup === host) return box
  const room = clampNumber(elementClientRect(popup).right - box.right - MOST_ROOM, 0, MOST_ROOM)
  if (!room) return box
  const widened = makeRect(box.left, box.top, box.width + room, box.height)
  const shown = view.visibleClientRect(host, widened)
  return makeRect(box.left, box.top, clampNumber(shown.right - box.left, box.width, widened.width), box.height)
}

/** Looks at three points along the middle of a bar. */
function isUncovered(
  host: Element,
  view: FrameView,
  axis: Axis,
  box: Rect,
  visible: Rect,
  bar: { from: number; length: number },
  right: number,
): boolean {
  const isVertical = axis === 'y'
  const start = isVertical ? Math.max(box.top + bar.from, visible.top) : Math.max(box.left + bar.from, visible.left)
  const end = isVertical
    ? Math.min(box.top + bar.from + bar.length, visible.bottom)
    : Math.min(box.left + bar.from + bar.length, visible.right)
  const line = isVertical ? right - 2 : box.bottom - 4
  const isLineVisible = isVertical
    ? line >= visible.left && line < visible.right
    : line >= visible.top && line < visible.bottom
  if (end <= start || !isLineVisible) return false
  return [start + 0.5, (start + end) / 2, end - 0.5].every((at) =>
    isVertical ? view.isTopmostAt(host, line, at) : view.isTopmostAt(host, at, line),
  )
}
