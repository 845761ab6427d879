import type { FadeSide } from './use-text-slide'

const PIXELS_PER_SECOND = 35
const SHORTEST_MS = 2200
const PAUSES_MS = 1400
/** Fractions of a cycle: at rest until `START`, at the end from `END` to `RETURN`, then back. */
const START = 0.12
const END = 0.72
const RETURN = 0.88

export const marqueeDuration = (overflow: number): number =>
  Math.max(SHORTEST_MS, (overflow / PIXELS_PER_SECOND) * 1000 + PAUSES_MS)

export function marqueeKeyframes(overflow: number): Keyframe[] {
  const atStart = 'translateX(0)'
  const atEnd = `translateX(${-overflow}px)`
  return [
    { offset: 0, transform: atStart },
    { offset: START, transform: atStart },
    { offset: END, transform: atEnd },
    { offset: RETURN, transform: atEnd },
    { offset: 1, transform: atStart },
  ]
}

export function marqueeFade(progress: number): FadeSide {
  const travelled =
    progress < START
      ? 0
      : progress < END
        ? (progress - START) / (END - START)
        : progress < RETURN
          ? 1
          : 1 - (progress - RETURN) / (1 - RETURN)
  return travelled < 0.01 ? 'right' : travelled > 0.99 ? 'left' : 'both'
}
