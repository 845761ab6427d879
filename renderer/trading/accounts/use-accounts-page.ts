/*
 * Keeps one selected account and one open tab, and routes each load to the record behind that tab.
 * A change of selection aborts the running load and empties the tab records before the new data is
 * requested. `readTab` runs inside `loadInTab`, which lets a later load replace an earlier one and
 * turns an error into a report plus false. An account for which `isDirectCli` holds uses none of
 * the tab records; its panel is reloaded through the callback.
 */
import { nextTick, onScopeDispose, ref, watch } from 'vue'
import { useLatest } from '@/renderer/utils/use-latest'
import { usePoller } from '@/renderer/utils/use-poller'
import { accountPartitionApi } from '@/renderer/trading/api/account-partition-api'
import { useSubject } from '@/renderer/trading/shared/commands/subject'
import { useRecord } from '@/renderer/trading/shared/records/use-record'
import { reportFailure } from '@/renderer/trading/shared/report-failure'
import type { RealAccount } from '@/renderer/trading/api/real-account'
import { isDirectCli } from './account-state'
import { useNetting } from './netting/use-netting'
import { usePerformance } from './performance/use-performance'
import { useSelfTrades } from './self-trade/use-self-trades'
import { POLL_MS, useAccountList } from './use-account-list'

export const ACCOUNT_TABS = [
  { name: 'account', label: '账户详情' },
  { name: 'netting', label: '轧差汇总' },
  { name: 'selfTrade', label: '防自成交' },
  { name: 'performance', label: '账户绩效' },
] as const
export type AccountTab = (typeof ACCOUNT_TABS)[number]['name']

export type AccountsPage = ReturnType<typeof useAccountsPage>

/** The accounts, the selected one and the data of its open tab. `refreshCliView` reloads a CLI account's panel. */
export function useAccountsPage(refreshCliView: () => Promise<boolean> | undefined) {
  // The arrow delays the lookup of `loadActiveTab`, a constant declared further down. Calling it
  // before that declaration has run would throw.
  const list = useAccountList(() => void loadActiveTab())
  const { selectedAccount, selectedAccountId } = list
  /** Every card has buttons, so several accounts may be changing at once. */
  const nameUnlessShown = useSubject(selectedAccountId)
  const subjectOf = ({ realAccountId, accountName }: RealAccount) => nameUnlessShown(realAccountId, accountName)
  const activeTab = ref<AccountTab>('account')
  /** What the capital units of the account hold. */
  const ledger = useRecord(
    (options) => accountPartitionApi.getPartitionOverview(selectedAccountId.value!, options),
    '加载分仓失败',
  )
  // False for a direct CLI account whatever the tab, so neither the ledger poll nor the netting
  // reload runs for it.
  const isOpen = (tab: AccountTab) =>
    activeTab.value === tab && selectedAccount.value !== undefined && !isDirectCli(selectedAccount.value)
  const netting = useNetting(selectedAccountId, () => {
    if (isOpen('netting')) void loadActiveTab()
  })
  const selfTrades = useSelfTrades(selectedAccountId)
  const performance = usePerformance(selectedAccountId, () => isOpen('performance'))
  const latestLoad = useLatest()
  let isLeft = false
  onScopeDispose(() => (isLeft = true))

  function clearTabData(): void {
    latestLoad.abort()
    for (const tab of [ledger, netting, selfTrades, performance]) tab.clear()
  }
  // A synchronous flush clears inside the assignment to the id. In `chooseAccount` the old load is
  // thus aborted before the new one starts; a deferred flush would run afterwards and abort the
  // new one.
  watch(selectedAccountId, clearTabData, { flush: 'sync' })

  /** Returns whether the load succeeded. */
  async function readTab(): Promise<boolean> {
    const account = selectedAccount.value
    // Nothing selected means nothing to load, which counts as success.
    if (!account) return true
    if (isDirectCli(account)) {
      // The panel of a newly selected account exists only after the next render.
      await nextTick()
      // If the selection moved on during the wait, the panel is left alone. Only an explicit false
      // is a failure; undefined from the callback counts as success.
      return selectedAccountId.value !== account.realAccountId || (await refreshCliView()) !== false
    }
    await { account: ledger, netting, selfTrade: selfTrades, performance }[activeTab.value].load()
    return true
  }

  /** Of several loads only the last one counts. Reports a failure itself and returns whether the load succeeded. */
  async function loadInTab(read: () => Promise<boolean>): Promise<boolean> {
    // Once the scope is disposed, a late callback starts no further request.
    if (isLeft) return false
    try {
      // A result other than exactly true, such as undefined, becomes false.
      return (await latestLoad(read)) === true
    } catch (error) {
      reportFailure(error, '加载页面失败')
      return false
    }
  }

  const loadActiveTab = () => loadInTab(readTab)

  /** Reports a failure itself and returns whether the load succeeded. */
  async function readAccounts(): Promise<boolean> {
    try {
      await list.loadAccounts()
      return true
    } catch (error) {
      if (!isLeft) reportFailure(error, '加载账号失败')
      return false
    }
  }

  // A failed account list ends here with false, and the tab isn't requested.
  const refresh = async () => (await readAccounts()) && loadActiveTab()

  function chooseAccount(realAccountId: number): void {
    if (realAccountId === selectedAccountId.value) return
    selectedAccountId.value = realAccountId
    void loadActiveTab()
  }

  function switchTab(tab: AccountTab): void {
    activeTab.value = tab
    void loadActiveTab()
  }

  // Evaluates to false without a request while another tab is open, no account is selected or the
  // account is a direct CLI one. The check also guards the non-null id that the ledger request
  // relies on.
  const ledgerPoller = usePoller(() => isOpen('account') && ledger.poll(), POLL_MS, { pauseWhileHidden: true })

  function startPolling(): void {
    list.startPolling()
    ledgerPoller.start()
    performance.startPolling()
  }

  return {
    ...list,
    subjectOf,
    activeTab,
    ledger,
    netting,
    selfTrades,
    performance,
    clearTabData,
    loadInTab,
    loadActiveTab,
    readAccounts,
    refresh,
    chooseAccount,
    switchTab,
    startPolling,
  }
}
