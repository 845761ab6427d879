/**
 * Works out the pixel range in which a width may lie, from fixed limits and the room on the page.
 * The navigator's range follows from its parent's width alone, while a panel's is measured from
 * the computed styles of its flex row. Both use `clampWidth`, which also rounds to whole pixels.
 */
export interface WidthBounds {
  minimum: number
  maximum: number
}

export interface WidthLimits extends WidthBounds {
  initial: number
}

export const PANEL_WIDTH_LIMITS: WidthLimits = { minimum: 320, maximum: 1600, initial: 640 }
export const NAVIGATOR_WIDTH_LIMITS: WidthLimits = { minimum: 160, maximum: 480, initial: 200 }

/** What the navigator must leave to the content beside it. */
const CONTENT_MINIMUM = 166

/**
 * If the bounds cross, the maximum wins, since it is applied last.
 */
export const clampWidth = (width: number, { minimum, maximum }: WidthBounds): number =>
  Math.min(maximum, Math.max(minimum, Math.round(width)))

export function navigatorBounds(parentWidth: number): WidthBounds {
  const limits = NAVIGATOR_WIDTH_LIMITS
  // A parent of 300 leaves 134, so the minimum drops from 160 to 134 as well. The lower bound of 0
  // keeps the result from going negative in a very narrow parent.
  const maximum =
    parentWidth > 0 ? clampWidth(parentWidth - CONTENT_MINIMUM, { ...limits, minimum: 0 }) : limits.maximum
  return { minimum: Math.min(limits.minimum, maximum), maximum }
}

/**
 * Values that are not numbers, such as `auto` or `normal`, count as 0.
 */
const pixels = (...lengths: string[]) => lengths.reduce((sum, length) => sum + (parseFloat(length) || 0), 0)

const isInFlow = ({ display, position }: CSSStyleDeclaration) =>
  display !== 'none' && position !== 'fixed' && position !== 'absolute'

function smallestWidth(element: Element, style: CSSStyleDeclaration): number {
  // An item that cannot shrink, or whose minimum is not in pixels, counts with its present width.
  if (!(Number(style.flexShrink) > 0 && style.minWidth.endsWith('px'))) return element.getBoundingClientRect().width
  const frame = pixels(style.paddingLeft, style.paddingRight, style.borderLeftWidth, style.borderRightWidth)
  // Under `border-box` the minimum already includes padding and border.
  return pixels(style.minWidth) + (style.boxSizing === 'border-box' ? 0 : frame)
}

/** In a flex row a panel may grow until its siblings are at their minimum widths. */
export function panelBounds(panel: HTMLElement, limits: WidthBounds): WidthBounds {
  const row = panel.parentElement
  if (!row || !isInFlow(getComputedStyle(panel))) return limits
  const rowStyle = getComputedStyle(row)
  if (!rowStyle.display.includes('flex') || !rowStyle.flexDirection.startsWith('row')) return limits

  const children = [...row.children]
    .map((element) => ({ element, style: getComputedStyle(element) }))
    .filter(({ style }) => isInFlow(style))
  // `clientWidth` includes the padding but not the border, so only the padding is taken off.
  let room = row.clientWidth - pixels(rowStyle.paddingLeft, rowStyle.paddingRight)
  room -= pixels(rowStyle.columnGap) * (children.length - 1)
  for (const { element, style } of children) {
    room -= pixels(style.marginLeft, style.marginRight) + (element === panel ? 0 : smallestWidth(element, style))
  }
  return { minimum: limits.minimum, maximum: clampWidth(Math.floor(room), limits) }
}
