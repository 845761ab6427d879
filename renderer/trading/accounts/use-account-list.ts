import { computed, ref, shallowRef } from 'vue'
import { usePoller } from '@/renderer/utils/use-poller'
import { createReadOrder } from '@/renderer/utils/read-order'
import { assertEnvelopeOk, unwrapItems } from '@/renderer/trading/api/envelope'
import { READ_LIMIT } from '@/renderer/trading/api/read-limit'
import { readRealAccount, type RealAccount } from '@/renderer/trading/api/real-account'
import { accountOverviewApi } from '@/renderer/trading/api/account-overview-api'

export const POLL_MS = 1000
/** Reads without an answer for this long are told to the user. */
const SILENCE_MS = 4000

/** The user's futures accounts, read every second, and the selected one. */
export function useAccountList(onSelectionMoved: () => void) {
  const accounts = shallowRef<RealAccount[]>([])
  const selectedAccountId = ref<number | null>(null)
  const selectedAccount = computed(() => accounts.value.find(isSelected))
  const order = createReadOrder()

  /** When the shown accounts were read; none before the first answer. */
  const readAt = ref<Date>()
  const isBackendSilent = ref(false)
  let unansweredSince: number | undefined

  function isSelected({ realAccountId }: RealAccount): boolean {
    return realAccountId === selectedAccountId.value
  }

  /** Keeps the selection, or moves it to the first account when the selected one is gone. Answers whether it moved. */
  async function loadAccounts(isWanted = () => true): Promise<boolean> {
    const counts = order.start()
    unansweredSince ??= Date.now()
    const answer = await accountOverviewApi.getOverview(READ_LIMIT)
    const listed = unwrapItems(assertEnvelopeOk(answer, '加载账号失败').data).map(readRealAccount)
    unansweredSince = undefined
    isBackendSilent.value = false
    if (!isWanted() || !counts()) return false
    readAt.value = new Date()
    accounts.value = listed
    const before = selectedAccountId.value
    if (!listed.some(isSelected)) selectedAccountId.value = listed[0]?.realAccountId ?? null
    return selectedAccountId.value !== before
  }

  async function poll(): Promise<void> {
    // The next tick reads again, and a lasting silence is shown.
    const hasMoved = await loadAccounts(() => !document.hidden).catch(() => false)
    if (hasMoved) onSelectionMoved()
  }

  const poller = usePoller(poll, POLL_MS, { restWhileHidden: true })
  const silenceWatch = usePoller(() => {
    isBackendSilent.value = unansweredSince !== undefined && Date.now() - unansweredSince >= SILENCE_MS
  }, POLL_MS)

  function startPolling(): void {
    poller.start()
    silenceWatch.start()
  }

  return { accounts, selectedAccountId, selectedAccount, readAt, isBackendSilent, loadAccounts, startPolling }
}
