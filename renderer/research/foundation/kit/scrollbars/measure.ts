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

/** How far a bar may extend outside its host when a dialog leaves room at its edge. */
const MOST_ROOM = 8

export interface BarMeasure {
  length: number
  thumb: number
  offset: number
  position: number
  max: number
}

export interface HostMeasure {
  box: Rect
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

/** Where a bar is drawn: outside the host's edge, inside it, or nowhere because it is covered. */
export type BarPlace = 'outer' | 'inner' | 'covered'

export const needsTrack = (host: Element, style: CSSStyleDeclaration): boolean =>
  isScrollableAxis(host, 'x', style) || (isConversationViewport(host) && isScrollableAxis(host, 'y', style))

/** Only reads from the DOM, so that no frame forces a second layout. */
export function measureHost(host: HTMLElement, view: FrameView, isThumbShown: boolean): HostMeasure {
  const style = getComputedStyle(host)
  const box = elementClientRect(host)
  const layerBox = widenInDialog(host, box, view)
  const visible = view.visibleClientRect(host, layerBox)
  const scrolls = { x: isScrollableAxis(host, 'x', style), y: isScrollableAxis(host, 'y', style) }
  const wantsTrack = { x: scrolls.x, y: isConversationViewport(host) }
  const isSeen = box.width > 0 && box.height > 0 && visible.width > 0 && visible.height > 0
  const measureBar = (axis: Axis, isShown: boolean): BarMeasure | undefined =>
    isSeen && isShown && scrolls[axis]
      ? {
          ...thumbGeometry(host, axis, box, scrolls.x && scrolls.y),
          position: scrollPosition(host, axis),
          max: maxScroll(host, axis),
        }
      : undefined
  return {
    box,
    layerBox,
    visible,
    radius: style.borderRadius,
    size: style.getPropertyValue('--scrollbar-size'),
    hitSize: style.getPropertyValue('--scrollbar-hit-size'),
    wantsTrack,
    bars: { x: measureBar('x', true), y: measureBar('y', wantsTrack.y || isThumbShown) },
  }
}

/** A dialog's body ends before the dialog does: its bar may use the free strip between them. */
function widenInDialog(host: Element, box: Rect, view: FrameView): Rect {
  const popup = host.parentElement?.closest('[data-ui="dialog-popup"]')
  if (!popup) return box
  const room = clampNumber(elementClientRect(popup).right - box.right - MOST_ROOM, 0, MOST_ROOM)
  const widened = makeRect(box.left, box.top, box.width + room, box.height)
  const shownWidth = view.visibleClientRect(host, widened).right - box.left
  return makeRect(box.left, box.top, clampNumber(shownWidth, box.width, widened.width), box.height)
}

/** Hit-tests three points along the middle of a bar. */
export function findBarPlace(host: Element, axis: Axis, measure: HostMeasure, view: FrameView): BarPlace {
  const { box, layerBox, visible, wantsTrack } = measure
  const bar = measure.bars[axis]
  if (!bar) return 'covered'
  const isVertical = axis === 'y'
  const from = (isVertical ? box.top : box.left) + (wantsTrack[axis] ? SCROLLBAR_INSET : bar.offset)
  const start = Math.max(from, isVertical ? visible.top : visible.left)
  const end = Math.min(from + (wantsTrack[axis] ? bar.length : bar.thumb), isVertical ? visible.bottom : visible.right)

  const isFreeAlong = (line: number) => {
    const isLineVisible = isVertical
      ? line >= visible.left && line < visible.right
      : line >= visible.top && line < visible.bottom
    return (
      isLineVisible &&
      end > start &&
      [start + 0.5, (start + end) / 2, end - 0.5].every((at) =>
        isVertical ? view.isTopmostAt(host, line, at) : view.isTopmostAt(host, at, line),
      )
    )
  }
  if (isFreeAlong(isVertical ? layerBox.right - 2 : box.bottom - 4)) return 'outer'
  return isVertical && layerBox.right > box.right && isFreeAlong(box.right - 2) ? 'inner' : 'covered'
}
