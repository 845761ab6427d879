/*
 * Holds the state of the partition page: the chosen account, the open view, one record per view
 * and the chosen product. Changing the account or the view triggers synchronous watchers that
 * clear or abort old reads, and the new read starts after that. Every load resolves to true or
 * false instead of rejecting, and failures reach the page through the joined reads. A poller
 * rereads the open view, except the reconciliation.
 */
import { computed, ref, watch } from 'vue'
import { accountPartitionApi as api } from '@/renderer/trading/api/account-partition-api'
import { useAccountChoice } from '@/renderer/trading/shared/records/use-account-choice'
import { useRecord } from '@/renderer/trading/shared/records/use-record'
import { toast } from '@/renderer/ui/overlays/toast'
import { joinReads } from '@/renderer/utils/use-list-state'
import { usePoller } from '@/renderer/utils/use-poller'
import { PARTITION_VIEWS, type PartitionView } from './partition-texts'

const POLL_MS = 15_000

/** The three accounting views of one account. */
export function usePartitionPage() {
  const accounts = useAccountChoice('加载期货账号失败')
  const { accountId } = accounts
  const viewName = ref<PartitionView>('account')
  const view = computed(() => PARTITION_VIEWS.find(({ name }) => name === viewName.value)!)

  // The readers assert that an account is chosen. loadView and the poller check this first, and a
  // new caller must do the same.
  const records = {
    account: useRecord(
      (options) => api.getPartitionOverview(accountId.value!, options),
      '加载按账号数据失败',
      '查询失败',
    ),
    product: useRecord(
      (options) => api.getProductOverview(accountId.value!, options),
      '加载按产品数据失败',
      '查询失败',
    ),
    reconciliation: useRecord(
      (options) => api.getBrokerReconciliation(accountId.value!, undefined, options),
      '加载柜台对账数据失败',
      '查询失败',
    ),
  }
  const productId = ref<number | string>()
  const products = computed(() => records.product.data.value?.products ?? [])
  // Falls back to the first product while none is chosen or when the chosen one is no longer in a
  // newer answer. With no products it is undefined.
  const product = computed(() => products.value.find((each) => each.productId === productId.value) ?? products.value[0])

  function clear(): void {
    for (const record of Object.values(records)) record.clear()
    productId.value = undefined
  }
  // Sync matters: chooseAccount starts loading right after it sets the id. With the default flush,
  // the clearing would run after that new load had begun.
  watch(accountId, clear, { flush: 'sync' })
  watch(viewName, (_opened, left) => records[left].abort(), { flush: 'sync' })

  async function loadView(): Promise<boolean> {
    // Having no account counts as success, since there is nothing to read.
    return accountId.value === undefined || records[viewName.value].load().catch(() => false)
  }

  async function load(): Promise<boolean> {
    // A selected account's view loads also when the list of accounts cannot be read.
    const isListed = await accounts.load().catch(() => false)
    // The view is awaited first in the expression. With isListed in front, a failed list would
    // skip the view's load.
    return (await loadView()) && isListed
  }

  /** The banner tells a failure, so no load reports it. */
  const reads = joinReads(() => {
    // The account list counts here just while no account is chosen; afterwards the open view alone
    // decides.
    const shown = records[viewName.value].reads
    return accountId.value === undefined ? [accounts.reads, shown] : [shown]
  }, load)

  const poller = usePoller(async () => {
    // The tick is skipped and the timer keeps running, so polling resumes by itself on return to
    // another view.
    if (accountId.value === undefined || viewName.value === 'reconciliation') return
    await records[viewName.value].poll()
  }, POLL_MS)

  async function start(): Promise<void> {
    // Started before the first load is awaited, so polling does not depend on how that load ends.
    poller.start()
    await load()
  }

  async function refresh(): Promise<void> {
    if (await load()) toast.success(`${view.value.label}数据已刷新`)
  }

  async function chooseAccount(id: number): Promise<void> {
    // Choosing the same account again keeps its figures and sends no request.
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
    accountPlaceholder: accounts.placeholder,
    accountId,
    view,
    reads,
    partition: records.account.data,
    reconciliation: records.reconciliation.data,
    products,
    product,
    productId,
    start,
    refresh,
    loadView,
    chooseAccount,
    switchView,
  }
}
