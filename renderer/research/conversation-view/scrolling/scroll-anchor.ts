/** The element in view, recorded so that the scroll position can be restored after the content changes. */
export interface ScrollAnchor {
  /** The element itself, then its ancestors as fallbacks. */
  places: readonly Place[]
  scrollTop: number
}

interface Place {
  selector: string
  /** Pixels below the container's top. */
  offset: number
}

const ANCHORED = '[data-scroll-anchor]:not([data-scroll-anchor=""])'
/** Rows are always rendered; their content is not. */
const ROW = '[data-virtual-key]'

const topWithin = (container: HTMLElement, element: Element) =>
  element.getBoundingClientRect().top - container.getBoundingClientRect().top

export function captureScrollAnchor(container: HTMLElement, preferred?: HTMLElement | null): ScrollAnchor {
  const chosen = preferred ?? firstInSight(container)
  const around = [chosen, chosen?.closest(`section${ANCHORED}`), chosen?.closest(ROW)]
  const places = around.flatMap((element) => {
    if (!(element instanceof HTMLElement)) return []
    const name = element.matches(ANCHORED) ? 'scroll-anchor' : 'virtual-key'
    const selector = `[data-${name}="${CSS.escape(element.getAttribute(`data-${name}`)!)}"]`
    return { selector, offset: topWithin(container, element) }
  })
  return { places, scrollTop: container.scrollTop }
}

/** The first visible anchor; a whole section only if there is nothing smaller, an empty row as a last resort. */
function firstInSight(container: HTMLElement): HTMLElement | undefined {
  const { top, bottom } = container.getBoundingClientRect()
  const isInSight = (element: HTMLElement) => {
    const box = element.getBoundingClientRect()
    return box.height > 0 && box.bottom > top && box.top < bottom
  }
  let section: HTMLElement | undefined
  for (const element of container.querySelectorAll<HTMLElement>(ANCHORED)) {
    if (!isInSight(element)) continue
    if (!element.matches('section')) return element
    section ??= element
  }
  return section ?? [...container.querySelectorAll<HTMLElement>(ROW)].find(isInSight)
}

export function restoreScrollAnchor(container: HTMLElement, anchor: ScrollAnchor): void {
  for (const { selector, offset } of anchor.places) {
    const element = container.querySelector<HTMLElement>(selector)
    if (!element?.offsetHeight) continue
    const shift = topWithin(container, element) - offset
    if (Math.abs(shift) > 0.5) container.scrollTop += shift
    anchor.scrollTop = container.scrollTop
    return
  }
  container.scrollTop = anchor.scrollTop
}
