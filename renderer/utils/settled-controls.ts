/**
 * Live data can put another control under a pointer that is about to press. A control, or the row or card around several,
 * whose press would then do harm carries `data-means`: its record and its action, such as "start 12". It takes a press
 * only where the same has lain for a moment. A stop carries none, because it never waits.
 *
 * Only the mark and the place count, so what a control says, and whether it is enabled, may change at any time.
 */
const MARK = '[data-means]'
/** What lies over the page and can go by itself, as a dialog does once its command is done. */
const COVERS = ['.dialog-mask', '[data-ui="dialog-backdrop"][data-active="true"]', '.corvane-toast button']

const SETTLE_MS = 400
const LOOK_EVERY_MS = 100
/** More than the moment needs: a busy page hears late of a press. */
const LOOKS = 10
/** A turn of the wheel goes on scrolling for this long. */
const WHEEL_MS = 500

interface Place {
  element: Element
  means: string
  /** Unless it is out of view. */
  box?: DOMRect
}

/** Where all marked controls and covers lay at each of the latest looks. */
let looks: { at: number; marks: Place[]; covers: Place[] }[] = []
/** When the user has last pressed anything: a dialog that was closed so did not go by itself. */
let actedAt = -Infinity
let wheelAt = -Infinity
/** What the user has scrolled last: there the same control may lie elsewhere. */
let scrolled = { at: -Infinity, area: undefined as WeakRef<Node> | undefined }

/** Tells what comes into view or leaves it, from the first look on. */
let views: IntersectionObserver | undefined
/** To measure these, too, would cost more than all else that a long list does. */
const outOfView = new WeakSet<Element>()
function noteViews(changes: IntersectionObserverEntry[]): void {
  for (const { target, isIntersecting } of changes) {
    if (isIntersecting) outOfView.delete(target)
    else outOfView.add(target)
  }
}

const meaningOf = (element: Element) => element.getAttribute('data-means') ?? ''
const placesOf = (selector: string): Place[] =>
  [...document.querySelectorAll(selector)].map((element) => {
    views?.observe(element)
    return {
      element,
      means: meaningOf(element),
      box: outOfView.has(element) ? undefined : element.getBoundingClientRect(),
    }
  })

function look(): void {
  if (!views || document.hidden) return
  noteViews(views.takeRecords())
  looks.push({ at: performance.now(), marks: placesOf(MARK), covers: COVERS.flatMap(placesOf) })
  looks = looks.slice(-LOOKS)
}

function holds({ element, box }: Place, at: number, { x, y }: PointerEvent): boolean {
  const hasScrolled = scrolled.at >= at && scrolled.area?.deref()?.contains(element)
  const place = hasScrolled ? element.getBoundingClientRect() : box
  return !!place && x >= place.left && x < place.right && y >= place.top && y < place.bottom
}

/** A cover that is still there lies below what the press has reached. */
const isGone = ({ element }: Place) => !element.isConnected || !element.matches(COVERS.join())

/** What the pressed control means. */
export function meaningAt(target: EventTarget | null): string | undefined {
  const marked = target instanceof Element ? target.closest(MARK) : null
  return marked ? meaningOf(marked) : undefined
}

/** Whether a press that begins now is meant for the control under it. */
export function isSettled(press: PointerEvent): boolean {
  const means = meaningAt(press.target)
  if (!views || means === undefined) return true
  const since = looks.findLastIndex(({ at }) => at <= press.timeStamp - SETTLE_MS)
  return (
    since >= 0 &&
    looks
      .slice(since)
      .every(
        ({ at, marks, covers }) =>
          marks.some((place) => place.means === means && holds(place, at, press)) &&
          (at < actedAt || !covers.some((place) => isGone(place) && holds(place, at, press))),
      )
  )
}

/** For a window that opens by itself: what it holds has not been seen yet. */
export function forgetPlaces(): void {
  looks = []
}

export function watchControls(): void {
  views = new IntersectionObserver(noteViews)
  setInterval(look, LOOK_EVERY_MS)
  const listen = (type: string, listener: (event: Event) => void) =>
    window.addEventListener(type, listener, { capture: true, passive: true })
  for (const type of ['pointerup', 'keydown']) listen(type, () => (actedAt = performance.now()))
  listen('wheel', () => (wheelAt = performance.now()))
  listen('scroll', ({ target }) => {
    const at = performance.now()
    if (at - wheelAt < WHEEL_MS) scrolled = { at, area: new WeakRef(target as Node) }
  })
}
