import {
  clipsOverflow,
  documentScroller,
  intersectRects,
  makeRect,
  SCROLLBAR_OVERLAY_SELECTOR,
  type Rect,
} from './geometry'

/** The client box in viewport pixels: inside the borders, without own scrollbars, as transforms draw it. */
export function elementClientRect(element: Element): Rect {
  if (element === documentScroller()) {
    const { clientWidth, clientHeight } = document.documentElement
    return makeRect(0, 0, clientWidth || window.innerWidth, clientHeight || window.innerHeight)
  }
  const box = element.getBoundingClientRect()
  const { offsetWidth, offsetHeight } = element as HTMLElement
  const scaleX = offsetWidth ? box.width / offsetWidth : 1
  const scaleY = offsetHeight ? box.height / offsetHeight : 1
  return makeRect(
    box.left + element.clientLeft * scaleX,
    box.top + element.clientTop * scaleY,
    element.clientWidth * scaleX,
    element.clientHeight * scaleY,
  )
}

function viewportRect(): Rect {
  const view = window.visualViewport
  return view
    ? makeRect(view.offsetLeft, view.offsetTop, view.width, view.height)
    : makeRect(0, 0, window.innerWidth, window.innerHeight)
}

/** Layout cache for one frame: each ancestor is measured once, however many scrolling boxes it holds. */
export class FrameView {
  private readonly clips = new Map<Element, Rect>()

  constructor(private readonly layer: Element) {}

  /** The part of the rectangle that is not clipped by the element's ancestors or the viewport. */
  visibleClientRect(element: Element, rectangle: Rect): Rect {
    return intersectRects(rectangle, this.clipOf(element.parentElement))
  }

  /** The area to which the content of an element is clipped. */
  private clipOf(element: Element | null): Rect {
    if (!element || element === document.documentElement) return this.remember(document.documentElement, viewportRect)
    return this.remember(element, () => {
      const outer = this.clipOf(element.parentElement)
      const style = getComputedStyle(element)
      const clipsX = clipsOverflow(style.overflowX)
      const clipsY = clipsOverflow(style.overflowY)
      if (!clipsX && !clipsY) return outer
      const own = elementClientRect(element)
      return intersectRects(
        outer,
        makeRect(
          clipsX ? own.left : outer.left,
          clipsY ? own.top : outer.top,
          clipsX ? own.width : outer.width,
          clipsY ? own.height : outer.height,
        ),
      )
    })
  }

  private remember(element: Element, measure: () => Rect): Rect {
    const known = this.clips.get(element)
    if (known) return known
    const clip = measure()
    this.clips.set(element, clip)
    return clip
  }

  /** Whether the element is what the user sees at a point, the scrollbars themselves aside. */
  isTopmostAt(element: Element, x: number, y: number): boolean {
    if (!document.elementsFromPoint) return true
    const top = this.topElementAt(x, y)
    if (!top) return false
    const cover = top.closest(SCROLLBAR_OVERLAY_SELECTOR)
    if (cover && !cover.contains(element)) return false
    return element.contains(top) || top.contains(element)
  }

  private topElementAt(x: number, y: number): Element | null | undefined {
    const top = document.elementFromPoint(x, y)
    if (!top || !this.layer.contains(top)) return top
    return document.elementsFromPoint(x, y).find((found) => !this.layer.contains(found))
  }

  /** Numbers that change whenever a host has moved, been resized or clipped. */
  placeOf(host: Element): number[] {
    const { x, y, width, height } = host.getBoundingClientRect()
    const clip = this.clipOf(host.parentElement)
    return [x, y, width, height, clip.left, clip.top, clip.right, clip.bottom]
  }
}
