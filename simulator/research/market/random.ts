/**
 * Makes repeatable pseudo-random numbers from text and holds small numeric helpers. The text is
 * folded into an unsigned 32-bit hash, which starts a state private to each generator, so drawing
 * from one never shifts another.
 */
export function hashOf(text: string): number {
  let hash = 2166136261
  for (let at = 0; at < text.length; at++) hash = Math.imul(hash ^ text.charCodeAt(at), 16777619)
  return hash >>> 0
}

export type Random = () => number

/** Uniform numbers in [0, 1); the same seed always gives the same sequence. */
export function randomFrom(seed: string): Random {
  let state = hashOf(seed)
  return () => {
    state = (state + 0x6d2b79f5) | 0
    let mixed = Math.imul(state ^ (state >>> 15), 1 | state)
    mixed = (mixed + Math.imul(mixed ^ (mixed >>> 7), 61 | mixed)) ^ mixed
    return ((mixed ^ (mixed >>> 14)) >>> 0) / 4294967296
  }
}

/** Roughly normal, with mean 0 and deviation 1. */
export const bell = (random: Random): number => (random() + random() + random() - 1.5) * 2

/**
 * Halves go up, also below zero: -2.5 with 0 digits gives -2.
 */
export const round = (value: number, digits = 2): number => Math.round(value * 10 ** digits) / 10 ** digits

export const sum = (values: readonly number[]): number => values.reduce((total, value) => total + value, 0)
