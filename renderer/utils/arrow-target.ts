/** Which control of a list an arrow key goes to: the one that is seen in its direction. */

const CONTROL =
  ':is(a[href], button:enabled, input:enabled, select:enabled, textarea:enabled, summary, [tabindex]):not([tabindex="-1"])'
const HEAD = 'thead, [role="columnheader"]'

const isShown = (control: Element) => control.checkVisibility({ visibilityProperty: true })
const controlsOf = (box: Element) => [...box.querySelectorAll<HTMLElement>(CONTROL)]

/** A row may take the focus itself. */
export const firstControl = (box: HTMLElement) =>
  box.matches(CONTROL) && isShown(box) ? box : controlsOf(box).find(isShown)
export const lastControl = (box: Element) => controlsOf(box).findLast(isShown)

/** Those of its rows; a table whose rows have none gives those of its head. */
function inRows(controls: HTMLElement[]): HTMLElement[] {
  const found = controls.filter((control) => !control.closest(HEAD))
  return found.length > 0 ? found : controls
}

export const firstRowControl = (list: Element) => inRows(controlsOf(list).filter(isShown))[0]

/** Measuring all controls of a long list would take long. A line has far fewer than these. */
const NEAR = 100

function controlsNear(list: Element, from: HTMLElement): HTMLElement[] {
  const controls = controlsOf(list)
  const precedes = (control: Element) => from.compareDocumentPosition(control) & Node.DOCUMENT_POSITION_PRECEDING
  // A row that was given the focus of one that has gone is not among them.
  const at = controls.includes(from) ? controls.indexOf(from) : controls.filter(precedes).length
  return controls.slice(Math.max(0, at - NEAR), at + NEAR).filter(isShown)
}

function least<Item>(items: Item[], measure: (item: Item) => number): Item | undefined {
  const sizes = items.map(measure)
  return items[sizes.indexOf(Math.min(...sizes))]
}

const boxOf = (control: Element) => control.getBoundingClientRect()
const isBeside = (a: DOMRect, b: DOMRect) => a.top < b.bottom - 1 && b.top < a.bottom - 1

/** The control on the line of `other` that is in the column of `from`. */
function inColumn(controls: HTMLElement[], other: HTMLElement, from: HTMLElement): HTMLElement | undefined {
  const line = boxOf(other)
  const { left } = boxOf(from)
  return least(
    controls.filter((control) => isBeside(boxOf(control), line)),
    (control) => Math.abs(boxOf(control).left - left),
  )
}

/** In reading order, so that a row that takes the focus itself comes before its own buttons. */
function toSide(controls: HTMLElement[], from: HTMLElement, step: 1 | -1): HTMLElement | undefined {
  const start = boxOf(from)
  const distance = (control: HTMLElement) => (boxOf(control).left - start.left) * step
  const inOrder = step > 0 ? controls : controls.toReversed()
  const later = inOrder.slice(inOrder.indexOf(from) + 1)
  return least(
    later.filter((control) => distance(control) >= 0 && isBeside(boxOf(control), start)),
    distance,
  )
}

function toLine(controls: HTMLElement[], from: HTMLElement, step: 1 | -1): HTMLElement | undefined {
  const start = boxOf(from)
  const distance = (control: HTMLElement) => {
    const { top, bottom } = boxOf(control)
    return step > 0 ? top - start.bottom : start.top - bottom
  }
  const ahead = controls.filter((control) => distance(control) > -1)
  const nearest = least(ahead, distance)
  return nearest && inColumn(ahead, nearest, from)
}

export function arrowTarget(key: string, list: Element, from: HTMLElement): HTMLElement | undefined {
  const near = controlsNear(list, from)
  switch (key) {
    case 'ArrowLeft':
      return toSide(near, from, -1)
    case 'ArrowRight':
      return toSide(near, from, 1)
    case 'ArrowDown':
      return toLine(inRows(near), from, 1)
    case 'ArrowUp':
      // A head that stays in view while its rows scroll is next only above the first one.
      return toLine(inRows(near), from, -1) ?? toLine(near, from, -1)
    case 'Home':
    case 'End': {
      const edge = key === 'Home' ? firstRowControl(list) : lastControl(list)
      return edge && inColumn(inRows(controlsNear(list, edge)), edge, from)
    }
  }
}
