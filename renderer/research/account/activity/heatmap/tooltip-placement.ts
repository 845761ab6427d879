/**
 * Works out the anchor point of a heatmap tooltip: it intersects the research root's box with the
 * window, picks a side of the target and clamps the point to that frame. An empty root box falls
 * back to the window.
 */
const GAP = 8

export interface HeatmapTooltipState {
  x: number
  y: number
  placement: 'top' | 'bottom'
  title: string
  detail: string
}

const clamp = (value: number, low: number, high: number) => Math.min(Math.max(value, low), high)

/** Window coordinates above the target, or below it near the top, always inside the research root. */
export function placeHeatmapTooltip(target: Element, title: string, detail: string): HeatmapTooltipState {
  const root = target.closest('.yune-next-root') ?? document.documentElement
  const rem = parseFloat(getComputedStyle(root).fontSize) || 16
  const rootBox = root.getBoundingClientRect()
  const frame = rootBox.width > 0 && rootBox.height > 0 ? rootBox : new DOMRect(0, 0, innerWidth, innerHeight)
  const [left, right] = [Math.max(0, frame.left), Math.min(innerWidth, frame.right)]
  const [top, bottom] = [Math.max(0, frame.top), Math.min(innerHeight, frame.bottom)]

  const box = target.getBoundingClientRect()
  const half = Math.min(15 * rem, Math.max(0, right - left - 2 * GAP)) / 2
  const room = 4 * rem + GAP
  // With a 16px rem, room is 4 × 16 + 8 = 72px. The tooltip goes below only if the top lacks that
  // room and the bottom has it; when neither side fits, it stays on top.
  const placement = box.top - top >= room || bottom - box.bottom < room ? 'top' : 'bottom'
  const x = clamp(box.left + box.width / 2, left + half + GAP, right - half - GAP)
  const y = clamp(placement === 'top' ? box.top - GAP : box.bottom + GAP, top + GAP, bottom - GAP)
  return { x, y, placement, title, detail }
}
