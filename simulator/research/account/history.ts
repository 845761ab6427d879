/*
 * Invents 400 days of charges for one account, from 400 days ago up to yesterday. Each active day
 * gets one roll function, keyed by the day's index, which is passed down through the helpers for
 * that day. The helpers turn its draws into chat or run inputs, and the charge builders work out
 * the charges from those. The order of the roll calls matters: a call added or moved changes what
 * the later draws are used for.
 */
import { figuresFor } from '../samples/figures'
import { MODELS } from '../models'
import { sandboxCharge } from '../workspace/sandbox'
import { billingDay, DAY_MS } from './amounts'
import { conversationCharge, researchCharge, type BilledRequest } from './charges'
import type { Charge } from './ledger'

/** A little over a year, so that lifetime figures differ from those of the past year. */
const DAYS = 400

type Roll = ReturnType<typeof figuresFor>

/** Made-up charges up to yesterday: busy on weekdays, and busier as the year goes on. */
export function pastCharges(currency: string): Charge[] {
  return Array.from({ length: DAYS }, (_, index) => {
    // Index 0 lies 400 days back and index 399 one day back, so today gets no charges.
    const day = billingDay(Date.now() - (DAYS - index) * DAY_MS)
    const roll = figuresFor(`charges of day ${index * 7919}`)
    // Sunday is 0 and Saturday is 6, so both leave a remainder of 0.
    const isWeekend = new Date(day).getUTCDay() % 6 === 0
    // Yesterday is active whatever the dice say, so the history has no gap at its end.
    const isActive = index === DAYS - 1 || roll(0, 1) < (isWeekend ? 0.15 : 0.86)
    return isActive ? chargesOfDay(day, roll, 2 + (index / DAYS) * 7, currency) : []
  }).flat()
}

function chargesOfDay(day: string, roll: Roll, intensity: number, currency: string): Charge[] {
  const morning = Date.parse(`${day}T09:00:00+08:00`)
  const count = Math.ceil(roll(0.3, intensity))
  const charges = Array.from({ length: count }, (_, index) => {
    // Each charge has its own hour after 09:00 and uses at most 0.9 of it, so creation times rise
    // with the index: index 2 falls between 11:00 and 11:54.
    const entry = { id: `charge-${day}-${index}`, createdAt: morning + Math.round((index + roll(0, 0.9)) * 3_600_000) }
    return roll(0, 1) < 0.6 ? chatCharge(entry, roll, currency) : runCharge(entry, roll)
  })
  const activeMs = Math.round(count * roll(40_000, 140_000))
  return [...charges, sandboxCharge(morning, activeMs, activeMs + 300_000, true)]
}

function chatCharge(entry: Pick<Charge, 'id' | 'createdAt'>, roll: Roll, currency: string): Charge {
  const whole = (low: number, high: number) => Math.round(roll(low, high))
  const requests = Array.from({ length: whole(2, 9) }, (_, index): BilledRequest => {
    // The cached part grows with the conversation: 0 for the first request, 9000 for the second,
    // 18,000 for the third.
    const usage = { input: whole(4000, 22_000), cacheRead: index * 9000, cacheWrite: 0, output: whole(300, 1800) }
    return { kind: 'model', usage }
  })
  // The search and the fetch go in after the first model request, as if that one had asked for
  // them.
  if (roll(0, 1) < 0.3) requests.splice(1, 0, { kind: 'search' }, { kind: 'fetch', failed: roll(0, 1) < 0.2 })
  const modelId = MODELS[roll(0, 1) < 0.8 ? 0 : 1].id
  return conversationCharge({ ...entry, modelId, thinking: roll(0, 1) < 0.6 ? 'medium' : 'high', currency, requests })
}

/**
 * Of evenly spread draws, 3% end as platform failures, 5% as user failures and 3% as cancelled;
 * from 0.11 upwards there is no failure.
 */
function failureFor(luck: number) {
  if (luck < 0.03) return 'platform'
  if (luck < 0.08) return 'user'
  return luck < 0.11 ? 'cancelled' : undefined
}

function runCharge(entry: Pick<Charge, 'id' | 'createdAt'>, roll: Roll): Charge {
  // One draw decides both failure and candidates. Failures need less than 0.11 and candidates more
  // than 0.95, so a run with candidates never fails here.
  const luck = roll(0, 1)
  const failure = failureFor(luck)
  return researchCharge({
    ...entry,
    asset: roll(0, 1) < 0.42 ? 'factor' : 'strategy',
    runtimeMs: Math.round(roll(20_000, 130_000)),
    peakBytes: Math.round(roll(0.6, 2.4) * 2 ** 30),
    totalReturn: failure ? undefined : Number(roll(-0.2, 0.55).toFixed(4)),
    failure,
    candidates: luck > 0.95 ? 6 : undefined,
    validates: true,
  })
}
