import { computed, ref } from 'vue'
import { useListState, type ReadOutcome } from '@/renderer/utils/use-list-state'
import { usePoller } from '@/renderer/utils/use-poller'
import type { RealAccount } from '@/renderer/trading/api/real-account'
import { accountOverviewApi } from '@/renderer/trading/api/account-overview-api'
import { assertEnvelopeOk, describeRequestError } from '@/renderer/trading/api/envelope'
import { POLL_LIMIT } from '@/renderer/trading/api/poll-limit'
import { freshnessWarning, useFreshness } from '@/renderer/trading/shared/use-freshness'
import { noteConnecting } from './account-state'

export const POLL_MS = 1000
const LOAD_FAILED = '加载账号失败'

/** The user's futures accounts, polled every second, and the selected one. */
export function useAccountList(onSelectionMoved: () => void) {
  const accountReads = useListState<readonly RealAccount[]>([], (error) => describeRequestError(error, LOAD_FAILED))
  const accounts = computed(() => accountReads.data)
  const selectedAccountId = ref<number | null>(null)
  const selectedAccount = computed(() => accounts.value.find(isSelected))

  const freshness = useFreshness('数据', POLL_MS)
  const { readAt, track } = freshness

  function isSelected({ realAccountId }: RealAccount): boolean {
    return realAccountId === selectedAccountId.value
  }

  const read = (options?: typeof POLL_LIMIT) => async (signal: AbortSignal) => {
    const response = await accountOverviewApi.getOverview({ signal, ...options })
    return assertEnvelopeOk(response, LOAD_FAILED).data ?? []
  }

  /** Selects the first account when the selected one is gone. */
  function keepSelection(listed: RealAccount[]): RealAccount[] {
    listed.forEach(noteConnecting)
    if (!listed.some(isSelected)) selectedAccountId.value = listed[0]?.realAccountId ?? null
    return listed
  }

  async function shown(outcome: Promise<ReadOutcome>): Promise<readonly RealAccount[] | undefined> {
    const result = await outcome
    if (result === 'failed') throw accountReads.error
    return result === 'loaded' ? accounts.value : undefined
  }

  /** Resolves to the accounts as they are now; to nothing when the response was stale. */
  function loadAccounts(): Promise<readonly RealAccount[] | undefined> {
    // Where no account is listed, the page shows that it loads.
    const load = accounts.value.length ? accountReads.refresh : accountReads.load
    return track(shown(load(read(), keepSelection)))
  }

  async function poll(): Promise<void> {
    let hasMoved = false
    const show = (listed: RealAccount[]) => {
      const before = selectedAccountId.value
      keepSelection(listed)
      hasMoved = selectedAccountId.value !== before
      return listed
    }
    // The next poll retries, and a lasting failure shows as a warning.
    await track(shown(accountReads.refresh(read(POLL_LIMIT), show))).catch(() => undefined)
    if (hasMoved) onSelectionMoved()
  }

  const poller = usePoller(poll, POLL_MS, { pauseWhileHidden: true })

  return {
    accounts,
    accountReads,
    selectedAccountId,
    selectedAccount,
    readAt,
    warning: computed(() => freshnessWarning([freshness])),
    loadAccounts,
    startPolling: () => poller.start(),
  }
}
