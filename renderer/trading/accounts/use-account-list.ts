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

  /** Selects the first account when the selected one is gone. Returns whether the selection changed. */
  async function loadAccounts({ isPoll = false } = {}): Promise<boolean> {
    const listed = await track(
      latest.refresh(async (signal) => {
        const response = await accountOverviewApi.getOverview({ signal, ...(isPoll && POLL_LIMIT) })
        return assertEnvelopeOk(response, '加载账号失败').data ?? []
      }),
    )
    if (!listed || (isPoll && document.hidden)) return false
    accounts.value = listed
    const before = selectedAccountId.value
    if (!listed.some(isSelected)) selectedAccountId.value = listed[0]?.realAccountId ?? null
    return selectedAccountId.value !== before
  }

  async function poll(): Promise<void> {
    // The next poll retries, and a lasting failure shows as a warning.
    const hasMoved = await loadAccounts({ isPoll: true }).catch(() => false)
    if (hasMoved) onSelectionMoved()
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
