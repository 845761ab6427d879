/** Which control of a list an arrow key goes to: the one that is seen in its direction. */

const CONTROL =
  ':is(a[href], button:enabled, input:enabled, select:enabled, textarea:enabled, summary, [tabindex]):not([tabindex="-1"])'
const HEAD = 'thead, [role="columnheader"]'

export const controlsOf = (list: Element) =>
  [...list.querySelectorAll<HTMLElement>(CONTROL)].filter((control) =>
    control.checkVisibility({ visibilityProperty: true }),
  )

/** A table whose rows have none gives those of its head. */
export function rowControlsOf(list: Element): HTMLElement[] {
  const controls = controlsOf(list)
  const inRows = controls.filter((control) => !control.closest(HEAD))
  return inRows.length > 0 ? inRows : controls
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
  if (key === 'ArrowLeft' || key === 'ArrowRight') return toSide(controlsOf(list), from, key === 'ArrowRight' ? 1 : -1)
  const rows = rowControlsOf(list)
  if (key === 'ArrowDown') return toLine(rows, from, 1)
  // A head that stays in view while its rows scroll is next only above the first one.
  if (key === 'ArrowUp') return toLine(rows, from, -1) ?? toLine(controlsOf(list), from, -1)
  if (key !== 'Home' && key !== 'End') return undefined
  const edge = key === 'Home' ? rows[0] : rows.at(-1)
  return edge && inColumn(rows, edge, from)
}
