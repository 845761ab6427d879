import { textOf } from '@/renderer/trading/api/fields'
import type { ProductStrategy } from '@/renderer/trading/api/futures-records'

/** The code of the trading account behind a strategy; "" when it has none. */
export function accountCodeOf(strategy: Partial<ProductStrategy> = {}): string {
  const { accountType, assetAccount, stockAccount, fundAccount, accountId, accountName } = strategy
  const preferred = accountType === 2 ? stockAccount : accountType === 3 ? fundAccount : assetAccount
  const candidates = [preferred, assetAccount, stockAccount, fundAccount, accountId, accountName]
  return candidates.map((value) => textOf(value).trim()).find(Boolean) ?? ''
}
