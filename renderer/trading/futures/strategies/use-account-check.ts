import { toast } from '@/renderer/ui/overlays/toast'
import { describeRequestError } from '@/renderer/trading/api/envelope'
import { firmofferOptionsCache } from '../options-cache'

const ACCOUNT_EXISTENCE_TTL_MS = 30_000

/** A live strategy needs a futures account to trade on. */
export function useAccountCheck() {
  let known: { exists: boolean; at: number } | undefined

  async function learn(): Promise<boolean> {
    if (!known || Date.now() - known.at >= ACCOUNT_EXISTENCE_TTL_MS) {
      // Forced, so that the dialog offers an account that has just been added.
      const accounts = await firmofferOptionsCache.loadFutureAccountOptions(true)
      known = { exists: accounts.length > 0, at: Date.now() }
    }
    return known.exists
  }
  // Ahead of the first press, which asks again after a failure.
  learn().catch(() => undefined)

  /** Answers whether there is one; otherwise the user has been told why not. */
  return async function hasFutureAccount(): Promise<boolean> {
    try {
      if (await learn()) return true
      toast.error('您暂无期货账号，无法新建实盘，请先前往【期货账号】添加。')
    } catch (error) {
      toast.error(describeRequestError(error, '获取期货账号数据异常!'))
    }
    return false
  }
}
