/** What the reader looks at, so that it can be brought back to its place after the content has changed. */
export interface ScrollAnchor {
  container: HTMLElement
  key?: string
  offset: number
  /** The section around it, for when the element itself is gone. */
  fallbackKey?: string
  fallbackOffset?: number
  scrollTop: number
}

const ANCHORED = '[data-scroll-anchor]:not([data-scroll-anchor=""])'
const SECTION = `section${ANCHORED}`

const topWithin = (container: HTMLElement, element: Element) =>
  element.getBoundingClientRect().top - container.getBoundingClientRect().top

export function captureScrollAnchor(container: HTMLElement, preferred?: HTMLElement | null): ScrollAnchor {
  const chosen = preferred ?? firstInSight(container)
  const section = chosen?.closest<HTMLElement>(SECTION)
  return {
    container,
    key: chosen?.dataset.scrollAnchor,
    offset: chosen ? topWithin(container, chosen) : 0,
    fallbackKey: section?.dataset.scrollAnchor,
    fallbackOffset: section ? topWithin(container, section) : undefined,
    scrollTop: container.scrollTop,
  }
}

/** The first thing in sight; a whole section only when there is nothing smaller. */
function firstInSight(container: HTMLElement): HTMLElement | undefined {
  const { top, bottom } = container.getBoundingClientRect()
  let section: HTMLElement | undefined
  for (const element of container.querySelectorAll<HTMLElement>(ANCHORED)) {
    const box = element.getBoundingClientRect()
    if (box.height <= 0 || box.bottom <= top || box.top >= bottom) continue
    if (!element.matches('section')) return element
    section ??= element
  }
  return section
}

export function restoreScrollAnchor(container: HTMLElement, anchor: ScrollAnchor): void {
  const elements = [...container.querySelectorAll<HTMLElement>(ANCHORED)]
  const find = (key: string | undefined) =>
    key && elements.find(({ dataset, offsetHeight }) => dataset.scrollAnchor === key && offsetHeight > 0)
  const element = find(anchor.key)
  const target = element || find(anchor.fallbackKey)
  const offset = element ? anchor.offset : anchor.fallbackOffset
  if (!target || offset === undefined) {
    container.scrollTop = anchor.scrollTop
    return
  }
  const shift = topWithin(container, target) - offset
  if (Math.abs(shift) > 0.5) container.scrollTop += shift
}
