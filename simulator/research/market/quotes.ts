/*
 * Turns an instrument's simulated bars into the answers clients get: a descriptive record, a full
 * snapshot and a feed tick. Both price views begin with latestOf, which settles the current day,
 * the day before and the time they speak for, so their prices agree. Futures gain contract,
 * settlement and open interest fields, while the snapshot of other instruments carries share
 * figures. Invented numbers come from generators seeded by symbol, or by symbol and time, so equal
 * input gives equal output.
 */
import { MINUTE, tradingDayAt, zoneOf } from './calendar'
import { contractOf, currencyOf, isOverseas, toTick, type Instrument } from './instruments'
import type { Market } from './market'
import type { DayBar } from './prices'
import { randomFrom, round, sum } from './random'

export function instrumentRecord(market: Market, instrument: Instrument) {
  const { symbol, name, exchange, product, multiplier, nightEnd } = instrument
  // The contract follows the current trading day. Without a product the spread below gets a falsy
  // value and adds no contract fields.
  const contract = contractOf(instrument, tradingDayAt(instrument.market, market.now()))
  return {
    market: instrument.market,
    symbol,
    name,
    exchange,
    currency: currencyOf(instrument.market),
    timezone: zoneOf(instrument.market),
    trading_hours: market.tradingHours(instrument),
    ...(product && {
      dominant_id: `${contract}.${exchange}`,
      trading_code: contract,
      underlying_symbol: product,
      contract_multiplier: multiplier,
      has_night_session: nightEnd !== undefined,
    }),
  }
}

/** The latest trading day as far as it has come, and the days before it. */
export function latestOf(market: Market, instrument: Instrument) {
  const days = market.days(instrument)
  // Callers read both days unchecked, so the market must supply at least two days, and at least
  // one minute bar for the latest.
  const [previous, today] = days.slice(-2)
  const lastMinute = market.minutes(instrument, today.day).at(-1)!
  // The time stops at the end of the last bar: if that starts at 14:59, any later call still
  // reports 15:00.
  return { days, previous, today, time: Math.min(market.now(), lastMinute.start + MINUTE) }
}

/**
 * Turnover contains the contract multiplier, so it is divided out again: 3,000,000 over 100 lots
 * with multiplier 10 gives 3,000. A day without volume takes its close, which avoids 0 / 0.
 */
const averageOf = (instrument: Instrument, { turnover, volume, close }: DayBar) =>
  volume ? turnover / volume / instrument.multiplier : close

export const settlementOf = (instrument: Instrument, bar: DayBar): number =>
  toTick(instrument, averageOf(instrument, bar))

/**
 * Grows with the close, so it changes from day to day without being stored. With a daily volume of
 * 1,000 and a base price of 100, a close of 110 gives 1,000 * 1.56 = 1,560.
 */
const openInterestOf = ({ dailyVolume, price }: Instrument, { close }: DayBar) =>
  Math.round(dailyVolume * (0.9 + (0.6 * close) / price))

export function snapshotOf(market: Market, instrument: Instrument) {
  const { days, previous, today, time } = latestOf(market, instrument)
  const { open, high, low, close, volume } = today
  const isFuture = instrument.market === 'future'
  // Changes, amplitude and price limits all start from this value: the previous settlement for
  // futures, the previous close for the rest.
  const reference = isFuture ? settlementOf(instrument, previous) : previous.close
  // The five days before today, which is left out because it may be unfinished. The fixed divisor
  // needs at least six days of history.
  const usualVolume = sum(days.slice(-6, -1).map((day) => day.volume)) / 5
  const average = round(averageOf(instrument, today), 3)
  return {
    ...instrumentRecord(market, instrument),
    trading_date: today.day,
    as_of: time,
    source: 'simulator',
    last_price: close,
    prev_close: previous.close,
    open,
    high,
    low,
    volume,
    amount: today.turnover,
    change: round(close - reference, 3),
    change_pct: round((close / reference - 1) * 100, 4),
    amplitude: round(((high - low) / reference) * 100, 4),
    average_price: average,
    vwap: average,
    average_volume_5d: usualVolume,
    volume_ratio: round(volume / usualVolume),
    ...(!isOverseas(instrument.market) && {
      limit_up: toTick(instrument, reference * 1.1),
      limit_down: toTick(instrument, reference * 0.9),
    }),
    ...(isFuture
      ? {
          previous_settlement: reference,
          settlement: market.isOpen(instrument) ? null : settlementOf(instrument, today),
          open_interest: openInterestOf(instrument, today),
          open_interest_change: openInterestOf(instrument, today) - openInterestOf(instrument, previous),
        }
      : shareFigures(instrument, today)),
  }
}

