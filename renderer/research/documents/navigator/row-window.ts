export const ROW_HEIGHT = 52
const WINDOWED_ABOVE = 150
const OVERSCAN = 6

/** Which rows of a long list to draw, from the scroll position alone; spacers stand in for the rest. */
export function rowWindow<Row>(rows: readonly Row[], loadedCount: number, scrollTop: number, viewportHeight: number) {
  if (loadedCount <= WINDOWED_ABOVE) return { windowed: false, rows, before: 0, after: 0 }
  const first = Math.max(0, Math.floor(scrollTop / ROW_HEIGHT) - OVERSCAN)
  const drawn = rows.slice(first, first + Math.ceil(viewportHeight / ROW_HEIGHT) + 2 * OVERSCAN)
  const after = Math.max(0, loadedCount - first - drawn.length) * ROW_HEIGHT
  return { windowed: true, rows: drawn, before: first * ROW_HEIGHT, after }
}
