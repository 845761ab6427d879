/*
 * Works out where each round starts in the scrolled content and which round is being read.
 * Positions come from rendered anchors, or from the virtual list's rows in their place, and do not
 * depend on the scroll offset, so they can be reused while the user only scrolls. The reading
 * round is then found by comparing them with a line just below the viewport's top.
 */
import { navigationAnchorId } from '../scrolling/navigation-anchor'
import type { TurnProjection } from './turn-projection'

const BOTTOM_PX = 4
const READING_LINE_PX = 68

type Round = Pick<TurnProjection, 'anchor'>

/** Finds the element that starts a round. A row that the virtual list does not render still stands in its place. */
export function roundElementFinder(body: HTMLElement): (anchor: string) => HTMLElement | undefined {
  // Filled on the first miss and then kept, so a finder must not outlive a change of the rendered
  // rows.
  let rows: Map<string | undefined, HTMLElement> | undefined
  return (anchor) => {
    const element = body.ownerDocument.getElementById(navigationAnchorId('anchor', anchor))
    if (element && body.contains(element)) return element
    rows ??= new Map(
      Array.from(body.querySelectorAll<HTMLElement>('.conversation-list > [data-virtual-key]'), (row) => [
        row.dataset.virtualKey,
        row,
      ]),
    )
    return rows.get(anchor)
  }
}

/** Where each round starts, in scroll-content coordinates. */
export function roundAnchorPositions(rounds: readonly Round[], body: HTMLElement, viewport: HTMLElement) {
  const find = roundElementFinder(body)
  // With the viewport's top at 100 and scrollTop 300 the origin is -200, so an element seen at 150
  // starts at 350.
  const origin = viewport.getBoundingClientRect().top - viewport.scrollTop
  const positions = new Map<string, number>()
  for (const { anchor } of rounds) {
    const element = find(anchor)
    // Starting from the parent keeps an anchor that is itself a closed details element.
    if (!element || element.parentElement?.closest('details:not([open])')) continue
    const { top, width, height } = element.getBoundingClientRect()
    if (width > 0 || height > 0) positions.set(anchor, top - origin)
  }
  return positions
}

export function findReadingRound(
  rounds: readonly Round[],
  positions: ReadonlyMap<string, number>,
  { scrollTop, scrollHeight, clientHeight }: Pick<HTMLElement, 'scrollTop' | 'scrollHeight' | 'clientHeight'>,
): number {
  // At the bottom the last placed round wins, since a short one may never reach the reading line.
  if (scrollHeight > 0 && scrollHeight - clientHeight - scrollTop <= BOTTOM_PX) {
    return rounds.findLastIndex(({ anchor }) => positions.has(anchor))
  }
  const passed = rounds.map(({ anchor }) => {
    const position = positions.get(anchor) ?? Infinity
    return position <= scrollTop + READING_LINE_PX + 1 ? position : -Infinity
  })
  const nearest = Math.max(...passed)
  return nearest === -Infinity ? -1 : passed.lastIndexOf(nearest)
}
