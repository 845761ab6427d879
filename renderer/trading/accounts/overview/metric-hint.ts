import type { CSSProperties } from 'vue'

const WIDTH = 250
const GAP = 9
const EDGE = 8
/** The height of the longest help text. */
const ROOM_BELOW = 130

/** Centred under a figure, or above it near the bottom of the window. */
export function placeHint(figure: DOMRect, window: { width: number; height: number }): CSSProperties {
  const middle = figure.left + figure.width / 2
  const left = Math.max(EDGE, Math.min(middle - WIDTH / 2, window.width - WIDTH - EDGE))
  const isBelow = window.height - figure.bottom > ROOM_BELOW
  return {
    width: `${WIDTH}px`,
    left: `${left}px`,
    ...(isBelow ? { top: `${figure.bottom + GAP}px` } : { bottom: `${window.height - figure.top + GAP}px` }),
  }
}
