import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { effectScope } from 'vue'
import { useReconciliation } from './use-reconciliation'

const scope = effectScope()
const account = { accountId: 5, accountCode: '60032215' }
const own = { realAccountId: 5, accountCode: '60032215' }
const reconcile = vi.fn()
const onReconciled = vi.fn()
beforeEach(() => vi.stubGlobal('desktopApi', { reconcileLiveCli: reconcile }))
afterEach(() => vi.unstubAllGlobals())

const payload = {
  cliOrderId: 'cli-7',
  revision: 'r1',
  finalStatus: 'FILLED',
  filledQuantity: 2,
  evidence: '柜台回单编号 70410442',
  confirmed: true,
} as const

test('an unconfirmed result is retried with the same request id until it changes or is saved', async () => {
  const panel = scope.run(() => useReconciliation(account, onReconciled))!
  const listed = { cli_order_id: 'cli-7' }
  reconcile.mockResolvedValueOnce({ account: own, items: [listed], total_unknown_operation_count: 1 })
  await panel.list()
  panel.choose(panel.items.value[0])

  const unconfirmed = new Error('核验服务响应未确认')
  reconcile.mockRejectedValueOnce(unconfirmed).mockRejectedValueOnce(unconfirmed).mockRejectedValueOnce(unconfirmed)
  await panel.save(payload)
  expect({ error: panel.error.value, chosen: panel.chosen.value }).toEqual({
    error: unconfirmed.message,
    chosen: listed,
  })
  await panel.save({ ...payload })
  const changed = { ...payload, evidence: '柜台回单编号 70410443' }
  await panel.save(changed)

  const counts = { total_unknown_operation_count: 2, historical_unknown_operation_count: 1 }
  reconcile.mockResolvedValueOnce({ account: own }).mockResolvedValueOnce({ account: own, items: [], ...counts })
  expect(onReconciled).not.toHaveBeenCalled()
  await panel.save(changed)
  expect({ chosen: panel.chosen.value, callCount: onReconciled.mock.calls.length }).toEqual({
    chosen: undefined,
    callCount: 1,
  })
  expect(panel.summary.value).toBe(
    '当前阻断 0 笔；历史待核验 1 笔，不影响新下单和交易。 未知操作缺少关联订单，请联系支持核对原始回报。',
  )

  const [, first, second, third, fourth] = reconcile.mock.calls.map(([request]) => request.clientRequestId)
  expect(second).toBe(first)
  expect(third).not.toBe(first)
  expect(fourth).toBe(third)
})
