import { MINUTE } from './calendar'
import { toTick, type Instrument } from './instruments'
import { bell, randomFrom, round, sum } from './random'

export interface Figures {
  open: number
  high: number
  low: number
  close: number
  volume: number
  turnover: number
}

export type DayBar = Figures & { day: string }
/** `start` is when the minute begins, however its market stamps it. */
export type MinuteBar = Figures & { start: number }

export function combine(bars: readonly Figures[]): Figures {
  const total = { ...bars[0], volume: 0, turnover: 0 }
  for (const bar of bars) {
    total.high = Math.max(total.high, bar.high)
    total.low = Math.min(total.low, bar.low)
    total.volume += bar.volume
    total.turnover += bar.turnover
  }
  const { open, high, low, volume, turnover } = total
  return { open, high, low, close: bars[bars.length - 1].close, volume, turnover: round(turnover) }
}

/** Log prices whose drift changes slowly, so that trends exist for factors and strategies to find. */
function walk(seed: string, length: number, volatility: number): number[] {
  const random = randomFrom(seed)
  let drift = 0
  let level = 0
  return Array.from({ length }, () => {
    drift = drift * 0.985 + bell(random) * volatility * 0.015
    level += drift + bell(random) * volatility - level * 0.0015
    return level
  })
}

/** One bar for each day; the day at `anchor` closes at the instrument's list price. */
export function dayBars(instrument: Instrument, days: readonly string[], anchor: number): DayBar[] {
  const { market, symbol, price, volatility, dailyVolume, multiplier } = instrument
  const common = walk(market === 'etf' ? 'stock' : market, days.length, market === 'future' ? 0.004 : 0.008)
  const levels = walk(symbol, days.length, volatility).map((own, at) => own + common[at] + at * 0.00015)
  const random = randomFrom(`${symbol}/days`)
  const priceAt = (at: number) => price * Math.exp(levels[Math.max(0, at)] - levels[anchor])
  return days.map((day, at) => {
    const open = toTick(instrument, priceAt(at - 1) * (1 + bell(random) * volatility * 0.2))
    const close = toTick(instrument, priceAt(at))
    const high = toTick(instrument, Math.max(open, close) * (1.002 + random() * volatility * 0.7))
    const low = toTick(instrument, Math.min(open, close) * (0.998 - random() * volatility * 0.7))
    const volume = Math.round((dailyVolume * (0.5 + random() * 0.5 + Math.abs(close / open - 1) * 25)) / 100) * 100
    const turnover = round(((open + high + low + close) / 4) * volume * multiplier)
    return { day, open, high, low, close, volume, turnover }
  })
}

/** Minutes that add up to exactly this day. */
export function minuteBars(instrument: Instrument, day: DayBar, starts: readonly number[]): MinuteBar[] {
  const random = randomFrom(`${instrument.symbol}/${day.day}`)
  const count = starts.length
  const inRange = (price: number) => Math.min(day.high, Math.max(day.low, toTick(instrument, price)))
  const turns =
    day.close >= day.open ? [day.open, day.low, day.high, day.close] : [day.open, day.high, day.low, day.close]
  const places = [0, Math.floor(count * (0.05 + random() * 0.35)), Math.floor(count * (0.55 + random() * 0.4)), count]
  const step = (day.high - day.low) / Math.sqrt(count) / 2.2

  const prices = [day.open]
  for (let leg = 1; leg < turns.length; leg++) {
    let price = turns[leg - 1]
    for (let left = places[leg] - places[leg - 1]; left > 0; left--) {
      price += (turns[leg] - price) / left + (left > 1 ? bell(random) * step : 0)
      // Reflected at the day's extremes: cutting it off there would draw flat stretches.
      if (price > day.high) price = 2 * day.high - price
      else if (price < day.low) price = 2 * day.low - price
      prices.push(inRange(price))
    }
  }

  // Trading is busiest after the open and before the close.
  const weights = starts.map((_, at) => (0.4 + random()) * (1 + 6 * (at / count - 0.55) ** 2))
  const lot = instrument.market === 'future' ? 1 : 100
  const average = day.turnover / day.volume / instrument.multiplier
  const volumes = share(day.volume / lot, averaging(average, prices.slice(1), weights)).map((lots) => lots * lot)
  const cents = share(
    Math.round(day.turnover * 100),
    volumes.map((volume, at) => volume * prices[at + 1]),
  )
  const wick = () => random() * (instrument.tickSize * 1.5 + step * 0.6)
  return starts.map((start, at) => {
    const [open, close] = [prices[at], prices[at + 1]]
    const [high, low] = [inRange(Math.max(open, close) + wick()), inRange(Math.min(open, close) - wick())]
    return { start, open, high, low, close, volume: volumes[at], turnover: cents[at] / 100 }
  })
}

/** The weights, changed towards the higher or lower prices until the weighted prices have this average. */
function averaging(average: number, prices: number[], weights: number[]): number[] {
  const spread = Math.max(...prices) - Math.min(...prices) || 1
  let changed = weights
  for (let tilt = 0, step = 16; step > 1e-6; step /= 2) {
    changed = weights.map((weight, at) => weight * Math.exp((tilt * (prices[at] - average)) / spread))
    const excess = sum(changed.map((weight, at) => weight * (prices[at] - average)))
    tilt -= Math.sign(excess) * step
  }
  return changed
}

/** Whole parts in proportion to the weights, with nothing left over. */
function share(total: number, weights: number[]): number[] {
  const whole = sum(weights)
  let weight = 0
  let given = 0
  return weights.map((own) => {
    weight += own
    const part = Math.round((weight / whole) * total) - given
    given += part
    return part
  })
}

/** What has been traded of a minute by `time`: its price runs from the open over both extremes to the close. */
export function minuteSoFar(instrument: Instrument, bar: MinuteBar, time: number): MinuteBar {
  const part = (time - bar.start) / MINUTE
  if (part >= 1) return bar
  const turns =
    bar.close >= bar.open ? [bar.open, bar.low, bar.high, bar.close] : [bar.open, bar.high, bar.low, bar.close]
  const leg = Math.floor(part * 3)
  const close = toTick(instrument, turns[leg] + (turns[leg + 1] - turns[leg]) * (part * 3 - leg))
  const seen = [...turns.slice(0, leg + 1), close]
  const volume = Math.floor(bar.volume * part)
  const turnover = bar.volume ? (bar.turnover * volume) / bar.volume : 0
  const [high, low] = [Math.max(...seen), Math.min(...seen)]
  return tradedInRange(instrument, { ...bar, high, low, close, volume, turnover })
}

/** Nothing is traded at a price that the bar has not seen. */
export function tradedInRange(instrument: Instrument, bar: MinuteBar): MinuteBar {
  const [least, most] = [bar.low, bar.high].map((price) => price * bar.volume * instrument.multiplier)
  return { ...bar, turnover: round(Math.min(most, Math.max(least, bar.turnover))) }
}
