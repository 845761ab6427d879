import { textOf } from '@/renderer/trading/api/fields'
import type { ProductStrategy } from '@/renderer/trading/api/futures-records'

/** The code of the trading account behind a strategy; "" when it has none. */
export function accountCodeOf(strategy: Partial<ProductStrategy> = {}): string {
  const { accountType, assetAccount, stockAccount, fundAccount, accountId, accountName } = strategy
  const candidates = [assetAccount, stockAccount, fundAccount, accountId, accountName]
  if (accountType === 2) candidates.unshift(stockAccount)
  if (accountType === 3) candidates.unshift(fundAccount)
  return candidates.map((value) => textOf(value).trim()).find(Boolean) ?? ''
}
