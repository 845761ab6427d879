import { INSTRUMENTS, instrumentOf } from './instruments'
import type { WorldState } from './state'
import { DAY_MS, dayStart } from './time'

/** Wavelengths of the price noise, from a minute to a month. */
const WAVELENGTHS_MS = [60_000, 900_000, 10_800_000, DAY_MS, 5 * DAY_MS, 30 * DAY_MS]
/** The relative price change that each wavelength contributes. */
const AMPLITUDES = [0.0003, 0.0009, 0.003, 0.005, 0.008, 0.02]
const JITTER_MS = 1300

/** A repeatable pseudo-random number in [0, 1). */
export function seededRandom(seed: number, step: number): number {
  let bits = Math.imul(seed ^ 0x9e3779b9, 0x85ebca6b) ^ Math.imul(step, 0xc2b2ae35)
  bits = Math.imul(bits ^ (bits >>> 15), 0x2c1b3c6d)
  bits = Math.imul(bits ^ (bits >>> 13), 0x297a2d39)
  return ((bits ^ (bits >>> 16)) >>> 0) / 2 ** 32
}

function seedOf(text: string): number {
  let seed = 7
  for (let index = 0; index < text.length; index++) seed = (seed * 31 + text.charCodeAt(index)) | 0
  return seed
}

/** Continuous noise around zero that is exactly zero at position 0. */
function noise(seed: number, position: number): number {
  const step = Math.floor(position)
  const [from, to] = [seededRandom(seed, step), seededRandom(seed, step + 1)]
  return 2 * (from + (to - from) * (position - step) - seededRandom(seed, 0))
}

/** The price as a function of time, so that live quotes, past trades and curves agree without stored history. */
export function priceAt({ createdAt }: WorldState, symbol: string, time: number): number {
  const { price, tick, exchange } = instrumentOf(symbol)
  const [own, shared] = [seedOf(symbol), seedOf(exchange)]
  const age = time - createdAt
  const change = WAVELENGTHS_MS.reduce((total, wavelength, index) => {
    // Contracts of one exchange move together, which keeps spread positions calm.
    const move = 0.85 * noise(shared + index, age / wavelength) + 0.4 * noise(own + index, age / wavelength)
    return total + move * AMPLITUDES[index]
  }, 0)
  const jitter = noise(own - 1, age / JITTER_MS) * Math.max(1.2 * tick, price * 0.00005)
  return Number((Math.round((price * (1 + change) + jitter) / tick) * tick).toFixed(2))
}

export const settlementPrice = (state: WorldState, symbol: string) => priceAt(state, symbol, dayStart(state.day))

export function updateQuotes(state: WorldState, now: number): void {
  for (const { symbol } of INSTRUMENTS) state.prices[symbol] = priceAt(state, symbol, now)
}
