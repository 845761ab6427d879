import { ref, shallowRef, watch } from 'vue'
import type { LiveCliAccount, LiveCliUnverifiedOrder, LiveCliReconciliationList } from '@/common/live-cli'
import { createRequestIdMemo } from '@/renderer/utils/request-id'
import { useLatest } from '@/renderer/utils/use-latest'
import { unwrapItems } from '@/renderer/trading/api/fields'
import { describeRequestError } from '@/renderer/trading/api/envelope'
import { requestLiveCliReconcile } from './live-cli'
import type { ReconcilePayload } from './reconcile-form'
import type { CliAccount } from './use-cli-pages'

/** Lists orders with an unknown outcome and saves the user's manual reconciliation of one. */
export function useReconciliation(account: CliAccount, onReconciled: () => void) {
  const items = shallowRef<LiveCliUnverifiedOrder[]>([])
  const chosen = shallowRef<LiveCliUnverifiedOrder>()
  const isListed = ref(false)
  const isBusy = ref(false)
  const error = ref('')
  const summary = ref('')
  /** A retry after an unconfirmed attempt keeps its request id, even if the list was reloaded. */
  const requestIds = createRequestIdMemo()
  const latest = useLatest()

  /** Resolves to undefined when the request failed or another account is shown by then. */
  async function run<Result>(fallback: string, request: () => Promise<Result>): Promise<Result | undefined> {
    isBusy.value = true
    error.value = ''
    try {
      const result = await latest(request)
      if (result) isBusy.value = false
      return result
    } catch (failure) {
      error.value = describeRequestError(failure, fallback)
      isBusy.value = false
    }
  }

  const isOurs = (returned?: LiveCliAccount) =>
    Number(returned?.realAccountId) === account.accountId && String(returned?.accountCode) === account.accountCode

  async function list(): Promise<void> {
    if (isBusy.value) return
    chosen.value = undefined
    const listed = await run('核验列表读取失败', async () => {
      const response = await requestLiveCliReconcile({ realAccountId: account.accountId, action: 'list' })
      if (!isOurs(response.account) || !('items' in response) || !Array.isArray(response.items)) {
        throw new Error('核验数据账号不一致或格式无效')
      }
      return response
    })
    if (!listed) return
    items.value = unwrapItems(listed.items)
    isListed.value = true
    summary.value = summaryOf(listed)
  }

  function choose(item?: LiveCliUnverifiedOrder): void {
    chosen.value = item
    error.value = ''
  }

  async function save(payload: ReconcilePayload): Promise<void> {
    if (isBusy.value) return
    const isSaved = await run('核验结果未确认', async () => {
      const clientRequestId = requestIds.idFor(payload)
      const request = { realAccountId: account.accountId, action: 'resolve', ...payload, clientRequestId } as const
      const response = await requestLiveCliReconcile(request)
      if (!isOurs(response.account)) throw new Error('核验结果账号不一致')
      return true
    })
    if (!isSaved) return
    requestIds.forget()
    choose()
    onReconciled()
    await list()
  }

  watch([() => account.accountId, () => account.accountCode], () => {
    latest.abort()
    choose()
    items.value = []
    isBusy.value = false
    isListed.value = false
    summary.value = ''
  })

  return { items, chosen, isListed, isBusy, error, summary, list, choose, save }
}

function summaryOf(response: LiveCliReconciliationList): string {
  const blocking = response.unknown_operation_count || 0
  const historical = response.historical_unknown_operation_count || 0
  const orphans = response.total_unknown_operation_count > 0 && response.items.length === 0
  const counts = `当前阻断 ${blocking} 笔；历史待核验 ${historical} 笔，不影响新下单和交易。`
  return orphans ? `${counts} 未知操作缺少关联订单，请联系支持核对原始回报。` : counts
}
