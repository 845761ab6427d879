import type { LiveCliPage, LiveCliQuery, LiveCliReconcileRequest } from '@/common/live-cli'
import { describeRequestError } from '@/renderer/trading/api/envelope'

/** Reads positions, trades or orders of an account through the main process. */
export async function requestLiveCliPage(query: LiveCliQuery): Promise<LiveCliPage> {
  const read = globalThis.desktopApi?.readLiveCli
  if (!read) throw new Error('请更新并重启实盘客户端后查看 CLI 交易数据')
  return withMessage(read(query), '读取账号数据失败')
}

/** Lists the orders whose outcome is unknown, or records the outcome of one. */
export async function requestLiveCliReconcile(request: LiveCliReconcileRequest) {
  const reconcile = globalThis.desktopApi?.reconcileLiveCli
  if (!reconcile) throw new Error('请更新并重启客户端后核验历史 CLI 订单')
  return withMessage(reconcile(request), '历史订单核验失败')
}

async function withMessage<Result>(call: Promise<Result>, fallback: string): Promise<Result> {
  try {
    return await call
  } catch (error) {
    throw new Error(describeRequestError(error, fallback), { cause: error })
  }
}
