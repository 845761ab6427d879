import type { PlainObject } from '../records/plain-object'
import { isRecord } from '@/renderer/utils/values'

/** In percent of the whole data range. */
export type ZoomWindow = readonly [start: number, end: number]
export type ZoomPart = 'window' | 'start' | 'end'

export const FULL_WINDOW: ZoomWindow = [0, 100]

const clampPercent = (value: number, max = 100) => Math.min(max, Math.max(0, value))

export function normalizeWindow([start, end]: ZoomWindow): ZoomWindow {
  const from = clampPercent(Number.isFinite(start) ? start : 0)
  const to = clampPercent(Number.isFinite(end) ? end : 100)
  return from > to ? [to, from] : [from, to]
}

/** Moves a handle, or the window's start with its span kept. A handle may pass the other one. */
export function moveZoomPart([start, end]: ZoomWindow, part: ZoomPart, position: number): ZoomWindow {
  if (part !== 'window') return normalizeWindow([position, part === 'start' ? end : start])
  const span = end - start
  const from = clampPercent(position, 100 - span)
  return normalizeWindow([from, from + span])
}

/** ECharts' own rates for a mouse wheel. A touchpad sends many small parts of a notch, which count as such. */
function wheelRate(deltaY: number): number {
  const notches = Math.abs(deltaY) / 120
  if (notches > 3) return 1.4
  return notches > 1 ? 1.2 : 1.1 ** Math.min(1, notches * 1.2)
}

/** The window after a turn of the wheel. What lies at `anchor` (0 to 1) stays in place. */
export function windowAfterWheel([start, end]: ZoomWindow, anchor: number, deltaY: number): ZoomWindow {
  const rate = wheelRate(deltaY)
  const span = Math.min(100, (end - start) * (deltaY < 0 ? 1 / rate : rate))
  const from = clampPercent(start + (end - start - span) * anchor, 100 - span)
  return [from, from + span]
}

/** Where a key moves a slider value; undefined for keys that a slider ignores. */
export function positionAfterKey(value: number, { key, shiftKey }: { key: string; shiftKey: boolean }) {
  if (key === 'Home') return 0
  if (key === 'End') return 100
  const step = shiftKey || key.startsWith('Page') ? 10 : 1
  if (['ArrowLeft', 'ArrowDown', 'PageDown'].includes(key)) return value - step
  return ['ArrowRight', 'ArrowUp', 'PageUp'].includes(key) ? value + step : undefined
}

/** The zoom components of an option, which may have a list, a single one or none. */
export const zoomEntries = (option: PlainObject | undefined): PlainObject[] =>
  [option?.dataZoom].flat().filter(isRecord)

export const windowOfEntry = (entry: PlainObject | undefined): ZoomWindow | undefined =>
  typeof entry?.start === 'number' && typeof entry.end === 'number' ? [entry.start, entry.end] : undefined

/** Whether the zoom of a drawn chart shows no more than its minimum, but for rounding. */
export const isNarrowest = ({ startValue, endValue, minValueSpan }: PlainObject = {}): boolean =>
  Number(endValue) - Number(startValue) <= Number(minValueSpan) * 1.001

/** How far a 3D chart's camera is, and how near it can come. */
export function cameraOf(option: PlainObject | undefined): { distance: number; minDistance: number } {
  const [grid] = [option?.grid3D].flat()
  const { distance, minDistance } = isRecord(grid) && isRecord(grid.viewControl) ? grid.viewControl : {}
  return { distance: Number(distance), minDistance: Number(minDistance) }
}
