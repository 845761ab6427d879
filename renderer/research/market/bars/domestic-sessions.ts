import type { MarketInstrument } from '../api/records'
import { dateOf, DAY, DOMESTIC_OFFSET, MINUTE, minuteOfDay, startOfDay, startOfMinute } from '../feeds/market-time'
import type { MarketQuote } from '../feeds/quote'

/** Minutes of the day in UTC+8. A session whose end is below its start runs over midnight. */
export interface TradingSession {
  start: number
  end: number
}

const FUTURES_HOURS = '21:00-02:30,09:00-10:15,10:30-11:30,13:30-15:00'
const SHARES_HOURS = '09:30-11:30,13:00-15:00'
const NIGHT_TRADING_START = 20 * 60 + 45
const MINUTES_PER_DAY = 1440

export const domesticMinute = (timestamp: number): number => minuteOfDay(timestamp + DOMESTIC_OFFSET)

/** The trading date as a wall time. Night trading in futures belongs to the next weekday. */
export function tradingDayOf(timestamp: number, market: string): number {
  const calendarDay = startOfDay(timestamp + DOMESTIC_OFFSET)
  if (market !== 'future') return calendarDay
  const day = calendarDay + (domesticMinute(timestamp) >= NIGHT_TRADING_START ? DAY : 0)
  const weekday = new Date(day).getUTCDay()
  if (weekday === 6) return day + 2 * DAY
  return weekday === 0 ? day + DAY : day
}

export const tradingDateOf = (timestamp: number, market: string): string => dateOf(tradingDayOf(timestamp, market))

export const quoteTradingDate = (quote: MarketQuote, market: string): string =>
  quote.tradingDate
    ? quote.tradingDate.replace(/^(\d{4})(\d\d)(\d\d)$/, '$1-$2-$3')
    : tradingDateOf(quote.timestamp, market)

const parseSessions = (hours?: string | null): TradingSession[] =>
  [...(hours ?? '').matchAll(/(\d{1,2}):(\d\d)\s*-\s*(\d{1,2}):(\d\d)/g)]
    .map((match) => match.slice(1).map(Number))
    .map(([startHour, startMinute, endHour, endMinute]) => ({
      start: startHour * 60 + startMinute,
      end: endHour * 60 + endMinute,
    }))

export function tradingSessions(market: string, hours?: string | null): TradingSession[] {
  const sessions = parseSessions(hours)
  return sessions.length ? sessions : parseSessions(market === 'future' ? FUTURES_HOURS : SHARES_HOURS)
}

/** Between the sessions and around them. A future that tells no hours may trade at any time. */
export function isOutsideSessions(timestamp: number, market: string, hours?: string | null): boolean {
  if (market === 'future' && !parseSessions(hours).length) return false
  const minute = domesticMinute(timestamp)
  return !tradingSessions(market, hours).some(({ start, end }) =>
    end < start ? minute >= start || minute <= end : minute >= start && minute <= end,
  )
}

/**
 * Bars are stamped at their end; ticks in the minute at which a session ends join its last bar. The auction before the
 * first session of a day or a night joins that session's first bar. Other ticks outside the sessions have no bar of
 * their own.
 */
export function minuteBarTime(timestamp: number, market: string, hours?: string | null): number | undefined {
  const sessions = tradingSessions(market, hours)
  const minute = domesticMinute(timestamp)
  if (sessions.some(({ end }) => end === minute)) return startOfMinute(timestamp)
  if (!isOutsideSessions(timestamp, market, hours)) return startOfMinute(timestamp) + MINUTE
  const firstStart = Math.min(...sessions.map(({ start }) => start))
  const isNight = market === 'future' && minute >= NIGHT_TRADING_START
  const opening = sessions.find(({ start }) => minute < start && (isNight || start === firstStart))
  return opening && startOfMinute(timestamp) + (opening.start - minute + 1) * MINUTE
}

function sessionEndAt(minute: number, sessions: TradingSession[]): number {
  const session = sessions.find(({ start, end }) =>
    end < start ? minute > start || minute <= end : minute > start && minute <= end,
  )
  if (!session) return MINUTES_PER_DAY
  return session.end + (session.end < session.start && minute > session.start ? MINUTES_PER_DAY : 0)
}

/** The stamp of the bucket that holds a minute bar. Callers with many bars pass the parsed sessions. */
export function bucketBarTimestamp(
  timestamp: number,
  period: string,
  market: string,
  instrument?: Pick<MarketInstrument, 'trading_hours'>,
  sessions = tradingSessions(market, instrument?.trading_hours),
): number {
  if (period === 'intraday' || period === '1m') return timestamp
  if (period === '1d') return tradingDayOf(timestamp, market) - DOMESTIC_OFFSET
  const span = parseInt(period)
  const minute = domesticMinute(timestamp)
  const bucketMinute = Math.min(Math.ceil(minute / span) * span, sessionEndAt(minute, sessions))
  return startOfMinute(timestamp) + (bucketMinute - minute) * MINUTE
}
