import { addDays, MINUTE, minuteOfDay, sessionsOf, timeAt, weekday } from './calendar'
import { isOverseas, type Instrument } from './instruments'
import type { Market } from './market'
import { combine, type DayBar, type Figures, type MinuteBar } from './prices'

export type Bar = Figures & { timestamp: number; period_days?: Bar[] }

const MINUTES_OF: Record<string, number> = { '1m': 1, '5m': 5, '15m': 15, '60m': 60 }
/** The day on which the bar of a daily or longer period begins. */
const FIRST_DAY_OF: Record<string, (day: string) => string> = {
  '1d': (day) => day,
  '1w': (day) => addDays(day, -((weekday(day) + 6) % 7)),
  '1M': (day) => `${day.slice(0, 8)}01`,
}

export const PERIODS = [...Object.keys(MINUTES_OF), ...Object.keys(FIRST_DAY_OF)]

export function groupBy<Item, Key>(items: readonly Item[], keyOf: (item: Item) => Key): [Key, Item[]][] {
  const groups = new Map<Key, Item[]>()
  for (const item of items) {
    const key = keyOf(item)
    if (!groups.has(key)) groups.set(key, [])
    groups.get(key)!.push(item)
  }
  return [...groups]
}

export const dailyBar = ({ market }: Instrument, { day, ...figures }: DayBar): Bar => ({
  timestamp: timeAt(market, day),
  ...figures,
})

/** Overseas bars are stamped at their start; domestic ones at their end, which is never after their session's. */
export function minutePeriodBars(market: Market, instrument: Instrument, day: string, size: number): Bar[] {
  const sessions = sessionsOf(instrument, day)
  const stampOf = ({ start }: MinuteBar) => {
    const bucket = start - (minuteOfDay(instrument.market, start) % size) * MINUTE
    if (isOverseas(instrument.market)) return bucket
    const session = sessions.find(({ from, to }) => from <= start && start < to)
    return Math.min(bucket + size * MINUTE, session?.to ?? Infinity)
  }
  return groupBy(market.minutes(instrument, day), stampOf).map(([timestamp, bars]) => ({ timestamp, ...combine(bars) }))
}

interface Wanted {
  /** No trading day after this one. */
  lastDay?: string
  before?: number
  /** Tells when bars far enough back have been gathered; minute bars are made day by day. */
  isEnough(bars: Bar[]): boolean
}

/** Bars of a period, oldest first. */
export function periodBars(market: Market, instrument: Instrument, period: string, wanted: Wanted): Bar[] {
  const { lastDay, before = Infinity } = wanted
  const days = market.days(instrument).filter(({ day }) => !lastDay || day <= lastDay)
  const isEarlier = ({ timestamp }: Bar) => timestamp < before

  if (Object.hasOwn(FIRST_DAY_OF, period)) {
    const groups = groupBy(days, ({ day }) => FIRST_DAY_OF[period](day))
    const bars = groups.map(([day, own]): Bar => dailyBar(instrument, { day, ...combine(own) }))
    const current = groups.at(-1)?.[1]
    if (current && period !== '1d') bars.at(-1)!.period_days = current.map((day) => dailyBar(instrument, day))
    return bars.filter(isEarlier)
  }

  let bars: Bar[] = []
  for (const { day } of days.reverse()) {
    // A night session begins up to three days before its trading day.
    if (timeAt(instrument.market, addDays(day, -3)) >= before) continue
    bars = [...minutePeriodBars(market, instrument, day, MINUTES_OF[period]).filter(isEarlier), ...bars]
    if (wanted.isEnough(bars)) break
  }
  return bars
}
