/**
 * Live data can put another control under a pointer that is about to press. A control, or the row or card around several,
 * whose press would then do harm carries `data-means`: its record and its action, such as "start 12". It takes no press
 * where another control lay a moment ago, unless the user has chosen what came there, as by opening a tab.
 *
 * A stop, such as "stop 12", always takes a press. "start 12" takes none if "stop 12" was anywhere on the page a moment
 * ago.
 *
 * What comes by itself, such as a question, carries `data-unasked` too. It takes a press only where it has lain for a
 * moment.
 *
 * Only the mark and the place count, so what a control says, and whether it is enabled, may change at any time.
 */
const MARK = '[data-means]'
const UNASKED = '[data-unasked]'
/** What people aim at. */
const CONTROLS = ['button', MARK]
/** What lies over the page and can go by itself, as a dialog does once its command is done. */
const COVERS = ['.dialog-mask', '[data-ui="dialog-backdrop"][data-active="true"]', '.corvane-toast button']

const SETTLE_MS = 400
const LOOK_EVERY_MS = 100
/** A change may go on moving the page for this long. After that, one look in this time is enough. */
const REST_MS = 1000
/** More than the moment needs: a busy page hears late of a press. */
const LOOKS = 10
/** So soon the page follows a press. */
const FOLLOW_MS = 250
/** A turn of the wheel goes on scrolling for this long. */
const WHEEL_MS = 500

interface Place {
  element: Element
  /** Only of a marked one. */
  means: string | undefined
  /** Unless it is out of view. */
  box?: DOMRect
}

interface Look {
  at: number
  controls: Place[]
  covers: Place[]
}

/** Where all controls and covers lay at each of the latest looks. */
let looks: Look[] = []
/** When the user has last pressed anything: a dialog that goes then does not go by itself. */
let actedAt = -Infinity
/** When the user has last chosen what to see. */
let chosenAt = -Infinity
let wheelAt = -Infinity
/** When the page has last changed, or the user has done what may change it. */
let changedAt = 0
const noteChange = () => (changedAt = performance.now())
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

const meansOf = (element: Element) => element.getAttribute('data-means') ?? undefined
const placesOf = (selectors: string[]): Place[] =>
  [...document.querySelectorAll(selectors.join())].map((element) => {
    views?.observe(element)
    return {
      element,
      means: meansOf(element),
      box: outOfView.has(element) ? undefined : element.getBoundingClientRect(),
    }
  })

function look(): void {
  const at = performance.now()
  const latest = looks.at(-1)?.at ?? 0
  const isAtRest = latest > changedAt + REST_MS && at < latest + REST_MS
  if (!views || document.hidden || isAtRest) return
  noteViews(views.takeRecords())
  looks.push({ at, controls: placesOf(CONTROLS), covers: placesOf(COVERS) })
  looks = looks.slice(-LOOKS)
}

const isIn = ({ left, right, top, bottom }: DOMRect, { x, y }: PointerEvent) =>
  x >= left && x < right && y >= top && y < bottom

function holds({ element, box }: Place, at: number, press: PointerEvent): boolean {
  const hasScrolled = scrolled.at >= at && scrolled.area?.deref()?.contains(element)
  const place = hasScrolled ? element.getBoundingClientRect() : box
  return !!place && isIn(place, press)
}

/** A control that is still there lies below what the press has reached, or is cut off there. */
const isReplaced = ({ element, means }: Place, press: PointerEvent) =>
  meansOf(element) !== means || !isIn(element.getBoundingClientRect(), press)

/** A cover that is still there lies below what the press has reached. */
const isGone = ({ element }: Place) => !element.isConnected || !element.matches(COVERS.join())

export const closest = (target: EventTarget | null, selector: string) =>
  target instanceof Element ? target.closest(selector) : null

/** What the pressed control means. */
export function meaningAt(target: EventTarget | null): string | undefined {
  const marked = closest(target, MARK)
  return marked ? meansOf(marked) : undefined
}

export const isStop = (means: string | undefined) => !!means?.startsWith('stop ')

/** From the last look before then on. */
const looksSince = (time: number) =>
  looks.slice(
    Math.max(
      0,
      looks.findLastIndex(({ at }) => at <= time),
    ),
  )

/** Whether a press that begins now is meant for the control under it. */
export function isSettled(press: PointerEvent): boolean {
  const means = meaningAt(press.target)
  if (!views || !means || isStop(means)) return true
  const wasThere = ({ at, controls }: Look) =>
    controls.some((place) => place.means === means && holds(place, at, press))
  const wasCovered = ({ at, covers }: Look) =>
    at >= actedAt + FOLLOW_MS && covers.some((place) => isGone(place) && holds(place, at, press))
  const wasOther = (look: Look) =>
    look.at >= chosenAt + FOLLOW_MS &&
    !wasThere(look) &&
    look.controls.some((place) => holds(place, look.at, press) && isReplaced(place, press))

  const ownStop = means.startsWith('start ') && means.replace('start', 'stop')
  const offeredStop = ({ controls }: Look) => controls.some((place) => place.means === ownStop)

  const before = press.timeStamp - SETTLE_MS
  if (looksSince(before).some((look) => offeredStop(look) || wasCovered(look))) return false
  // From one look later on: what lay there only before that time must not refuse the press.
  if (!closest(press.target, UNASKED)) return !looksSince(before + LOOK_EVERY_MS).some(wasOther)
  return looks.length > 0 && looks[0]!.at <= before && looksSince(before).every(wasThere)
}

/** A press on a button with a mark, in a marked row or in a dialog gives a command: what moves then was not chosen. */
const isChoice = (target: EventTarget | null) =>
  !closest(target, '[aria-modal]') && !(closest(target, 'button') && closest(target, MARK))

/** For a window that opens by itself: what it holds has not been seen yet. */
export function forgetPlaces(): void {
  looks = []
  noteChange()
}

export function watchControls(): void {
  views = new IntersectionObserver(noteViews)
  setInterval(look, LOOK_EVERY_MS)
  new MutationObserver(noteChange).observe(document, {
    subtree: true,
    childList: true,
    attributes: true,
    characterData: true,
  })
  const listen = (type: string, listener: (event: Event) => void) =>
    window.addEventListener(type, listener, { capture: true, passive: true })
  for (const type of ['keydown', 'pointerup', 'wheel', 'scroll', 'resize']) listen(type, noteChange)
  listen('keydown', () => (actedAt = performance.now()))
  listen('pointerup', ({ target }) => {
    actedAt = performance.now()
    if (isChoice(target)) chosenAt = actedAt
  })
  listen('wheel', () => (wheelAt = performance.now()))
  listen('scroll', ({ target }) => {
    const at = performance.now()
    if (at - wheelAt < WHEEL_MS) scrolled = { at, area: new WeakRef(target as Node) }
  })
}
