/*
 * Reduces an entry's mode, state and amounts to one labelled figure with an optional status.
 * `describeCharge` tries its cases from top to bottom and the first match wins, so trial runs and
 * waived entries are settled before any amount is compared. Amounts are compared as decimal text.
 * `finalAmount` decides what a finished entry cost and keeps "unknown" apart from zero.
 */
import { compareDecimalText } from '@/renderer/research/foundation/amounts/exact-decimal'
import type { ResearchLocale } from '@/renderer/research/foundation/i18n'
import type { BillingEntry } from './billing-api'
import { billingFormats } from './billing-formats'
import { isMinuteBilledSandbox } from './entry-kinds'

export interface ChargeLine {
  /** The label and the amount together. */
  main: string
  label: string
  amount: string
  status?: string
  /** False when the status needs no attention. */
  isOpen: boolean
}

const PENDING_STATES = ['pending', 'collecting', 'processing']

/**
 * Zero is not positive, and neither is an amount whose comparison gives anything but 1.
 */
const isPositive = (amount: unknown) => compareDecimalText(amount, '0') === 1

/** What an entry cost and how far it is settled. The order of the cases matters. */
export function describeCharge(entry: BillingEntry, locale: ResearchLocale): ChargeLine {
  const { t, credits } = billingFormats(locale)
  const { mode, state = '', amount, settled_amount: settled } = entry
  const byMinute = isMinuteBilledSandbox(entry)
  const isPending = PENDING_STATES.includes(state)
  // True strictly between zero and the amount due: 3 of 10 is partial, 10 of 10 is not.
  const isPartial = (paid: unknown) => isPositive(paid) && compareDecimalText(paid, amount) === -1

  const charged = t('本次扣费：', '本次扣費：', 'Charged: ')
  const notCharged = t('未扣费', '未扣費', 'Not charged')
  const pending = t('待结算', '待結算', 'Pending settlement')
  const review = t('待复核', '待覆核', 'Needs review')
  const unconfirmed = t('状态待确认', '狀態待確認', 'Status pending')
  const partial = `${t('部分扣费，应扣', '部分扣費，應扣', 'Partial; due')} ${credits(amount)}`

  function line(label: string, figure: string, status?: string): ChargeLine {
    // `isOpen` compares translated texts, so a line that needs no attention must be given
    // `notCharged` itself.
    return { main: label + figure, label, amount: figure, status, isOpen: status !== notCharged }
  }
  const estimated = (status: string) =>
    line(t('预计扣费：', '預計扣費：', 'Estimated charge: '), credits(amount), status)

  /** For an amount that has been charged while the entry is not settled. */
  function unsettledStatus(): string {
    // A partial payment is named first, even while the entry is pending, because that text also
    // states the amount due.
    if (isPartial(settled)) return partial
    if (isPending) return pending
    return state === 'needs_review' ? review : unconfirmed
  }

  // The mode goes before the state: a trial run would otherwise read as a real charge once its
  // state is settled.
  if (mode === 'off' || mode === 'shadow') return line(t('试算：', '試算：', 'Estimate: '), credits(amount), notCharged)
  // The figure is a literal zero, as `amount` may still hold what would have been due.
  if (state === 'no_charge' || state === 'released') return line(charged, credits('0'), notCharged)
  // A pending entry that has already paid something skips this case and reaches the "Charged" line
  // further down.
  if (isPending && !isPositive(settled)) return estimated(pending)
  if (state === 'settled' || (byMinute && state === 'stopped')) {
    const paid = finalAmount(entry)
    if (paid === null) return line(charged, '—', t('扣费信息未知', '扣費資訊未知', 'Charge unknown'))
    // A stopped sandbox gets no partial status, even if it paid less than the amount.
    return line(charged, credits(paid), state === 'settled' && isPartial(paid) ? partial : undefined)
  }
  // Money already taken outranks the states below, which would label the figure an estimate.
  if (isPositive(settled)) return line(t('已扣：', '已扣：', 'Charged: '), credits(settled), unsettledStatus())
  if (state === 'needs_review') return estimated(review)
  if (byMinute && state === 'active') return estimated(t('计费中', '計費中', 'Billing in progress'))
  if (byMinute && state === 'closing') return estimated(t('对账中', '對帳中', 'Reconciling'))
  if (amount == null) return line(t('扣费信息待确认', '扣費資訊待確認', 'Charge pending confirmation'), '')
  return estimated(unconfirmed)
}

/** A null `settled_amount` means unknown; without the field the amount due was charged, except for a sandbox. */
function finalAmount(entry: BillingEntry): string | null {
  // Testing for undefined lets an explicit null through as "unknown"; `??` would replace it with
  // the amount due.
  if (entry.settled_amount !== undefined) return entry.settled_amount
  if (isMinuteBilledSandbox(entry) || entry.category === 'sandbox') return null
  return entry.amount ?? null
}
