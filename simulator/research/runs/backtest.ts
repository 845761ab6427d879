/*
 * Simulates an account day by day over price histories and records its trades, dividends and
 * closings. For each day it may first re-rank the symbols by a factor, then credits dividends,
 * trades at the open on signals from earlier closes, and last values every holding at the close.
 * That closing's equity sets the budget of the next day, so the days must run in order. Holdings
 * carry the state from day to day, and a finished result can be cut back to an earlier day without
 * simulating again.
 */
import type { Draft } from '../assets/asset'
import { declaredParameters } from '../assets/source'
import { timeAt } from '../market/calendar'
import { findInstrument, indexOf, INSTRUMENTS, isOverseas, type Instrument } from '../market/instruments'
import type { Market } from '../market/market'
import type { DayBar } from '../market/prices'
import { hashOf, round, sum } from '../market/random'
import type { Value } from './live-run'
import { lookBack, periodOf, signalOf } from './signal'
import { mean } from './statistics'

const FUTURES_FEE = 0.0001
const FUTURES_MARGIN = 0.12
const ROTATION_DAYS = 20

export interface Trade {
  trade_id: string
  order_id: string
  day: string
  ts: string
  symbol: string
  side: 'buy' | 'sell'
  offset?: 'open' | 'close'
  price: number
  quantity: number
  commission: number
  remark: string
}

/** The account at the close of a day. */
interface Closing {
  day: string
  ts: string
  equity: number
  /**
   * The initial capital as if it had followed the index since the close before the first day: an
   * index up from 4,000 to 4,200 turns 1,000,000 into 1,050,000.
   */
  benchmark: number
  /**
   * Sums absolute values, so a short position adds to it instead of cancelling a long one.
   */
  marketValue: number
  /** Each instrument's profit so far, after fees and with dividends. */
  profits: number[]
}

export interface Backtest {
  draft: Draft
  settings: Value
  universe: Instrument[]
  closings: Closing[]
  trades: Trade[]
  dividends: { credit_date: string; symbol: string; quantity: number; per_share: number; amount: number }[]
  marginRate: number
}

interface Holding {
  instrument: Instrument
  bars: DayBar[]
  /**
   * Negative while the instrument is held short.
   */
  quantity: number
  /** All that was received for it less all that was paid. */
  cash: number
}

/**
 * Takes each quoted word in the code that names an instrument of the draft's market. Where none
 * does, the first six instruments of that market step in, so code without symbols still trades.
 */
