const INSET_PX = 16
const STEP_PX = 12
const HIT_HALF_WIDTH_PX = 14
const HIT_HALF_HEIGHT_PX = 4
const CARD_MARGIN_PX = 8

/** Markers are centred on the rail, and squeezed evenly when they do not fit. */
export function navigatorMarkerPositions(count: number, railHeight: number): number[] {
  const inset = Math.min(INSET_PX, Math.max(0, railHeight / 2))
  const usable = Math.max(0, railHeight - 2 * inset)
  const step = count > 1 ? Math.min(STEP_PX, usable / (count - 1)) : 0
  const first = inset + (usable - step * (count - 1)) / 2
  return Array.from({ length: count }, (_, at) => first + at * step)
}

/** Markers grow near the pointer. */
export const markerWidth = (y: number, focus: number | undefined): number =>
  focus === undefined ? 8 : 8 + 18 * Math.exp(-(((y - focus) / 24) ** 2))

/** The pointer's place within the band of markers; index -1 between two of them. */
export function navigatorHitTest(
  pointerX: number,
  pointerY: number,
  rail: Pick<DOMRect, 'left' | 'top' | 'width' | 'height'>,
  markers: readonly number[],
): { y: number; index: number } | undefined {
  const last = markers.length - 1
  if (last < 0 || rail.width <= 0 || Math.abs(pointerX - rail.left - rail.width / 2) > HIT_HALF_WIDTH_PX)
    return undefined
  const y = pointerY - rail.top
  if (
    y < Math.max(0, markers[0] - HIT_HALF_HEIGHT_PX) ||
    y > Math.min(rail.height, markers[last] + HIT_HALF_HEIGHT_PX)
  ) {
    return undefined
  }
  // The first band that reaches below the pointer is the only one that can hold it.
  const at = markers.findIndex(
    (marker, at) => at === last || y < Math.min(marker + HIT_HALF_HEIGHT_PX, (marker + markers[at + 1]) / 2),
  )
  return { y, index: y >= markers[at] - HIT_HALF_HEIGHT_PX ? at : -1 }
}

/** Centred on its marker, but inside the rail. */
export const cardTop = (markerY: number, cardHeight: number, railHeight: number): number =>
  Math.max(CARD_MARGIN_PX, Math.min(railHeight - cardHeight - CARD_MARGIN_PX, markerY - cardHeight / 2))