/**
 * The seed is the symbol alone, so shares and book figures stay constant while the ratios move
 * with the close. The order of the draws matters: one inserted earlier changes every figure after
 * it.
 */
export function shareFigures({ symbol, market, dailyVolume, price }: Instrument, { close, volume }: DayBar) {
  const random = randomFrom(`${symbol}/books`)
  // Between 40 and 100 usual daily volumes. At 40, the float is 35.2 of them, so a usual day turns
  // over about 2.84 percent.
  const total = Math.round(dailyVolume * (40 + random() * 60))
  const [float, free] = [Math.round(total * 0.88), Math.round(total * 0.54)]
  // Taken from the base price, not the close. When the two are equal, close / earnings lies
  // between 11 and 41 and close / book between 1.2 and 4.2.
  const [earnings, book, dividend] = [
    price / (11 + random() * 30),
    price / (1.2 + random() * 3),
    price * random() * 0.04,
  ]
  return {
    total_shares: total,
    float_shares: float,
    free_float_shares: free,
    total_market_cap: round(total * close),
    float_market_cap: round(float * close),
    free_float_market_cap: round(free * close),
    turnover: round((volume / float) * 100, 4),
    real_turnover_rate: round((volume / free) * 100, 4),
    ...(market !== 'etf' && {
      pe_ttm: round(close / earnings),
      pe_static: round((close / earnings) * 1.08),
      pb: round(close / book),
      ps_ttm: round(close / earnings / 7),
      eps_ttm: round(earnings),
      bps: round(book),
      roe_ttm: round((earnings / book) * 100),
      dividend_ttm: round(dividend),
      dividend_yield_ttm: round((dividend / close) * 100),
    }),
  }
}

/** The message of the instrument's feed. In a domestic one `volume` is the day's, in an overseas one the last trade's. */
export function tickOf(market: Market, instrument: Instrument) {
  const { previous, today, time } = latestOf(market, instrument)
  const { open, high, low, close } = today
  // Seeding with the time keeps the book unchanged for repeated calls at the same moment, and so
  // after the day's last bar has ended.
  const random = randomFrom(`${instrument.symbol}/${time}`)
  // Squaring favours small sizes: a draw of 0.5 gives 225, not 450. Outside futures this is
  // multiplied to 22,500.
  const size = () => Math.ceil(random() ** 2 * 900) * (instrument.market === 'future' ? 1 : 100)
  // The last price is thus either the best bid or, one tick higher, the best ask.
  const bid = close - (random() < 0.5 ? 0 : instrument.tickSize)
  // With a close of 10.00, a tick of 0.01 and a bid of 9.99, asks run from 10.00 to 10.04 and bids
  // from 9.99 down to 9.95.
  const book = [1, 2, 3, 4, 5].flatMap((level) => [
    [`ask${level}`, toTick(instrument, bid + level * instrument.tickSize)],
    [`askVol${level}`, size()],
    [`bid${level}`, toTick(instrument, bid - (level - 1) * instrument.tickSize)],
    [`bidVol${level}`, size()],
  ])
  const common = {
    symbol: instrument.symbol,
    tickTime: time,
    lastPrice: close,
    preClose: previous.close,
    open,
    high,
    low,
    ...(Object.fromEntries(book) as Record<string, number>),
  }
  if (isOverseas(instrument.market)) {
    const day = { totalVolume: today.volume, cumulativeAmount: today.turnover }
    return { ...common, ...day, market: instrument.market, volume: size() }
  }
  const contract = instrument.product && contractOf(instrument, tradingDayAt('future', market.now()))
  // The contract fields are spread last so that their symbol, such as contract.exchange, replaces
  // the plain one from the common part.
  return {
    ...common,
    volume: today.volume,
    amount: today.turnover,
    tradeVolume: size(),
    tradingDate: today.day.replaceAll('-', ''),
    ...(contract && {
      symbol: `${contract}.${instrument.exchange}`,
      tradingCode: contract,
      preSettlement: settlementOf(instrument, previous),
      openInterest: openInterestOf(instrument, today),
    }),
  }
}