function universeOf({ code, market }: Draft): Instrument[] {
  const named = [...code.matchAll(/['"]([\w.]+)['"]/g)].flatMap(([, symbol]) => findInstrument(symbol) ?? [])
  const own = [...new Set(named)].filter((instrument) => instrument.market === market)
  return own.length > 0 ? own : INSTRUMENTS[market].slice(0, 6)
}

/**
 * Stands in for running a strategy's code: two moving averages over the symbols that it names decide at each close,
 * and the next open trades. A bound factor narrows the choice to its better half once a month.
 */
export function backtest(market: Market, draft: Draft, factor?: Draft): Backtest {
  const settings = draft.parameters.backtest as Value
  const [capital, slippage] = [Number(settings.init_balance), Number(settings.slippage)]
  const isFuture = draft.market === 'future'
  const feeRate = Number(settings.commission_rate) * (isFuture ? FUTURES_FEE : 1)
  // Windows declared in the code win. Otherwise the fast one derives from the code's hash, so it
  // stays the same until the code changes: a remainder of 3 gives 8 days.
  const { fast = 5 + (hashOf(draft.code) % 11), slow = 40 } = declaredParameters(draft.code)
  const universe = universeOf(draft)
  // Places are positions in the histories. One place serves all instruments and the index alike,
  // so their histories must line up day by day, and the bar before the first place must exist.
  const { places, days } = periodOf(market, universe[0], settings.period_start, settings.period_end)
  const index = market.history(indexOf(draft.market, String(settings.standard_symbol)))
  const holdings = universe.map((instrument): Holding => ({
    instrument,
    bars: market.history(instrument),
    quantity: 0,
    cash: 0,
  }))
  const marginRate = isFuture ? FUTURES_MARGIN * (Number(settings.margin_rate) || 1) : 0
  const result: Backtest = { draft, settings, universe, closings: [], trades: [], dividends: [], marginRate }
  const timeOf = (day: string, minute: number) => new Date(timeAt(draft.market, day, minute)).toISOString()
  const remarks = isOverseas(draft.market)
    ? { open: '趨勢確認', close: '訊號消失' }
    : { open: '趋势确认', close: '信号消失' }

  // Carries out one signed change, positive for a purchase, and books it in the holding and the
  // result together. Selling 200 at 10 with a fee of 0.6 adds 1,999.4 to the cash, buying them
  // takes away 2,000.6.
  const trade = (holding: Holding, at: number, change: number, offset: 'open' | 'close') => {
    const { symbol, multiplier } = holding.instrument
    const { day, open } = holding.bars[at]
    // Slippage works against the account on both sides: with 0.001 an open of 10 is bought at
    // 10.01 and sold at 9.99.
    const price = round(open * (1 + Math.sign(change) * slippage), 3)
    const commission = round(Math.abs(change) * price * multiplier * feeRate)
    holding.quantity += change
    holding.cash -= change * price * multiplier + commission
    const number = String(result.trades.length + 1).padStart(6, '0')
    result.trades.push({
      trade_id: `T${number}`,
      order_id: `O${number}`,
      day,
      ts: timeOf(day, 570),
      symbol,
      side: change > 0 ? 'buy' : 'sell',
      ...(isFuture && { offset }),
      price,
      quantity: Math.abs(change),
      commission,
      remark: remarks[offset],
    })
  }

  const signal = factor && signalOf(factor)
  let allowed = holdings
  for (const [count, at] of places.entries()) {
    const day = days[count]
    if (signal && count % ROTATION_DAYS === 0) {
      const direction = factor.parameters.factor_direction === -1 ? -1 : 1
      // Ranks by the signal of the day before, because the trades happen at today's open. A
      // direction of -1 puts the lowest values first.
      const best = holdings.toSorted((a, b) => direction * (signal(b.bars, at - 1) - signal(a.bars, at - 1)))
      // Rounding up keeps at least one holding, so the budget below is never divided by zero.
      allowed = best.slice(0, Math.ceil(best.length / 2))
    }
    // Each allowed holding gets an equal part of 95% of the last equity: 1,000,000 over six
    // holdings is about 158,333 apiece.
    const budget = ((result.closings.at(-1)?.equity ?? capital) * 0.95) / allowed.length
    for (const holding of holdings) {
      const { instrument, bars } = holding
      // Pays on the first trading day of July, to shares held from the day before. It has to come
      // before the trades below, or shares sold this morning would miss it and new ones would earn
      // it.
      if (
        draft.market === 'stock' &&
        holding.quantity > 0 &&
        day.slice(5, 7) === '07' &&
        bars[at - 1].day.slice(5, 7) === '06'
      ) {
        const per_share = round(bars[at].open * 0.012, 3)
        const amount = round(per_share * holding.quantity)
        holding.cash += amount
        result.dividends.push({
          credit_date: day,
          symbol: instrument.symbol,
          quantity: holding.quantity,
          per_share,
          amount,
        })
      }
      // The slice ends before today's bar, so the decision at the open doesn't know today's close.
      const average = (window: number) => mean(bars.slice(at - lookBack(window), at).map(({ close }) => close))
      const fallingSide = isFuture ? -1 : 0
      const trendSide = () => (average(fast) > average(slow) ? 1 : fallingSide)
      // A holding that the factor has ruled out wants no position. The loop runs over all
      // holdings, not just the allowed ones, so that such a position gets closed.
      const side = allowed.includes(holding) ? trendSide() : 0
      // While the direction stays the same nothing is traded, so a position keeps its size even
      // when the budget moves.
      if (side === Math.sign(holding.quantity)) continue
      if (holding.quantity !== 0) trade(holding, at, -holding.quantity, 'close')
      const lot = isFuture || draft.market === 'us' ? 1 : 100
      // Rounds down to whole lots: 158,333 at an open of 10 in lots of 100 gives 15,800 shares. If
      // the budget doesn't cover one lot the size is 0, nothing opens, and the next day tries
      // again.
      const size = Math.floor(budget / (bars[at].open * instrument.multiplier * lot)) * lot
      if (side !== 0 && size > 0) trade(holding, at, side * size, 'open')
    }

    const values = holdings.map(({ instrument, bars, quantity }) => quantity * bars[at].close * instrument.multiplier)
    // Cash already holds what was paid, so adding the present value leaves the profit: 200 bought
    // at 10 with a fee of 0.6 and now at 10.5 make -2,000.6 + 2,100 = 99.4.
    const profits = holdings.map(({ cash }, own) => round(cash + values[own]))
    result.closings.push({
      day,
      ts: timeOf(day, isOverseas(draft.market) ? 960 : 900),
      profits,
      equity: round(capital + sum(profits)),
      benchmark: round((capital * index[at].close) / index[places[0] - 1].close),
      marketValue: round(sum(values.map(Math.abs))),
    })
  }
  return result
}

/** The backtest as it stood after this share of its days. */
export function backtestUpTo(whole: Backtest, share: number): Backtest {
  // Rounds up, so any share above zero shows at least one day: a sixth of ten closings is two.
  const closings = whole.closings.slice(0, Math.ceil(whole.closings.length * share))
  const last = closings.at(-1)?.day ?? ''
  // Days compare as text, year first. Without closings the last day is empty text, which sorts
  // before every day and so lets no trade through.
  const trades = whole.trades.filter(({ day }) => day <= last)
  return { ...whole, closings, trades, dividends: whole.dividends.filter(({ credit_date }) => credit_date <= last) }
}
