import { computed, ref, shallowRef } from 'vue'
import { useLatest } from '@/renderer/utils/use-latest'
import { usePoller } from '@/renderer/utils/use-poller'
import type { RealAccount } from '@/renderer/trading/api/real-account'
import { accountOverviewApi } from '@/renderer/trading/api/account-overview-api'
import { assertEnvelopeOk } from '@/renderer/trading/api/envelope'
import { POLL_LIMIT } from '@/renderer/trading/api/poll-limit'
import { useFreshness } from '@/renderer/trading/shared/use-freshness'

export const POLL_MS = 1000

/** The user's futures accounts, polled every second, and the selected one. */
export function useAccountList(onSelectionMoved: () => void) {
  const accounts = shallowRef<RealAccount[]>([])
  const selectedAccountId = ref<number | null>(null)
  const selectedAccount = computed(() => accounts.value.find(isSelected))
  const latest = useLatest()

  const { readAt, warning, track } = useFreshness()

  function isSelected({ realAccountId }: RealAccount): boolean {
    return realAccountId === selectedAccountId.value
  }

  const read = (options?: typeof POLL_LIMIT) =>
    track(
      latest.refresh(async (signal) => {
        const response = await accountOverviewApi.getOverview({ signal, ...options })
        return assertEnvelopeOk(response, '加载账号失败').data ?? []
      }),
    )

  /** Selects the first account when the selected one is gone. Returns whether the selection changed. */
  function show(listed: RealAccount[]): boolean {
    accounts.value = listed
    if (listed.some(isSelected)) return false
    const before = selectedAccountId.value
    selectedAccountId.value = listed[0]?.realAccountId ?? null
    return selectedAccountId.value !== before
  }

  /** Resolves to the accounts as they are now; to nothing when the response was stale. */
  async function loadAccounts(): Promise<readonly RealAccount[] | undefined> {
    const listed = await read()
    if (listed) show(listed)
    return listed
  }

  async function poll(): Promise<void> {
    // The next poll retries, and a lasting failure shows as a warning.
    const listed = await read(POLL_LIMIT).catch(() => undefined)
    if (listed && !document.hidden && show(listed)) onSelectionMoved()
  }

  const poller = usePoller(poll, POLL_MS, { pauseWhileHidden: true })

  return {
    accounts,
    selectedAccountId,
    selectedAccount,
    readAt,
    warning,
    loadAccounts,
    startPolling: () => poller.start(),
  }
}
