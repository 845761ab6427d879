import { createHash } from 'node:crypto'
import type { Order } from './records'
import type { Account } from './state'
import { Refusal, type World } from './world'

/** Changes with every change of the order, so that a verdict on a stale copy is refused. */
export const revisionOf = (order: Order) =>
  createHash('sha256').update(`${order.id}/${order.status}/${order.filled}/${order.updatedAt}`).digest('hex')

export interface Verdict {
  confirmed: boolean
  finalStatus: 'CANCELLED' | 'FILLED' | 'REJECTED'
  filledQuantity: number
  evidence: string
  revision: string
  clientRequestId: string
}

export function unknownOrders(world: World, account: Account): Order[] {
  return world.state.orders.filter((order) => order.accountId === account.id && order.status === 'UNKNOWN')
}

/** Why the order cannot be settled by hand now; undefined when it can. */
export function blockedReason({ blockedReason: reason, historicalUnknown }: Order): string | undefined {
  return reason ?? (historicalUnknown ? undefined : '当日订单请等待柜台回报，收盘后仍未知时再核验')
}

/** Records the final state that the user verified with the broker. A repeated request id is the same write. */
export function settleOrder(world: World, account: Account, orderId: string, verdict: Verdict): void {
  const order = world.state.orders.find(({ id, accountId }) => id === orderId && accountId === account.id)
  if (!order) throw new Refusal('订单不存在')
  if (order.reconciledBy === verdict.clientRequestId) return
  if (order.status !== 'UNKNOWN' || revisionOf(order) !== verdict.revision)
    throw new Refusal('订单记录已更新，请刷新核验列表后重试')
  const blocked = blockedReason(order)
  if (blocked) throw new Refusal(blocked)
  const { finalStatus, filledQuantity } = verdict
  const plausible = {
    FILLED: filledQuantity === order.quantity,
    REJECTED: filledQuantity === 0,
    CANCELLED: filledQuantity < order.quantity,
  }[finalStatus]
  if (!verdict.confirmed || !plausible || filledQuantity < order.filled)
    throw new Refusal('柜台终态与成交手数不符，请核对后重新提交')
  order.status = finalStatus
  order.filled = filledQuantity
  order.reconciledBy = verdict.clientRequestId
  order.historicalUnknown = undefined
  order.updatedAt = world.now()
  world.log(`account:${account.id}`, `历史订单 ${order.id} 已人工核验`)
}
