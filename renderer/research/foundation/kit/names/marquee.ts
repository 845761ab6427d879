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

/** How much of the way to the end lies behind the text. */
function travelledAt(progress: number): number {
  if (progress < START) return 0
  if (progress < END) return (progress - START) / (END - START)
  if (progress < RETURN) return 1
  return 1 - (progress - RETURN) / (1 - RETURN)
}

export function marqueeFade(progress: number): FadeSide {
  const travelled = travelledAt(progress)
  if (travelled < 0.01) return 'right'
  return travelled > 0.99 ? 'left' : 'both'
}
