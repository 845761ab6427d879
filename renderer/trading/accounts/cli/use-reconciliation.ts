import { effectScope, reactive, ref, shallowRef } from 'vue'
import type { LiveCliAccount, LiveCliUnverifiedOrder, LiveCliReconciliationList } from '@/common/live-cli'
import { createRequestIdMemo } from '@/renderer/utils/request-id'
import { useLatest } from '@/renderer/utils/use-latest'
import { unwrapItems } from '@/renderer/trading/api/fields'
import { describeRequestError } from '@/renderer/trading/api/envelope'
import { toast } from '@/renderer/ui/overlays/toast'
import { requestLiveCliReconcile } from './live-cli'
import { emptyFields, type ReconcilePayload } from './reconcile-form'
import type { CliAccount } from './use-cli-pages'

export interface OpenForm {
  order: LiveCliUnverifiedOrder
  fields: ReturnType<typeof emptyFields>
}

/** By account: what was typed stays while its evidence is looked up on other tabs and pages. */
const reconciliations = new Map<string, ReturnType<typeof createReconciliation>>()

/** Lists orders with an unknown outcome and saves the user's manual reconciliation of one. */
export function useReconciliation({ accountId, accountCode }: CliAccount) {
  const key = `${accountId}/${accountCode}`
  const reconciliation =
    reconciliations.get(key) ?? effectScope(true).run(() => createReconciliation({ accountId, accountCode }))!
  reconciliations.set(key, reconciliation)
  return reconciliation
}

function createReconciliation(account: CliAccount) {
  const items = shallowRef<LiveCliUnverifiedOrder[]>([])
  const form = shallowRef<OpenForm>()
  const isListing = ref(false)
  const isSaving = ref(false)
  const summary = ref('')
  /** Why the list could not be read. */
  const listError = ref('')
  /** Why the form could not be saved. */
  const saveError = ref('')
  /** A retry after an unconfirmed attempt keeps its request id, even if the list was reloaded. */
  const requestIds = createRequestIdMemo()
  const latest = useLatest()

  const isOurs = (returned?: LiveCliAccount) =>
    Number(returned?.realAccountId) === account.accountId && String(returned?.accountCode) === account.accountCode

  async function readList(): Promise<LiveCliReconciliationList> {
    const response = await requestLiveCliReconcile({ realAccountId: account.accountId, action: 'list' })
    if (!isOurs(response.account) || !('items' in response) || !Array.isArray(response.items)) {
      throw new Error('核验数据账号不一致或格式无效')
    }
    return response
  }

  async function list(): Promise<void> {
    isListing.value = true
    listError.value = ''
    try {
      const listed = await latest(readList)
      if (!listed) return
      items.value = unwrapItems(listed.items)
      summary.value = summaryOf(listed)
      keepForm()
    } catch (error) {
      listError.value = describeRequestError(error, '核验列表读取失败')
    }
    isListing.value = false
  }

  /** The open form stays while its order is listed, with the order's latest revision. */
  function keepForm(): void {
    if (!form.value || isSaving.value) return
    const { order, fields } = form.value
    const listed = items.value.find((item) => item.cli_order_id === order.cli_order_id)
    form.value = listed && { order: listed, fields }
    if (!listed) toast.info(`${nameOf(order)}：该订单已不在核验列表中`)
  }

  function choose(order?: LiveCliUnverifiedOrder): void {
    saveError.value = ''
    if (order && order.cli_order_id === form.value?.order.cli_order_id) return
    form.value = order && { order, fields: reactive(emptyFields()) }
  }

  /** Returns whether the result was saved. Says it in any case: another tab or page may be open by then. */
  async function save(payload: ReconcilePayload): Promise<boolean> {
    if (isSaving.value || !form.value) return false
    const name = nameOf(form.value.order)
    isSaving.value = true
    saveError.value = ''
    try {
      const clientRequestId = requestIds.idFor(payload)
      const request = { realAccountId: account.accountId, action: 'resolve', ...payload, clientRequestId } as const
      const response = await requestLiveCliReconcile(request)
      if (!isOurs(response.account)) throw new Error('核验结果账号不一致')
    } catch (error) {
      saveError.value = describeRequestError(error, '核验结果未确认')
      toast.error(`${name}：${saveError.value}`)
      return false
    } finally {
      isSaving.value = false
    }
    requestIds.forget()
    choose()
    toast.success(`${name}：核验结果已保存`)
    void list()
    return true
  }

  return { items, form, isListing, isSaving, listError, saveError, summary, list, choose, save }
}

const nameOf = ({ contract_code, cli_order_id }: LiveCliUnverifiedOrder) => `${contract_code} · ${cli_order_id}`

function summaryOf(response: LiveCliReconciliationList): string {
  const blocking = response.unknown_operation_count || 0
  const historical = response.historical_unknown_operation_count || 0
  const orphans = response.total_unknown_operation_count > 0 && response.items.length === 0
  const counts = `当前阻断 ${blocking} 笔；历史待核验 ${historical} 笔，不影响新下单和交易。`
  return orphans ? `${counts} 未知操作缺少关联订单，请联系支持核对原始回报。` : counts
}
