import type { Draft } from '../assets/asset'
import { declaredParameters } from '../assets/source'
import { dayAt } from '../market/calendar'
import type { Instrument } from '../market/instruments'
import type { Market } from '../market/market'
import type { DayBar } from '../market/prices'
import { hashOf } from '../market/random'
import { RunFailure } from './statistics'

/** Days of history before a run's first day, and so the longest look back. */
const WARM_UP = 260

export const lookBack = (days: number): number => Math.min(WARM_UP - 10, Math.max(1, Math.round(days)))

/** Where the finished days of a period lie in the histories of an instrument's market. */
export function periodOf(market: Market, instrument: Instrument, from: unknown, to: unknown) {
  const today = dayAt(instrument.market, market.now())
  const history = market.history(instrument)
  const places = history.flatMap(({ day }, at) =>
    at >= WARM_UP && day >= String(from) && day <= String(to) && day < today ? [at] : [],
  )
  if (places.length === 0) throw new RunFailure('所选区间内没有可用的行情数据。')
  return { places, days: places.map((at) => history[at].day) }
}

/**
 * Stands in for running a factor's code: momentum over the window that the code names, blurred by the rest of its
 * text, so that any edit changes the result a little.
 */
export function signalOf({ code }: Draft): (history: DayBar[], at: number) => number {
  const numbers = [...code.matchAll(/(?<![\w.])\d+(?![\w.])/g)].map(Number).filter((value) => value < WARM_UP)
  const window = lookBack(declaredParameters(code).window ?? Math.max(5, ...numbers))
  const phase = hashOf(code) % 1000
  return (history, at) => {
    const blur = Math.sin(phase + history[0].volume + at / 9) * 0.012 * Math.sqrt(window)
    return history[at].close / history[at - window].close - 1 + blur
  }
}
