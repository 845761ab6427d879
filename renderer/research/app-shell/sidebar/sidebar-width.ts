/*
 * Reads and saves the sidebar's width and collapsed state, and measures how wide it may become
 * beside its siblings. Widths are kept in rem, so measured pixels are divided by the root font
 * size.
 */
import { readSetting, rootFontSize, writeSetting } from './sidebar-storage'

const COLLAPSED_KEY = 'yune.sidebar_collapsed'
const WIDTH_KEY = 'yune.sidebar_width_rem'

/** In rem. */
export const SIDEBAR_WIDTH = { collapsed: 4, usual: 12, min: 12, max: 30, collapseAt: 10 }

export const readCollapsed = (): boolean => readSetting(COLLAPSED_KEY) === 'true'
export const writeCollapsed = (collapsed: boolean): void => writeSetting(COLLAPSED_KEY, String(collapsed))

export function readWidth(): number {
  // A missing value becomes NaN, which fails both comparisons; like a stored 40, it gives the
  // usual 12.
  const stored = Number(readSetting(WIDTH_KEY) || NaN)
  return stored >= SIDEBAR_WIDTH.min && stored <= SIDEBAR_WIDTH.max ? stored : SIDEBAR_WIDTH.usual
}
export const writeWidth = (width: number): void => writeSetting(WIDTH_KEY, String(width))

const MAIN_PX = 320
const MAIN_BESIDE_WORKBENCH_PX = 340
const WORKBENCH_REM = 20

/** The sidebar's maximum width in rem that leaves its siblings their minimum widths. */
export function measureSidebarMaxWidth(sidebar: HTMLElement): number {
  const parent = sidebar.parentElement!
  const fontSize = rootFontSize(sidebar)
  const pixels = (length: string) => parseFloat(length) || 0
  // Only children that take up room in the layout count, so overlays and hidden panels reserve
  // nothing.
  const children = [...parent.children].filter((child) => {
    const { display, visibility, position } = getComputedStyle(child)
    return display !== 'none' && visibility !== 'hidden' && position !== 'fixed' && position !== 'absolute'
  })
  const hasWorkbench = children.some((child) => child.matches('.workspace-panel'))
  function minWidth(child: Element): number {
    if (child.matches('main')) return hasWorkbench ? MAIN_BESIDE_WORKBENCH_PX : MAIN_PX
    if (child.matches('.workspace-panel')) return WORKBENCH_REM * fontSize
    return child.getBoundingClientRect().width
  }
  const reserved = children.reduce((sum, child) => {
    if (child === sidebar) return sum
    return sum + Math.max(pixels(getComputedStyle(child).minWidth), minWidth(child))
  }, 0)
  const { paddingLeft, paddingRight, columnGap, gap } = getComputedStyle(parent)
  const gaps = pixels(columnGap === 'normal' ? gap : columnGap) * (children.length - 1)
  const available = parent.clientWidth - pixels(paddingLeft) - pixels(paddingRight) - gaps - reserved
  // A parent of 1000 px without padding or gaps, with main and workbench at a font size of 16,
  // leaves 1000 - 340 - 320 = 340 px, or 21.25 rem. With too little room the minimum of 12 still
  // wins.
  return Math.max(SIDEBAR_WIDTH.min, Math.min(SIDEBAR_WIDTH.max, available / fontSize))
}
