/**
 * Holds the measurements that scrollbars are drawn and dragged by, and the rules for which
 * elements get them. Extents and scroll positions are read per axis, so the same arithmetic serves
 * both. Positions count from the left or top edge in either text direction: `scrollPosition`
 * converts from the browser's `scrollLeft` and `scrollToPosition` converts back, so code in
 * between needs no case for right-to-left.
 */
export type Axis = 'x' | 'y'

export interface Rect {
  left: number
  top: number
  width: number
  height: number
  right: number
  bottom: number
}

export const SCROLLBAR_FADE_MS = 200
/**
 * Waiting and fading together take 1000 ms.
 */
export const SCROLLBAR_HIDE_MS = 1000 - SCROLLBAR_FADE_MS
/** Free space at each end of a track. */
export const SCROLLBAR_INSET = 8
const SCROLLBAR_MIN_THUMB = 24
/** Where both axes scroll, the tracks leave their corner free. */
const CORNER = 4

/** Layers that hide the bars beneath them. */
export const SCROLLBAR_OVERLAY_SELECTOR =
  '[aria-modal="true"], [role="menu"], [role="listbox"], [role="tooltip"], [data-ui="dialog-backdrop"][data-active="true"]'

export const clampNumber = (value: number, min: number, max: number): number => Math.max(min, Math.min(max, value))

export const makeRect = (left: number, top: number, width: number, height: number): Rect => ({
  left,
  top,
  width,
  height,
  right: left + width,
  bottom: top + height,
})

/** The intersection; empty, never negative, when they do not overlap. */
export function intersectRects(a: Rect, b: Rect): Rect {
  // Boxes that end at 10 and begin at 20 give a left of 20 and a width of max(0, 10 - 20) = 0.
  const left = Math.max(a.left, b.left)
  const top = Math.max(a.top, b.top)
  return makeRect(
    left,
    top,
    Math.max(0, Math.min(a.right, b.right) - left),
    Math.max(0, Math.min(a.bottom, b.bottom) - top),
  )
}

const SCROLLING = ['auto', 'scroll', 'overlay']

export const allowsScrolling = (overflow: string): boolean => SCROLLING.includes(overflow)
export const clipsOverflow = (overflow: string): boolean =>
  allowsScrolling(overflow) || overflow === 'hidden' || overflow === 'clip'

/**
 * `scrollingElement` can be null in quirks mode.
 */
export const documentScroller = (): Element => document.scrollingElement ?? document.documentElement

export const isConversationViewport = (element: Element): boolean =>
  element.matches('.conversation-viewport > .conversation')

export const clientExtent = (element: Element, axis: Axis): number =>
  axis === 'y' ? element.clientHeight : element.clientWidth
const scrollExtent = (element: Element, axis: Axis): number =>
  axis === 'y' ? element.scrollHeight : element.scrollWidth
export const maxScroll = (element: Element, axis: Axis): number =>
  Math.max(0, scrollExtent(element, axis) - clientExtent(element, axis))

export function isScrollableAxis(element: Element, axis: Axis, style: CSSStyleDeclaration): boolean {
  // The browser rounds both extents to whole pixels, so a difference of one may be no real
  // overflow.
  if (maxScroll(element, axis) <= 1) return false
  const overflow = (axis === 'y' ? style.overflowY : style.overflowX) || style.overflow
  // The page scrolls with the default `visible` too, so its scroller passes whatever its overflow
  // is.
  return allowsScrolling(overflow) || element === documentScroller()
}

export function isHiddenForScrollbar(element: Element): boolean {
  if (!element.isConnected || element.closest('[hidden], [inert]')) return true
  // The search starts at the parent, because a closed `details` is itself still visible.
  const closedAround = (inner: Element) => inner.parentElement?.closest('details:not([open])')
  for (let closed = closedAround(element); closed; closed = closedAround(closed)) {
    // The summary of a closed `details` stays visible, so an element inside it is not hidden by
    // this one; the loop goes on to those further out.
    if (!closed.querySelector(':scope > summary')?.contains(element)) return true
  }
  return false
}

/** The element whose scrolling is followed. Selects, inputs and the code editor's frame keep their own bars. */
export function resolveScrollTarget(target: EventTarget | null): Element | null {
  if (target === document || target === window || target === document.documentElement || target === document.body) {
    return documentScroller()
  }
  if (!(target instanceof HTMLElement) || target instanceof HTMLSelectElement || target instanceof HTMLInputElement) {
    return null
  }
  return target.classList.contains('code-editor') && target.querySelector('.cm-scroller') ? null : target
}

const isRightToLeft = (element: Element) => getComputedStyle(element).direction === 'rtl'

/** For an axis that can scroll: the length of the track and of its thumb, and where the thumb starts on the element. */
export function thumbGeometry(element: Element, axis: Axis, rectangle: Rect, bothAxes: boolean) {
  const size = axis === 'y' ? rectangle.height : rectangle.width
  // With both axes, a side of 30 leaves 30 - 16 - 4 = 10; a smaller one ends at 0 instead of going
  // negative.
  const length = Math.max(0, size - 2 * SCROLLBAR_INSET - (bothAxes ? CORNER : 0))
  const share = clientExtent(element, axis) / scrollExtent(element, axis)
  // The track's length wins over the minimum of 24, so in a track of 10 the thumb is 10 long and
  // cannot move.
  const thumb = Math.min(length, Math.max(SCROLLBAR_MIN_THUMB, share * length))
  // Without any scroll range this is 0 / 0, and clamping does not remove the NaN.
  const ratio = scrollPosition(element, axis) / maxScroll(element, axis)
  return { length, thumb, offset: SCROLLBAR_INSET + clampNumber(ratio, 0, 1) * (length - thumb) }
}

/** Measured from the left or top edge, also in right-to-left elements, where scrollLeft is negative. */
export function scrollPosition(element: Element, axis: Axis): number {
  const max = maxScroll(element, axis)
  if (axis === 'y') return clampNumber(element.scrollTop, 0, max)
  // With a range of 1200, a right-to-left `scrollLeft` runs from 0 at the right edge to -1200 at
  // the left, which becomes 1200 to 0.
  return clampNumber(isRightToLeft(element) ? max + element.scrollLeft : element.scrollLeft, 0, max)
}

export function scrollToPosition(element: Element, axis: Axis, position: number): void {
  const max = maxScroll(element, axis)
  const wanted = clampNumber(position, 0, max)
  // The inverse of `scrollPosition`: right-to-left, a wanted 0 in a range of 1200 is written as
  // -1200.
  if (axis === 'y') element.scrollTop = wanted
  else element.scrollLeft = isRightToLeft(element) ? wanted - max : wanted
}
