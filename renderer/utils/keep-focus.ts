/**
 * Keeps the keyboard's place on the page. A control that is disabled while its command runs, whose row goes with it or is
 * sorted elsewhere drops the focus to the document, from where Tab starts again at the window's first button.
 */

export const ROW = 'tr, li, article, [data-row], [role="row"], [role="listitem"], [role="option"], [role="treeitem"]'
/** The page, or the panel beside it. */
const PAGE = 'main, main ~ aside'
const DISABLED = ':disabled, [inert], [inert] *'
const HEADING = 'h1, h2, h3, h4, [role="heading"]'
/** A focus that leaves one of these closes it. */
export const LAYER = '[role="dialog"], [role="menu"], [role="listbox"], [popover]'
const CHECK_MS = 100
/** Pages place the focus themselves after some changes, and go first. */
const GRACE_MS = 50
/** Most commands end sooner. Behind a longer one the focus waits beside its control. */
const PATIENCE_MS = 1000

/** Where a control is, or was. Weak references, because most of it may have been removed from the page. */
interface Place {
  control: WeakRef<Element>
  /** Its row, the rows after it, and those before it, nearest first. */
  rows: WeakRef<Element>[]
  /** Where those before it begin. */
  above: number
  /** Up to the popup or dialog that holds the control, if any. */
  ancestors: WeakRef<Element>[]
  /** A popup or dialog, or else the child of the body: the page itself or the loading overlay. */
  layer: WeakRef<Element>
}

/** The last place on the page and in each popup or dialog, newest first: a dialog may close whose opener has gone. */
const MEMORY = 5
let places: Place[] = []
let grace: ReturnType<typeof setTimeout> | undefined
let waiting: ReturnType<typeof setInterval> | undefined
let lostAt = 0
/** Has the focus until the control that was disabled can take it back. */
let standIn: HTMLElement | undefined

const refer = (elements: Element[]) => elements.map((element) => new WeakRef(element))

function placeOf(control: Element): Place {
  const row = control.closest(ROW)
  const siblings = [...(row?.parentElement?.children ?? [])].filter((element) => element.matches(ROW))
  const at = row ? siblings.indexOf(row) : 0
  const ancestors: Element[] = []
  const popup = control.closest(LAYER)
  let element = control === popup ? null : control.parentElement
  for (; element && element !== document.body; element = element.parentElement) {
    ancestors.push(element)
    if (element === popup) break
  }
  return {
    control: new WeakRef(control),
    rows: refer([...siblings.slice(at), ...siblings.slice(0, at).reverse()]),
    above: siblings.length - at,
    ancestors: refer(ancestors),
    layer: new WeakRef(popup ?? ancestors.at(-1) ?? control),
  }
}

const isShown = (element: Element | null | undefined): element is HTMLElement =>
  element instanceof HTMLElement && element.isConnected && element.checkVisibility()
const isWithinReach = (element: Element | null | undefined): element is HTMLElement =>
  isShown(element) && !element.matches(DISABLED)
const withinReach = (references: WeakRef<Element>[]) =>
  references.map((reference) => reference.deref()).filter(isWithinReach)

/**
 * Never another control: whoever presses Enter once more must not start what has just been stopped. And never out of the
 * page: the window's menus lie beside it.
 */
function nearestTo({ rows, ancestors }: Place): HTMLElement | undefined {
  for (const reference of rows) {
    const row = reference.deref()
    if (isWithinReach(row)) return row
  }
  const all = withinReach(ancestors)
  const page = all.findIndex((ancestor) => ancestor.matches(PAGE))
  // From outside the page the focus goes to it.
  const around = page < 0 ? all.map((each) => each.querySelector<HTMLElement>(PAGE) ?? each) : all.slice(0, page + 1)
  // This runs again and again, so it ends at the nearest heading instead of going through the whole page.
  for (const ancestor of around) {
    // A page that has been left may still be there, hidden.
    const heading = [...ancestor.querySelectorAll(HEADING)].find(isWithinReach)
    if (heading) return heading
  }
  return around.find((ancestor) => ancestor.matches(`${PAGE}, ${LAYER}`))
}

/** The row that has the focus of one that has gone, and the key that led to it from there. */
let successor: { row: HTMLElement; key: 'ArrowDown' | 'ArrowUp' } | undefined

/** Whether the key was meant for that row: whoever pressed it may not have seen yet that the focus is there. */
export const leadsToSuccessor = (key: string, from: HTMLElement) => successor?.row === from && successor.key === key

function restore(): void {
  const focused = document.activeElement
  if (focused !== document.body && focused !== standIn) return stopWaiting()
  for (const place of places) {
    const control = place.control.deref()
    if (isWithinReach(control)) return control.focus({ preventScroll: true })
    const isDisabled = isShown(control)
    if (isDisabled && performance.now() - lostAt < PATIENCE_MS) return
    const target = nearestTo(place)
    if (!target) continue
    // A page that has just been opened shows its heading once it has loaded.
    if (target === focused || (target.matches(PAGE) && performance.now() - lostAt < PATIENCE_MS)) return
    if (target.tabIndex < 0) target.tabIndex = -1
    standIn = isDisabled ? target : undefined
    target.focus({ preventScroll: true })
    const at = place.rows.findIndex((row) => row.deref() === target)
    if (at > 0) successor = { row: target, key: at < place.above ? 'ArrowDown' : 'ArrowUp' }
    return
  }
  // The other side of the client may still be loading: its page comes later, and its heading after that.
  lostAt = performance.now()
}

function stopWaiting(): void {
  clearTimeout(grace)
  clearInterval(waiting)
  waiting = undefined
  standIn = undefined
}

function onFocusIn({ target }: FocusEvent): void {
  successor = undefined
  if (target === standIn) return
  stopWaiting()
  if (!(target instanceof Element)) return
  const place = placeOf(target)
  const others = places.filter(({ layer }) => layer.deref() !== place.layer.deref())
  places = [place, ...others].slice(0, MEMORY)
}

function onFocusOut({ target, relatedTarget }: FocusEvent): void {
  if (target === standIn || relatedTarget || !(target instanceof HTMLElement)) return
  if (document.activeElement !== document.body) return
  places[0] = placeOf(target)
  if (isLeaving) return
  let isLost = target.matches(DISABLED)
  // A row that a refresh has moved is back by then. Whoever is about to press Enter must not notice.
  queueMicrotask(() => {
    if (!isShown(target)) isLost = true
    else if (document.activeElement === document.body) target.focus({ preventScroll: true })
  })
  lostAt = performance.now()
  grace = setTimeout(() => {
    isLost ||= !isShown(target)
    if (isLost && document.activeElement === document.body) waiting ??= setInterval(restore, CHECK_MS)
  }, GRACE_MS)
}

/**
 * True while a press of the pointer or of Tab is handled. Who clicks beside all controls has left them, also if a popup
 * closes, and Tab may go on to the window's own buttons.
 */
let isLeaving = false

function onLeave(): void {
  stopWaiting()
  isLeaving = true
  setTimeout(() => (isLeaving = false))
}

export function keepFocus(): void {
  document.addEventListener('focusin', onFocusIn, true)
  document.addEventListener('focusout', onFocusOut, true)
  document.addEventListener('pointerdown', onLeave, true)
  document.addEventListener('keydown', ({ key }) => key === 'Tab' && onLeave(), true)
}
