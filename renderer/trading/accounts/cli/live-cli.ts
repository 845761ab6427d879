import type { LiveCliPage, LiveCliQuery, LiveCliReconcileRequest } from '@/common/live-cli'
import { bridgeErrorText } from '../../shared/bridge-error'

/** Reads positions, trades or orders of an account through the main process. */
export async function requestLiveCliPage(query: LiveCliQuery): Promise<LiveCliPage> {
  const read = globalThis.desktopApi?.readLiveCli
  if (!read) throw new Error('请更新并重启实盘客户端后查看 CLI 交易数据')
  return told(read(query), '读取账号数据失败')
}

/** Lists the orders whose outcome is unknown, or records the outcome of one. */
export async function requestLiveCliReconcile(request: LiveCliReconcileRequest) {
  const reconcile = globalThis.desktopApi?.reconcileLiveCli
  if (!reconcile) throw new Error('请更新并重启客户端后核验历史 CLI 订单')
  return told(reconcile(request), '历史订单核验失败')
}

function told<Answer>(call: Promise<Answer>, fallback: string): Promise<Answer> {
  return call.catch((error: unknown) => {
    throw new Error(bridgeErrorText(error, fallback))
  })
}
