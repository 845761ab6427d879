/*
 * Turns a user's charges into the figures of the activity pages. Both exported functions group the
 * charges by Shanghai calendar day through pastYear, then derive totals, peaks and streaks from
 * arrays with one value per day. Index 0 is the oldest day and index 364 is today, and the dates
 * line up with every daily array. Amounts stay in whole units while they are summed and become
 * decimal text only in the result.
 */
import { MODELS } from '../models'
import { billingDay, credits, DAY_MS, sum } from './amounts'
import { categoryOf, type Charge } from './ledger'

const TIMEZONE = 'Asia/Shanghai'
/**
 * Charges in other states, such as "settled", "no_charge" or "released", do not count as pending.
 */
const PENDING_STATES = ['pending', 'collecting', 'processing', 'needs_review']

type Measure = (charge: Charge) => number
const settled: Measure = (charge) => charge.settled
const tokens: Measure = ({ stats }) => stats?.tokens ?? 0
const runs: Measure = ({ stats }) => stats?.runs ?? 0

/** The last 365 days, oldest first, each with its charges. */
function pastYear(charges: Charge[]) {
  const dates = Array.from({ length: 365 }, (_, index) => billingDay(Date.now() - (364 - index) * DAY_MS))
  const byDate = new Map(dates.map((date) => [date, [] as Charge[]]))
  // A charge from outside the 365 days finds no list and is dropped here.
  for (const charge of charges) byDate.get(billingDay(charge.createdAt))?.push(charge)
  return {
    dates,
    charges: [...byDate.values()].flat(),
    // Days without charges give 0, so the result has 365 values whatever the measure.
    daily: (measure: Measure) => [...byDate.values()].map((ofDay) => sum(ofDay.map(measure))),
    range: { start_date: dates[0], end_date: dates[364], timezone: TIMEZONE },
  }
}

export function usageActivity(all: Charge[]) {
  const { dates, charges, daily, range } = pastYear(all)
  const [spent, used] = [daily(settled), daily(tokens)]
  const chats = charges.filter(({ kind }) => kind === 'conversation')
  // Each day becomes a character and the free days split the text: amounts 0, 5, 3, 0, 2 give " xx
  // x", thus "", "xx" and "x", a longest streak of 2 and a current one of 1. If nothing was spent
  // today, the last piece is empty and the current streak is 0.
  const streaks = spent
    .map((amount) => (amount > 0 ? 'x' : ' '))
    .join('')
    .split(' ')
  const model = mostUsed(chats.map(({ details }) => details.model_id as string))
  return {
    ...range,
    missing_usage_runs: 0,
    pending_compute_runs: charges.filter(({ state }) => PENDING_STATES.includes(state)).length,
    summary_status: 'ready',
    updated_at: new Date().toISOString(),
    days: dates.map((date, index) => ({ date, tokens: used[index], compute: credits(spent[index]) })),
    insights: {
      total_runs: chats.length,
      active_days: spent.filter(Boolean).length,
      total_tokens: sum(used),
      peak_daily_tokens: Math.max(...used),
      total_compute: credits(sum(spent)),
      peak_daily_compute: credits(Math.max(...spent)),
      longest_streak: Math.max(...streaks.map(({ length }) => length)),
      current_streak: streaks.at(-1)!.length,
      most_used_model: model && { ...model, name: MODELS.find(({ id }) => id === model.id)?.name ?? model.id },
      most_used_thinking: mostUsed(chats.map(({ stats }) => stats?.thinking)),
      web_search_count: sum(chats.map(({ details }) => details.search_count as number)),
      research_compute: { factor: researchSpend(all, 'factor'), strategy: researchSpend(all, 'strategy') },
    },
  }
}

const ofAsset = (charges: Charge[], asset: string) => charges.filter((one) => categoryOf(one) === `${asset}_backtest`)

/**
 * Needs the charges of all time, because the lifetime sum also covers those that pastYear drops.
 */
function researchSpend(all: Charge[], asset: string) {
  const charges = ofAsset(all, asset)
  const spent = pastYear(charges).daily(settled)
  return {
    compute_lifetime: credits(sum(charges.map(settled))),
    compute_last_365_days: credits(sum(spent)),
    compute_last_7_days: credits(sum(spent.slice(-7))),
  }
}

function mostUsed(choices: (string | null | undefined)[]) {
  const counts = new Map<string, number>()
  for (const id of choices) if (id) counts.set(id, (counts.get(id) ?? 0) + 1)
  if (counts.size === 0) return null
  // The sort is stable, so in a tie the choice that was seen first wins.
  const [id, count] = [...counts].sort((a, b) => b[1] - a[1])[0]
  // Missing choices are not counted but stay in the divisor: "a", "a", null, "b" gives "a" 2 of 4,
  // or 50. The rounding keeps one decimal, so 1 of 3 gives 33.3.
  return { id, count, percentage: Math.round((count / choices.length) * 1000) / 10 }
}

export function runActivity(all: Charge[], asset: string, versionsCreated: number) {
  const { dates, charges, daily, range } = pastYear(ofAsset(all, asset))
  // Adds up stats.runs, so one charge can stand for several runs.
  const counts = daily(runs)
  // Without active days the average below is 0 rather than a division by zero. If several days
  // share the peak, the latest is reported.
  const [total, peak, activeDays] = [sum(counts), Math.max(...counts), counts.filter(Boolean).length]
  // Charges without a return vanish here, while a return of 0 is kept.
  const returns = charges.flatMap(({ stats }) => stats?.totalReturn ?? [])
  const peaks = charges.map(({ details }) => details.peak_rss_bytes as number)
  return {
    ...range,
    days: dates.map((date, index) => ({ date, runs: counts[index] })),
    insights: {
      total_runs: total,
      active_days: activeDays,
      peak_daily_runs: peak,
      peak_daily_runs_date: peak > 0 ? dates[counts.lastIndexOf(peak)] : null,
      runs_today: counts[364],
      runs_last_7_days: sum(counts.slice(-7)),
      runs_last_30_days: sum(counts.slice(-30)),
      positive_return_runs: returns.filter((value) => value > 0).length,
      versions_created: versionsCreated,
      average_runs_on_active_days: activeDays && total / activeDays,
      max_total_return: returns.length > 0 ? Math.max(...returns) : null,
      max_peak_rss_bytes: peaks.length > 0 ? Math.max(...peaks) : null,
      avg_peak_rss_bytes: peaks.length > 0 ? sum(peaks) / peaks.length : null,
    },
  }
}
