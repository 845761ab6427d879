/**
 * Live data can put another control under a pointer that is about to press. A control, or the row or card around several,
 * whose press would then do harm carries `data-means`: its record and its action, such as "12/start". It takes a press
 * only where the same has lain for a moment. A mark that ends in a slash, such as a stop's "12/", also takes it where
 * anything else of its record has lain: a stop never waits in the place of its start.
 *
 * Only the mark and the place count, so what a control says, and whether it is enabled, may change at any time.
 */
const MARK = '[data-means]'
/** What lies over the page and can go by itself, as a dialog does once its command is done. */
const COVER = '.dialog-mask, [data-ui="dialog-backdrop"], .corvane-toast button'

const SETTLE_MS = 400
const LOOK_EVERY_MS = 100
/** A turn of the wheel goes on scrolling for this long. */
const WHEEL_MS = 500

interface Place {
  element: Element
  means: string
  box: DOMRect
}

let isWatching = false
/** Where all marked controls and covers lay: at each look of the last moment, and at the latest one before it. */
let looks: { at: number; marks: Place[]; covers: Place[] }[] = []
let wheelAt = -Infinity
/** What the user has scrolled last: there the same control may lie elsewhere. */
let scrolled = { at: -Infinity, area: undefined as WeakRef<Node> | undefined }

const meaningOf = (element: Element) => element.getAttribute('data-means') ?? ''
const placesOf = (selector: string): Place[] =>
  [...document.querySelectorAll(selector)].map((element) => ({
    element,
    means: meaningOf(element),
    box: element.getBoundingClientRect(),
  }))

function look(): void {
  if (document.hidden) return
  const at = performance.now()
  looks.push({ at, marks: placesOf(MARK), covers: placesOf(COVER) })
  while (looks.length > 1 && looks[1].at <= at - SETTLE_MS) looks.shift()
}

function holds({ element, box }: Place, at: number, { x, y }: PointerEvent): boolean {
  const hasScrolled = scrolled.at >= at && scrolled.area?.deref()?.contains(element)
  const { left, right, top, bottom } = hasScrolled ? element.getBoundingClientRect() : box
  return x >= left && x < right && y >= top && y < bottom
}

/** What the pressed control means. */
export function meaningAt(target: EventTarget | null): string | undefined {
  const marked = target instanceof Element ? target.closest(MARK) : null
  return marked ? meaningOf(marked) : undefined
}

/** Whether a press that begins now is meant for the control under it. */
export function isSettled(press: PointerEvent): boolean {
  const means = meaningAt(press.target)
  if (!isWatching || means === undefined) return true
  const target = press.target as Element
  const isSame = (place: Place) => place.means === means || (means.endsWith('/') && place.means.startsWith(means))
  return (
    looks.length > 0 &&
    looks[0].at <= performance.now() - SETTLE_MS &&
    looks.every(
      ({ at, marks, covers }) =>
        marks.some((place) => isSame(place) && holds(place, at, press)) &&
        !covers.some((place) => !place.element.contains(target) && holds(place, at, press)),
    )
  )
}

/** For a window that opens by itself: what it holds has not been seen yet. */
export function forgetPlaces(): void {
  looks = []
}

export function watchControls(): void {
  isWatching = true
  setInterval(look, LOOK_EVERY_MS)
  window.addEventListener('wheel', () => (wheelAt = performance.now()), { capture: true, passive: true })
  window.addEventListener(
    'scroll',
    ({ target }) => {
      const at = performance.now()
      if (at - wheelAt < WHEEL_MS) scrolled = { at, area: new WeakRef(target as Node) }
    },
    { capture: true, passive: true },
  )
}
