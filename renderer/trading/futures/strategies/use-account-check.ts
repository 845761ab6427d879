import { toast } from '@/renderer/ui/overlays/toast'
import { firmofferOptionsCache } from '@/renderer/trading/shared/options-cache'
import { reportFailure } from '@/renderer/trading/shared/report-failure'
import { steadyNow } from '@/renderer/utils/steady-now'

const ACCOUNT_EXISTENCE_TTL_MS = 30_000

/** A live strategy needs a futures account to trade on. */
export function useAccountCheck() {
  let known: { exists: boolean; at: number } | undefined

  async function learn(): Promise<boolean> {
    if (!known || steadyNow() - known.at >= ACCOUNT_EXISTENCE_TTL_MS) {
      // Forced, so that the dialog offers an account that has just been added.
      const accounts = await firmofferOptionsCache.loadFutureAccountOptions(true)
      known = { exists: accounts.length > 0, at: steadyNow() }
    }
    return known.exists
  }
  // A prefetch: after a failure the first click retries.
  learn().catch(() => undefined)

  /** Returns whether the user has an account; if not, a toast explains why. */
  return async function hasFutureAccount(): Promise<boolean> {
    try {
      if (await learn()) return true
      toast.error('您暂无期货账号，无法新建实盘，请先前往【期货账号】添加。')
    } catch (error) {
      reportFailure(error, '获取期货账号数据异常!')
    }
    return false
  }
}
