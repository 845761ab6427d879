import type { ProductStrategy, StrategyId } from '@/renderer/trading/api/futures-records'
import { textOf } from '@/renderer/trading/api/fields'
import type { AssetUnit, UnitTradeMode } from '@/renderer/trading/api/live-trading/records'
import type { AccountMode, RealAccount } from '@/renderer/trading/api/real-account'

export interface CockpitAccountOption {
  /** The selector's key. */
  value: string
  realAccountId: number
  code: string
  name: string
  accountMode: AccountMode
  /** What can still go into units. */
  availableCash?: number
  connected: boolean
  /** Not connected, nor about to be. */
  disconnected: boolean
}

/** A capital unit joined with its live strategy. */
export interface CockpitUnit extends AssetUnit {
  /** The id by which the strategy is started, stopped and switched between modes. */
  productStrategyId: StrategyId | null
  /** Undefined until this page has read the strategies: what was known before is only enough to stop the unit. */
  tradeMode?: UnitTradeMode
  /** None of its orders can go out. */
  isAccountDisconnected: boolean
}

export type BoundStrategy = Omit<ProductStrategy, 'tradeMode'> & { tradeMode?: string }

export const TRADE_MODE_LABELS: Record<UnitTradeMode, string> = {
  auto_approved: '全自动',
  signal_only: '仅看信号',
  confirm_required: '人工确认',
}

export const accountKey = (realAccountId: number) => `id:${realAccountId}`

export const toAccountOptions = (accounts: readonly RealAccount[]): CockpitAccountOption[] =>
  accounts
    .filter(({ realAccountId, accountCode }) => realAccountId > 0 && accountCode)
    .map((account) => ({
      value: accountKey(account.realAccountId),
      realAccountId: account.realAccountId,
      code: account.accountCode,
      name: account.accountName || account.accountCode,
      accountMode: account.accountMode,
      availableCash: account.availableCash === undefined ? undefined : Math.max(0, account.availableCash),
      connected: account.connectionStatus === 'CONNECTED',
      disconnected: ['DISCONNECTED', 'FAILED'].includes(account.connectionStatus),
    }))

export const belongsTo = (unit: AssetUnit, account: CockpitAccountOption) =>
  unit.realAccountId === account.realAccountId || unit.accountCode === account.code

export function joinUnit(
  unit: AssetUnit,
  strategies: readonly BoundStrategy[],
  areCurrent: boolean,
  account?: CockpitAccountOption,
): CockpitUnit {
  const strategy = strategies.find(
    ({ id, workflowLiveTradingId }) =>
      (unit.workflowLiveTradingId && workflowLiveTradingId === unit.workflowLiveTradingId) ||
      String(id) === unit.strategyUnitId,
  )
  const mode = strategy?.tradeMode || unit.tradeMode
  const knownMode = mode === 'signal_only' || mode === 'confirm_required' ? mode : 'auto_approved'
  return {
    ...unit,
    workflowId: unit.workflowId || textOf(strategy?.strategyId),
    workflowName: unit.workflowName || textOf(strategy?.workflowName) || strategy?.strategyName,
    workflowType: unit.workflowType || strategy?.workflowType,
    productStrategyId: strategy?.id ?? null,
    strategyStatus: textOf(strategy?.status) || unit.strategyStatus,
    tradeMode: areCurrent ? knownMode : undefined,
    isAccountDisconnected: account?.disconnected === true,
  }
}
