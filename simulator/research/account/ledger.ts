import { missing } from '../refusal'
import { billingDay, credits, sum, unitsOf } from './amounts'

/** The billing category and the notification category of each kind of charge. */
const KINDS = {
  conversation: ['conversation', 'conversation'],
  sandbox: ['sandbox', 'sandbox'],
  factor_backtest: ['factor_backtest', 'factor_analysis'],
  strategy_backtest: ['strategy_backtest', 'strategy_backtest'],
  factor_parameter_tuning: ['factor_backtest', 'factor_tuning'],
  strategy_parameter_tuning: ['strategy_backtest', 'strategy_tuning'],
}

export interface Charge {
  id: string
  kind: keyof typeof KINDS
  createdAt: number
  mode?: 'off' | 'shadow' | 'enforced'
  state: string
  /** Due and actually taken, in units. */
  amount: number
  settled: number
  /** The other fields of the billing entry, as they are sent. */
  details: Record<string, unknown>
  /** What the activity statistics count. */
  stats?: { tokens?: number; thinking?: string | null; runs?: number; totalReturn?: number }
}

interface Notice {
  id: string
  sequence: number
  charge: Charge
  read_at: string | null
}

const WELCOME_BALANCE = unitsOf(100)
const DEMO_BALANCE = unitsOf(1284.5)

export const categoryOf = ({ kind }: Charge) => KINDS[kind][0]
const isFinal = ({ state, settled }: Charge) => settled > 0 && (state === 'settled' || state === 'stopped')

/** One user's charges. The balance, the notifications and the activity statistics all follow from them. */
export class Ledger {
  private readonly byId = new Map<string, Charge>()
  private readonly notices = new Map<string, Notice>()
  /** All that the user has ever bought or been given. */
  private received = WELCOME_BALANCE

  /** Replaces an earlier state of the same charge. A settled charge notifies the user once. */
  record(charge: Charge): void {
    this.byId.set(charge.id, charge)
    if (!isFinal(charge) || this.notices.has(charge.id)) return
    this.notices.set(charge.id, { id: charge.id, sequence: this.notices.size + 1, charge, read_at: null })
  }

  /** Declares everything so far to be history: paid for, and read except for the latest few. */
  open(unread: number): void {
    this.received = DEMO_BALANCE + this.paid
    const notices = [...this.notices.values()].sort((a, b) => a.charge.createdAt - b.charge.createdAt)
    notices.forEach((notice, index) => {
      notice.sequence = index + 1
      if (index < notices.length - unread) notice.read_at = new Date(notice.charge.createdAt).toISOString()
    })
  }

  /** In units. */
  get balance(): number {
    return this.received - this.paid
  }

  /** Newest first. */
  get charges(): Charge[] {
    return [...this.byId.values()].reverse().sort((a, b) => b.createdAt - a.createdAt)
  }

  filter(category = 'all', from = '0', to = '9'): Charge[] {
    return this.charges.filter((charge) => {
      const day = billingDay(charge.createdAt)
      return (category === 'all' || categoryOf(charge) === category) && day >= from && day <= to
    })
  }

  find(id: string): Charge {
    const charge = this.byId.get(id)
    if (!charge) throw missing('not_found')
    return charge
  }

  /** Newest first. */
  get notifications(): Notice[] {
    return [...this.notices.values()].sort((a, b) => b.sequence - a.sequence)
  }

  get unreadCount(): number {
    return [...this.notices.values()].filter(({ read_at }) => !read_at).length
  }

  markRead(id: string): void {
    const notice = this.notices.get(id)
    if (!notice) throw missing('not_found')
    notice.read_at ??= new Date().toISOString()
  }

  /** Whatever arrived after the watermark stays unread. */
  markReadThrough(watermark: number): void {
    for (const { id, sequence } of this.notices.values()) if (sequence <= watermark) this.markRead(id)
  }

  private get paid(): number {
    return sum([...this.byId.values()].map(({ settled }) => settled))
  }
}

export function billingEntry(charge: Charge) {
  const { id, kind, mode = 'enforced', state, amount, settled, details, createdAt } = charge
  const amounts = { amount: credits(amount), settled_amount: credits(settled) }
  const created_at = new Date(createdAt).toISOString()
  return { id, kind, category: categoryOf(charge), mode, state, ...amounts, ...details, created_at }
}

export function notificationRecord({ id, charge, read_at }: Notice) {
  const { request_items: _items, children: _children, ...details } = charge.details
  const [, category] = KINDS[charge.kind]
  const billing_created_at = new Date(charge.createdAt).toISOString()
  return { ...details, id, category, read_at, amount_compute: credits(charge.settled), billing_created_at }
}
