/**
 * Makes whatever carries `data-one-stop` (a list, a table, a set of cards) one stop of the Tab key. Inside, the arrow keys
 * go to the control in their direction, Home and End to the first and the last row. Tab comes back to where the list was
 * left.
 *
 * All of it happens when a key is pressed. Rows carry no state, so a list may have any number of them, render them anew
 * and render only those in view.
 */
import { arrowTarget, firstControl, firstRowControl, lastControl } from './arrow-target'
import { LAYER, leadsToSuccessor, ROW } from './keep-focus'

const LIST = '[data-one-stop]'
const SELECTED = '[aria-current]:not([aria-current="false"]), [aria-selected="true"]'
/** Marks what is selected only in a list without the above: it may be a mere switch, such as that of a pinned row. */
const PRESSED = '[aria-pressed="true"]'
/** Others that need the arrow keys handle them before they get here. */
const OWN_ARROWS = 'input:not([type="checkbox"], [type="button"]), select, textarea, [contenteditable], [role="slider"]'

function listOf(target: EventTarget | null): HTMLElement | null {
  const found = target instanceof Element ? target.closest<HTMLElement>(`${LIST}, ${LAYER}`) : null
  return found?.matches(LIST) ? found : null
}

function selectedIn(list: Element): HTMLElement[] {
  const selected = [...list.querySelectorAll<HTMLElement>(SELECTED)]
  return selected.length > 0 ? selected : [...list.querySelectorAll<HTMLElement>(PRESSED)]
}

/** Where each list had the focus last, and what was selected in it then: another selection takes its place. */
const places = new WeakMap<Element, { control: WeakRef<HTMLElement>; selected: WeakRef<Element> | undefined }>()

function remember(list: HTMLElement, control: HTMLElement): void {
  const [selected] = selectedIn(list)
  places.set(list, { control: new WeakRef(control), selected: selected ? new WeakRef(selected) : undefined })
}

function entryOf(list: HTMLElement): HTMLElement | undefined {
  const selected = selectedIn(list)
  const last = places.get(list)
  const place = last?.selected?.deref() === selected[0] ? last?.control.deref() : undefined
  const rowOf = (control?: HTMLElement) => control?.closest<HTMLElement>(ROW)
  for (const spot of [place, rowOf(place), ...selected.flatMap((control) => [rowOf(control), control])]) {
    const control = spot && list.contains(spot) ? firstControl(spot) : undefined
    if (control) return control
  }
  return firstRowControl(list)
}

/** While the browser handles a press of Tab: how far everything around the lists was scrolled before it. */
let scrolled: [Element, left: number, top: number][] | undefined
let isLeaving = false

function onTab(event: KeyboardEvent): void {
  if (event.key !== 'Tab' || hasModifier(event)) return
  const list = listOf(document.activeElement)
  if (list) {
    // From the list's last control, or its first, the browser goes on to what follows the list.
    isLeaving = true
    // A row may show more controls once it has the focus.
    for (let attempt = 0; attempt < 3; attempt += 1) {
      const edge = event.shiftKey ? firstControl(list) : lastControl(list)
      if (edge === document.activeElement) break
      edge?.focus({ preventScroll: true })
    }
    isLeaving = false
  }
  scrolled = []
  for (const each of document.querySelectorAll(LIST)) {
    for (let element: Element | null = each; element; element = element.parentElement) {
      scrolled.push([element, element.scrollLeft, element.scrollTop])
    }
  }
  setTimeout(() => (scrolled = undefined))
}

function onFocusIn(event: FocusEvent): void {
  if (isLeaving) event.stopImmediatePropagation()
}

function onFocus(event: FocusEvent): void {
  if (isLeaving) return event.stopImmediatePropagation()
  const { target, relatedTarget } = event
  const list = listOf(target)
  if (!list) return
  const entry = scrolled && !list.contains(relatedTarget as Node | null) ? entryOf(list) : undefined
  if (!entry || entry === target) return remember(list, target as HTMLElement)
  // The browser has gone to the list's first control, or its last, and scrolled there.
  event.stopImmediatePropagation()
  for (const [element, left, top] of scrolled!) element.scrollTo(left, top)
  scrolled = undefined
  entry.focus()
}

/** Of a list that scrolls by itself, and so may render only the rows in view. */
function scrollerOf(control: Element, list: Element): Element | undefined {
  for (let box = control.parentElement; box && list.contains(box); box = box.parentElement) {
    if (box.scrollHeight > box.clientHeight && /auto|scroll/.test(getComputedStyle(box).overflowY)) return box
  }
}

/** The row next to one that goes with its command is the same, whether the key comes before that or after it. */
const targetOf = (key: string, list: Element, from: HTMLElement) =>
  (leadsToSuccessor(key, from) && arrowTarget('ArrowRight', list, from)) || arrowTarget(key, list, from)

function onKeyDown(event: KeyboardEvent): void {
  const { key, target, defaultPrevented, shiftKey } = event
  const list = listOf(target)
  if (!list || defaultPrevented || shiftKey || hasModifier(event)) return
  const from = target as HTMLElement
  const next = from.matches(OWN_ARROWS) ? undefined : targetOf(key, list, from)
  if (!next || next === from) return
  event.preventDefault()
  next.focus()
  if (key !== 'Home' && key !== 'End') return
  const scroller = scrollerOf(next, list)
  if (!scroller) return
  scroller.scrollTop = key === 'Home' ? 0 : scroller.scrollHeight
  requestAnimationFrame(() => {
    const focused = document.activeElement
    if (focused === document.body || list.contains(focused)) arrowTarget(key, list, next)?.focus()
  })
}

const hasModifier = ({ ctrlKey, altKey, metaKey, isComposing }: KeyboardEvent) =>
  ctrlKey || altKey || metaKey || isComposing

export function makeListsOneStop(): void {
  window.addEventListener('keydown', onTab, true)
  window.addEventListener('keydown', onKeyDown)
  window.addEventListener('focus', onFocus, true)
  window.addEventListener('focusin', onFocusIn, true)
}
