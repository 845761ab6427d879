import { shallowRef } from 'vue'
import { useLatest } from '@/renderer/utils/use-latest'
import { accountPartitionApi } from '@/renderer/trading/api/account-partition-api'
import type { PartitionOverview } from '@/renderer/trading/api/accounting-records'
import { assertEnvelopeOk } from '@/renderer/trading/api/envelope'
import { POLL_LIMIT } from '@/renderer/trading/api/poll-limit'

/** The internal ledger of one account: what its capital units hold. */
export function useLedger() {
  const ledger = shallowRef<PartitionOverview | null>(null)
  const latest = useLatest()

  async function load(realAccountId: number, options?: typeof POLL_LIMIT): Promise<void> {
    const response = await latest.refresh(async (signal) =>
      assertEnvelopeOk(
        await accountPartitionApi.getPartitionOverview(realAccountId, { signal, ...options }),
        '加载分仓失败',
      ),
    )
    if (response) ledger.value = response.data ?? null
  }

  /** Call when the selected account changes: requests in flight become stale. */
  function clear(): void {
    latest.abort()
    ledger.value = null
  }

  return { ledger, load, clear }
}
