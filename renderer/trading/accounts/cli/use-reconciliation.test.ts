/*
 * Runs useReconciliation against a stubbed desktopApi, with toasts mocked so that their texts can
 * be checked. Responses are queued on one mock in the order in which the code will ask for them.
 * Both tests use the same account and therefore the same kept reconciliation; the first ends with
 * its form closed, so the second can open a new one.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { toast } from '@/renderer/ui/overlays/toast'
import { useReconciliation } from './use-reconciliation'

vi.mock('@/renderer/ui/overlays/toast', () => ({ toast: { success: vi.fn(), error: vi.fn(), info: vi.fn() } }))

const account = { accountId: 5, accountCode: '60032215' }
/**
 * Has to match the account above, or the responses are refused as another account's.
 */
const own = { realAccountId: 5, accountCode: '60032215' }
const reconcile = vi.fn()
beforeEach(() => vi.stubGlobal('desktopApi', { reconcileLiveCli: reconcile }))
afterEach(() => vi.unstubAllGlobals())

const order = { cli_order_id: 'cli-7', contract_code: 'CU2603', revision: 'r1' }
const payload = {
  cliOrderId: 'cli-7',
  revision: 'r1',
  finalStatus: 'FILLED',
  filledQuantity: 2,
  evidence: '柜台回单编号 70410442',
  confirmed: true,
} as const
const listing = (items: object[], counts = {}) => ({
  account: own,
  items,
  total_unknown_operation_count: items.length,
  ...counts,
})

test('an unconfirmed result is retried with the same request id until it changes or is saved', async () => {
  const panel = useReconciliation(account)
  reconcile.mockResolvedValueOnce(listing([order]))
  await panel.list()
  panel.choose(panel.items.value[0])

  const unconfirmed = new Error('核验服务响应未确认')
  reconcile.mockRejectedValueOnce(unconfirmed).mockRejectedValueOnce(unconfirmed).mockRejectedValueOnce(unconfirmed)
  expect(await panel.save(payload)).toBe(false)
  expect({ error: panel.saveError.value, order: panel.form.value?.order }).toEqual({
    error: unconfirmed.message,
    order,
  })
  expect(toast.error).toHaveBeenCalledWith('CU2603 · cli-7：核验服务响应未确认')
  // A copy with equal content shows that the request id depends on the values, not on the object.
  await panel.save({ ...payload })
  const changed = { ...payload, evidence: '柜台回单编号 70410443' }
  await panel.save(changed)

  const counts = { total_unknown_operation_count: 2, historical_unknown_operation_count: 1 }
  // The first response answers the save, the second the listing that a successful save starts by
  // itself.
  reconcile.mockResolvedValueOnce({ account: own }).mockResolvedValueOnce(listing([], counts))
  expect(await panel.save(changed)).toBe(true)
  expect(panel.form.value).toBeUndefined()
  expect(toast.success).toHaveBeenCalledWith('CU2603 · cli-7：核验结果已保存')
  // The save does not wait for that listing. Its total of 2 with no items adds the sentence on
  // missing orders, and the absent blocking count reads as 0.
  await vi.waitFor(() =>
    expect(panel.summary.value).toBe(
      '当前阻断 0 笔；历史待核验 1 笔，不影响新下单和交易。 未知操作缺少关联订单，请联系支持核对原始回报。',
    ),
  )

  // The skipped first call is the initial listing; the next four are the saves.
  const [, first, second, third, fourth] = reconcile.mock.calls.map(([request]) => request.clientRequestId)
  expect(second).toBe(first)
  expect(third).not.toBe(first)
  expect(fourth).toBe(third)
})

test('the form keeps what was typed while its order is listed, also when its tab was left', async () => {
  const panel = useReconciliation(account)
  panel.choose(order as never)
  panel.form.value!.fields.evidence = '柜台回单编号'
  const returned = useReconciliation(account)
  const revised = { ...order, revision: 'r2' }
  reconcile.mockResolvedValueOnce(listing([revised]))
  await returned.list()
  // Choosing the order that is already open returns early, which keeps the typed evidence.
  returned.choose(revised as never)
  expect(returned.form.value).toMatchObject({ order: revised, fields: { evidence: '柜台回单编号' } })

  reconcile.mockResolvedValueOnce(listing([]))
  await returned.list()
  expect(returned.form.value).toBeUndefined()
  expect(toast.info).toHaveBeenCalledWith('CU2603 · cli-7：该订单已不在核验列表中')
})
