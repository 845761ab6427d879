/*
 * Turns the state of a card into inline styles. Themes are assigned for the whole list at once,
 * because a card's colours depend on the groups before it; the style functions then take the card,
 * its theme or both.
 */
import type { FlowSliceItem } from './flow-items'

export interface SliceTheme {
  border: string
  background: string
  text: string
}

/** For a dark ground: the flow is dark in both themes. */
export const sliceThemePalette: readonly SliceTheme[] = [
  { border: '#5A2A74', background: '#181018', text: '#A068C8' },
  { border: '#D0A020', background: '#201808', text: '#C09018' },
  { border: '#2D5F9C', background: '#081820', text: '#4888D0' },
  { border: '#1F7A4A', background: '#082018', text: '#38B878' },
  { border: '#8E3038', background: '#281008', text: '#C03038' },
  { border: '#2D4FA0', background: '#101020', text: '#3858C0' },
  { border: '#9A5630', background: '#201010', text: '#B85838' },
  { border: '#F0F0F0', background: '#181818', text: '#F0F0F0' },
  { border: '#A02F58', background: '#201010', text: '#D84868' },
]

const COLLAPSED_HEIGHT = { left: '100px', right: '200px' }

/** Framed cards take the palette's sets in turn; the cards of a pair group share one. */
export function assignSliceThemes(cards: readonly FlowSliceItem[]): Map<string, SliceTheme> {
  // Its size is the number of sets handed out so far. With nine sets, the tenth group gets 9 % 9 =
  // 0, the first one again.
  const byGroup = new Map<string, SliceTheme>()
  function themeOf({ hideChrome, pairGroupKey, key }: FlowSliceItem): SliceTheme {
    // Returns before the map is touched, so frameless cards use up no set.
    if (hideChrome) return sliceThemePalette[0]
    const group = pairGroupKey || key
    const theme = byGroup.get(group) ?? sliceThemePalette[byGroup.size % sliceThemePalette.length]
    byGroup.set(group, theme)
    return theme
  }
  return new Map(cards.map((card) => [card.key, themeOf(card)]))
}

export function getSliceCardStyle({ hideChrome, keepTransparentBorder }: FlowSliceItem, { border }: SliceTheme) {
  // Without a frame there is nothing to colour, so no variables are set.
  if (hideChrome) return undefined
  return { '--slice-border': border, '--slice-highlight': keepTransparentBorder ? 'transparent' : border }
}

export const getSliceHeaderStyle = ({ background, text, border }: SliceTheme) => ({
  background,
  color: text,
  borderColor: border,
})

/**
 * `undefined` leaves the height free; a collapsed body scrolls within its limit.
 */
export const getSliceBodyStyle = ({ collapsible, side }: FlowSliceItem, isExpanded: boolean) =>
  collapsible && !isExpanded ? { maxHeight: COLLAPSED_HEIGHT[side], overflowY: 'auto' as const } : undefined
