/*
 * Builds the focusable strip that scrolls a host along one axis. Pointer, keyboard and wheel input
 * is each turned into a scroll position and goes through one function, which announces the scroll,
 * applies it and notifies the owner. A drag listens on the window until the shared end function is
 * called, which every press replaces with its own cleanup. Nothing here places the thumb; its
 * rectangle is only measured.
 */
import { t } from '../../i18n'
import { announceReaderScroll } from '../../reader-scroll'
import {
  clientExtent,
  isHiddenForScrollbar,
  isScrollableAxis,
  maxScroll,
  scrollPosition,
  scrollToPosition,
  type Axis,
} from './geometry'

/** One arrow key, and one line of a wheel. */
const STEP = 40

const NAMES: Record<Axis, [string, string, string]> = {
  x: ['横向滚动条', '橫向捲軸', 'Horizontal scrollbar'],
  y: ['纵向滚动条', '縱向捲軸', 'Vertical scrollbar'],
}

export interface Track {
  element: HTMLElement
  remove(): void
}

/** One bar is dragged at a time, whatever element it belongs to. */
export interface Dragging {
  /**
   * Does nothing while no drag is running.
   */
  end(): void
}

/** The part of a bar that can be pressed, dragged, wheeled and reached by keyboard. */
export function createTrack(
  host: HTMLElement,
  axis: Axis,
  thumb: HTMLElement,
  dragging: Dragging,
  onScrolled: () => void,
): Track {
  const element = document.createElement('div')
  element.className = `yune-scrollbar-track-${axis}`
  element.tabIndex = 0
  element.role = 'scrollbar'
  element.ariaLabel = t(...NAMES[axis])
  element.ariaOrientation = axis === 'x' ? 'horizontal' : 'vertical'
  element.ariaValueMin = '0'
  element.append(thumb)

  const isUsable = () => element.isConnected && !element.hidden
  const pointerAt = (event: PointerEvent) => (axis === 'y' ? event.clientY : event.clientX)
  const lengthOf = (box: DOMRect) => (axis === 'y' ? box.height : box.width)
  // The distance the thumb can travel, which corresponds to the host's whole scroll range.
  const room = () => lengthOf(element.getBoundingClientRect()) - lengthOf(thumb.getBoundingClientRect())

  // The wheel may pass another scroller and axis than the track's own.
  function scrollTo(position: number, scroller: Element = host, along = axis): void {
    announceReaderScroll(scroller)
    scrollToPosition(scroller, along, position)
    onScrolled()
  }

  function onPress(event: PointerEvent): void {
    if (event.button !== 0) return
    event.preventDefault()
    event.stopPropagation()
    // The previous drag must end before startDrag overwrites its cleanup.
    dragging.end()
    if (!thumb.contains(event.target as Node)) {
      const box = element.getBoundingClientRect()
      // Centres the thumb on the pointer. In a track of 184px with a thumb of 24px, a press at 92
      // gives a start of 80, half of the 160px of room, so the host scrolls to half its maximum.
      const thumbStart =
        pointerAt(event) - (axis === 'y' ? box.top : box.left) - lengthOf(thumb.getBoundingClientRect()) / 2
      scrollTo((thumbStart / Math.max(1, room())) * maxScroll(host, axis))
    }
    // Comes after the jump, so that the drag starts from the new position.
    startDrag(event)
  }

  function startDrag(press: PointerEvent): void {
    const { pointerId } = press
    const start = scrollPosition(host, axis)
    const ended = new AbortController()
    const { signal } = ended

    dragging.end = () => {
      // Reset first, so that a later call finds nothing left to undo.
      dragging.end = () => {}
      ended.abort()
      delete element.dataset.dragging
      if (element.hasPointerCapture(pointerId)) element.releasePointerCapture(pointerId)
    }

    function onMove(event: PointerEvent): void {
      if (event.pointerId !== pointerId) return
      if (!host.isConnected || !isUsable()) return dragging.end()
      event.preventDefault()
      const free = room()
      // Counts from the press and not from the last move, so rounding does not add up. With 160px
      // of room and a maximum of 800, moving 16px scrolls by 80.
      if (free > 0) scrollTo(start + ((pointerAt(event) - pointerAt(press)) / free) * maxScroll(host, axis))
    }
    const onRelease = (event: PointerEvent) => {
      if (event.pointerId === pointerId) dragging.end()
    }

    element.dataset.dragging = 'true'
    try {
      element.setPointerCapture(pointerId)
    } catch {
      // The drag still follows the window's pointer events.
    }
    window.addEventListener('pointermove', onMove, { signal, passive: false })
    window.addEventListener('pointerup', onRelease, { signal })
    window.addEventListener('pointercancel', onRelease, { signal })
    // A window that loses focus may never receive the release.
    window.addEventListener('blur', () => dragging.end(), { signal })
  }

  function onKey(event: KeyboardEvent): void {
    const position = scrollPosition(host, axis)
    const page = clientExtent(host, axis)
    const target = {
      [axis === 'y' ? 'ArrowUp' : 'ArrowLeft']: position - STEP,
      [axis === 'y' ? 'ArrowDown' : 'ArrowRight']: position + STEP,
      PageUp: position - page,
      PageDown: position + page,
      Home: 0,
      End: maxScroll(host, axis),
    }[event.key]
    // Home is 0, so a test for falsiness would drop it. Arrow keys of the other axis are left to
    // the page.
    if (target === undefined) return
    event.preventDefault()
    event.stopPropagation()
    scrollTo(target)
  }

  function onWheel(event: WheelEvent): void {
    // Browsers zoom on a wheel event with Ctrl.
    if (event.ctrlKey || !isUsable() || isHiddenForScrollbar(host)) return
    // A wheel event that is not horizontal scrolling is forwarded to the page under the track.
    const isForPage = axis === 'x' && host.dataset.scrollbarWheelForward !== 'horizontal'
    const along = isForPage ? 'y' : axis
    const scroller = isForPage ? verticalScrollerAt(host) : host
    if (!scroller || !isScrollableAxis(scroller, along, getComputedStyle(scroller))) return
    const delta = wheelDelta(event, along)
    // Without a delta for this axis the event keeps its default action.
    if (!delta) return
    event.preventDefault()
    event.stopPropagation()
    const distance = delta * wheelUnit(event, clientExtent(scroller, along))
    scrollTo(scrollPosition(scroller, along) + distance, scroller, along)
  }

  element.addEventListener('pointerdown', onPress)
  element.addEventListener('keydown', onKey)
  // Only a listener that is not passive can prevent the default scrolling.
  element.addEventListener('wheel', onWheel, { passive: false })

  return {
    element,
    remove() {
      // The end function is shared, and another track's drag must go on.
      if (element.dataset.dragging) dragging.end()
      element.remove()
    },
  }
}

