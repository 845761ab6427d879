import { onScopeDispose, ref, shallowRef, watch } from 'vue'
import type { LiveCliAccount, LiveCliReconciliationItem, LiveCliReconciliationList } from '@/common/live-cli'
import { createRequestIdMemo } from '@/renderer/utils/request-id'
import { requestLiveCliReconcile } from './live-cli'
import type { ReconcilePayload } from './reconcile-form'
import type { CliAccount } from './use-cli-pages'

/** Orders whose outcome the broker never told, and the record of what the user found out about one. */
export function useReconciliation(account: CliAccount, onReconciled: () => void) {
  const items = shallowRef<LiveCliReconciliationItem[]>([])
  const chosen = shallowRef<LiveCliReconciliationItem>()
  const isListed = ref(false)
  const isBusy = ref(false)
  const error = ref('')
  const summary = ref('')
  /** A repeated attempt without a confirmed answer has to be the same request, also after the list was read anew. */
  const requestIds = createRequestIdMemo()
  let generation = 0

  /** Runs one request; what comes of it counts only while the same account is shown. */
  async function ask(fallback: string, request: (isCurrent: () => boolean) => Promise<void>): Promise<void> {
    const own = generation
    const isCurrent = () => own === generation
    isBusy.value = true
    error.value = ''
    try {
      await request(isCurrent)
    } catch (failure) {
      if (isCurrent()) error.value = (failure as Error).message || fallback
    }
    if (isCurrent()) isBusy.value = false
  }

  const isOurs = (answered?: LiveCliAccount) =>
    Number(answered?.realAccountId) === account.accountId && String(answered?.accountCode) === account.accountCode

  async function list(): Promise<void> {
    if (isBusy.value) return
    chosen.value = undefined
    await ask('核验列表读取失败', async (isCurrent) => {
      const answer = await requestLiveCliReconcile({ realAccountId: account.accountId, action: 'list' })
      if (!isCurrent()) return
      if (!isOurs(answer.account) || !('items' in answer) || !Array.isArray(answer.items)) {
        throw new Error('核验数据账号不一致或格式无效')
      }
      items.value = answer.items
      isListed.value = true
      summary.value = summaryOf(answer)
    })
  }

  function choose(item?: LiveCliReconciliationItem): void {
    chosen.value = item
    error.value = ''
  }

  async function save(payload: ReconcilePayload): Promise<void> {
    if (isBusy.value) return
    let isSaved = false
    await ask('核验结果未确认', async (isCurrent) => {
      const clientRequestId = requestIds.idFor(payload)
      const request = { realAccountId: account.accountId, action: 'resolve', ...payload, clientRequestId } as const
      const answer = await requestLiveCliReconcile(request)
      if (!isCurrent()) return
      if (!isOurs(answer.account)) throw new Error('核验结果账号不一致')
      isSaved = true
    })
    if (!isSaved) return
    requestIds.forget()
    choose()
    onReconciled()
    await list()
  }

  watch([() => account.accountId, () => account.accountCode], () => {
    generation += 1
    choose()
    items.value = []
    isListed.value = isBusy.value = false
    summary.value = ''
  })
  onScopeDispose(() => (generation += 1))

  return { items, chosen, isListed, isBusy, error, summary, list, choose, save }
}

function summaryOf(answer: LiveCliReconciliationList): string {
  const blocking = answer.unknown_operation_count || 0
  const historical = answer.historical_unknown_operation_count || 0
  const orphans = answer.total_unknown_operation_count > 0 && answer.items.length === 0
  const counts = `当前阻断 ${blocking} 笔；历史待核验 ${historical} 笔，不影响新下单和交易。`
  return orphans ? `${counts} 未知操作缺少关联订单，请联系支持核对原始回报。` : counts
}
