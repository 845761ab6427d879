import { nextTick, onScopeDispose, ref, watch } from 'vue'
import { toast } from '@/renderer/ui/overlays/toast'
import { useLatest } from '@/renderer/utils/use-latest'
import { usePoller } from '@/renderer/utils/use-poller'
import { describeRequestError } from '@/renderer/trading/api/envelope'
import { isDirectCli } from './account-state'
import { useLedger } from './ledger/use-ledger'
import { POLL_MS, useAccountList } from './use-account-list'

export const ACCOUNT_TABS = [
  { name: 'account', label: '账户详情' },
  { name: 'netting', label: '轧差汇总' },
  { name: 'selfTrade', label: '防自成交' },
  { name: 'performance', label: '账户绩效' },
] as const
export type AccountTab = (typeof ACCOUNT_TABS)[number]['name']

export type AccountsPage = ReturnType<typeof useAccountsPage>

/** The accounts, the selected one and what its open tab shows. `refreshCliView` reads the view of a CLI account anew. */
export function useAccountsPage(refreshCliView: () => Promise<boolean> | undefined) {
  const list = useAccountList(() => void loadActiveTab())
  const { selectedAccount, selectedAccountId } = list
  const activeTab = ref<AccountTab>('account')
  const { ledger, load: loadLedger, clear: clearLedger } = useLedger()
  const latestLoad = useLatest()
  let isLeft = false
  onScopeDispose(() => (isLeft = true))

  function clearTabData(): void {
    latestLoad.abort()
    clearLedger()
  }
  watch(selectedAccountId, clearTabData, { flush: 'sync' })

  /** Answers whether everything was read. */
  async function readTab(signal: AbortSignal): Promise<boolean> {
    const account = selectedAccount.value
    if (!account) return true
    if (isDirectCli(account)) {
      // The view of an account that has just been selected comes with the next rendering.
      await nextTick()
      return selectedAccountId.value !== account.realAccountId || (await refreshCliView()) !== false
    }
    if (activeTab.value === 'account') await loadLedger(account.realAccountId, signal)
    return true
  }

  async function loadActiveTab(): Promise<boolean> {
    if (isLeft) return false
    try {
      return (await latestLoad(readTab)) === true
    } catch (error) {
      toast.error(describeRequestError(error, '加载页面失败'))
      return false
    }
  }

  /** Tells a failure itself; answers whether all went well. */
  async function readAccounts(): Promise<boolean> {
    try {
      await list.loadAccounts()
      return true
    } catch (error) {
      if (!isLeft) toast.error(describeRequestError(error, '加载账号失败'))
      return false
    }
  }

  const refresh = async () => (await readAccounts()) && loadActiveTab()

  function select(realAccountId: number): void {
    if (realAccountId === selectedAccountId.value) return
    selectedAccountId.value = realAccountId
    void loadActiveTab()
  }

  function openTab(tab: AccountTab): void {
    activeTab.value = tab
    void loadActiveTab()
  }

  const ledgerPoller = usePoller(
    async () => {
      const account = selectedAccount.value
      if (!account || isDirectCli(account) || activeTab.value !== 'account') return
      // The next tick reads again.
      await loadLedger(account.realAccountId).catch(() => undefined)
    },
    POLL_MS,
    { restWhileHidden: true },
  )

  function startPolling(): void {
    list.startPolling()
    ledgerPoller.start()
  }

  return {
    ...list,
    activeTab,
    ledger,
    clearTabData,
    loadActiveTab,
    readAccounts,
    refresh,
    select,
    openTab,
    startPolling,
  }
}
