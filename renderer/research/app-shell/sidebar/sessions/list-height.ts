/*
 * Keeps the user's chosen height of the session list and works out how much height the layout
 * allows. The stored value is clamped when it is read, while the two limit functions measure the
 * window and the surrounding navigation at the time of the call. Neither limit changes the stored
 * height.
 */
import { readSetting, rootFontSize, writeSetting } from '../sidebar-storage'

const KEY = 'yune.sidebar_conversation_list_height'

export const LIST_HEIGHT = { min: 108, max: 560, usual: 173, step: 36 }

/**
 * For example, 900 becomes 560 and 50 becomes 108, while NaN or an infinite value gives the usual
 * 173.
 */
export const clampListHeight = (value: number): number =>
  Number.isFinite(value) ? Math.min(LIST_HEIGHT.max, Math.max(LIST_HEIGHT.min, value)) : LIST_HEIGHT.usual

export function readListHeight(): number {
  const stored = readSetting(KEY)
  // Text without a leading number parses to NaN, which the clamp turns into the usual height.
  return stored === null ? LIST_HEIGHT.usual : clampListHeight(parseFloat(stored))
}

export const writeListHeight = (height: number): void => writeSetting(KEY, String(height))

/** In a short window the list may take a third of the height. */
export const shortWindowListLimit = (): number =>
  window.matchMedia('(max-height: 37.5rem)').matches
    ? Math.min(LIST_HEIGHT.max, window.innerHeight * 0.34)
    : LIST_HEIGHT.max

/** The height that the sidebar's other entries leave for the list. */
export function sidebarHistorySpaceLimit(element: Element): number {
  const navigation = element.closest('.sidebar-navigation')
  const wrapper = element.closest('.sidebar-history-space')
  // The sum below measures the wrapper's siblings, so it only holds when the wrapper is a direct
  // child of the navigation.
  if (!navigation || wrapper?.parentElement !== navigation) return LIST_HEIGHT.max
  const boxHeight = navigation.getBoundingClientRect().height
  if (boxHeight <= 0) return LIST_HEIGHT.max

  const fontSize = rootFontSize(element)
  // Keywords such as "normal" or "auto" parse to NaN and count as 0.
  const pixels = (length: string) => (parseFloat(length) || 0) * (/r?em$/.test(length) ? fontSize : 1)
  const style = getComputedStyle(navigation)
  const margins = (child: Element) => {
    const { marginTop, marginBottom } = getComputedStyle(child)
    return pixels(marginTop) + pixels(marginBottom)
  }
  // Hidden and out-of-flow children take no room in the column.
  const others = [...navigation.children].filter((child) => {
    const { display, position } = getComputedStyle(child)
    return child !== wrapper && display !== 'none' && position !== 'absolute' && position !== 'fixed'
  })
  const inner = navigation.clientHeight || boxHeight - pixels(style.borderTopWidth) - pixels(style.borderBottomWidth)
  const gap = pixels(style.rowGap === 'normal' ? style.gap : style.rowGap)
  const taken = others.reduce((sum, child) => sum + child.getBoundingClientRect().height + margins(child), 0)
  // The wrapper and n other children have n gaps between them. With 600 inside, 20 of padding, 300
  // taken, four others at a gap of 8 and no wrapper margins, 248 remains.
  const available =
    inner - pixels(style.paddingTop) - pixels(style.paddingBottom) - taken - gap * others.length - margins(wrapper)
  // The result may be below LIST_HEIGHT.min, down to 0.
  return Math.max(0, Math.min(LIST_HEIGHT.max, available))
}
