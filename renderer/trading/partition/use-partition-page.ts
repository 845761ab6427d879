import { computed, ref, watch } from 'vue'
import { accountPartitionApi as api } from '@/renderer/trading/api/account-partition-api'
import { describeRequestError } from '@/renderer/trading/api/envelope'
import { useAccountChoice } from '@/renderer/trading/shared/records/use-account-choice'
import { useBusy } from '@/renderer/trading/shared/records/use-busy'
import { useRecord } from '@/renderer/trading/shared/records/use-record'
import { toast } from '@/renderer/ui/overlays/toast'
import { usePoller } from '@/renderer/utils/use-poller'
import { PARTITION_VIEWS, type PartitionView } from './partition-texts'

const POLL_MS = 15_000

/** The three accounting views of one account. A failed load shows in a banner and keeps the data. */
export function usePartitionPage() {
  const accounts = useAccountChoice('加载期货账号失败')
  const { accountId } = accounts
  const viewName = ref<PartitionView>('account')
  const view = computed(() => PARTITION_VIEWS.find(({ name }) => name === viewName.value)!)
  const errorText = ref('')
  const [isLoading, whileLoading] = useBusy()

  const records = {
    account: useRecord((options) => api.getPartitionOverview(accountId.value!, options), '查询失败'),
    product: useRecord((options) => api.getProductOverview(accountId.value!, options), '查询失败'),
    reconciliation: useRecord(
      (options) => api.getBrokerReconciliation(accountId.value!, undefined, options),
      '查询失败',
    ),
  }
  const productId = ref<number | string>()
  const products = computed(() => records.product.data.value?.products ?? [])
  const product = computed(() => products.value.find((each) => each.productId === productId.value) ?? products.value[0])

  function clear(): void {
    for (const record of Object.values(records)) record.clear()
    productId.value = undefined
  }
  watch(accountId, clear, { flush: 'sync' })
  watch(viewName, (_opened, left) => records[left].abort(), { flush: 'sync' })

  async function loadView(): Promise<boolean> {
    if (accountId.value === undefined) return true
    errorText.value = ''
    try {
      return await whileLoading(records[viewName.value].load)
    } catch (error) {
      errorText.value = describeRequestError(error, `加载${view.value.label}数据失败`)
      return false
    }
  }

  async function load(): Promise<boolean> {
    try {
      if (!(await whileLoading(accounts.load))) return false
      errorText.value = ''
    } catch (error) {
      errorText.value = describeRequestError(error, '加载期货账号失败')
    }
    return (await loadView()) && !errorText.value
  }

  const poller = usePoller(async () => {
    if (accountId.value === undefined || viewName.value === 'reconciliation') return
    if (await records[viewName.value].poll()) errorText.value = ''
  }, POLL_MS)

  async function start(): Promise<void> {
    poller.start()
    await load()
  }

  async function refresh(): Promise<void> {
    if (await load()) toast.success(`${view.value.label}数据已刷新`)
  }

  async function chooseAccount(id: number): Promise<void> {
    if (id === accountId.value) return
    accountId.value = id
    await loadView()
  }

  async function switchView(name: PartitionView): Promise<void> {
    if (name === viewName.value) return
    viewName.value = name
    await loadView()
  }

  return {
    accountOptions: accounts.options,
    accountId,
    view,
    errorText,
    isLoading,
    partition: records.account.data,
    reconciliation: records.reconciliation.data,
    products,
    product,
    productId,
    start,
    refresh,
    loadView,
    /** Without an account it was the account list that failed. */
    retry: () => (accountId.value === undefined ? load() : loadView()),
    chooseAccount,
    switchView,
  }
}