/**
 * Starts with the element itself and climbs; null if nothing scrolls vertically.
 */
function verticalScrollerAt(element: Element | null): Element | null {
  if (!element || isScrollableAxis(element, 'y', getComputedStyle(element))) return element
  return verticalScrollerAt(element.parentElement)
}

/**
 * Pixels per unit of delta: 3 lines make 120px.
 */
function wheelUnit({ deltaMode }: WheelEvent, page: number): number {
  if (deltaMode === WheelEvent.DOM_DELTA_LINE) return STEP
  return deltaMode === WheelEvent.DOM_DELTA_PAGE ? page : 1
}

/** The wheel delta that applies to the axis. */
export function wheelDelta(
  { deltaX, deltaY, shiftKey }: Pick<WheelEvent, 'deltaX' | 'deltaY' | 'shiftKey'>,
  axis: Axis,
): number {
  // The larger delta wins and a tie is vertical: 30 down and 10 across gives 30 here and 0 for the
  // x axis.
  if (axis === 'y') return !shiftKey && Math.abs(deltaY) >= Math.abs(deltaX) ? deltaY : 0
  if (deltaX !== 0) return Math.abs(deltaX) >= Math.abs(deltaY) ? deltaX : 0
  // With Shift, a wheel that only reports vertical movement scrolls sideways.
  return shiftKey ? deltaY : 0
}
