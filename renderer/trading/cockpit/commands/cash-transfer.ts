/*
 * Decides whether a typed amount may be moved into or out of a unit, without sending anything.
 * checkCashTransfer tests the account's connection first, then the text, then the limit, and
 * returns either the amount or the warning for the first test that fails.
 */
import type { AssetUnit, CashAdjustmentType } from '@/renderer/trading/api/live-trading/records'
import { formatMoney } from '@/renderer/ui/format'
import { cutToCents } from '../formats'
import type { CockpitAccountOption } from '../units/unit-join'

export const CASH_WORDS: Record<CashAdjustmentType, string> = { DEPOSIT: '入金', WITHDRAW: '出金' }

export interface CashTransfer {
  direction: CashAdjustmentType
  unit: AssetUnit
  account?: CockpitAccountOption
}

/** Undefined when the backend gives no figure. */
export function cashTransferLimit({ direction, unit, account }: CashTransfer): number | undefined {
  // A deposit is limited by the cash of the account, a withdrawal by that of the unit.
  const cash = direction === 'DEPOSIT' ? account?.availableCash : unit.availableCash
  // Negative cash gives 0, which refuses every positive amount. Cutting 12345.6789 gives 12345.67,
  // never more than there is.
  return cash === undefined ? undefined : cutToCents(Math.max(0, cash))
}

/**
 * Only an explicit false blocks; a missing account or unknown connection does not.
 */
export const depositBlocked = ({ direction, account }: CashTransfer) =>
  direction === 'DEPOSIT' && account?.connected === false

export function checkCashTransfer(transfer: CashTransfer, text: string): { amount: number } | { warning: string } {
  if (depositBlocked(transfer)) return { warning: '请先到账户管理连接期货账号，连接并同步柜台资金后再入金' }
  // A comma before one or two digits is a slip of the decimal point: 5000,00 must not become 500000.
  const isAmount = /^\d+(,\d{3,})*(\.\d{1,2})?$/.test(text.trim())
  const amount = isAmount ? Number(text.replaceAll(',', '')) : NaN
  if (!Number.isFinite(amount) || amount <= 0) return { warning: '请输入正确的正数金额，最多保留两位小数' }
  const limit = cashTransferLimit(transfer)
  // Without a known limit the amount passes here.
  if (limit === undefined || amount <= limit) return { amount }
  return { warning: `${CASH_WORDS[transfer.direction]}金额不能超过当前可用上限 ${formatMoney(limit)}` }
}
