import { shallowRef } from 'vue'
import { createReadOrder } from '@/renderer/utils/read-order'
import { assertEnvelopeOk } from '@/renderer/trading/api/envelope'
import { READ_LIMIT } from '@/renderer/trading/api/read-limit'
import { accountPartitionApi } from '@/renderer/trading/api/account-partition-api'
import type { PartitionOverview } from '@/renderer/trading/api/accounting-records'

/** The internal ledger of one account: what its capital units hold. */
export function useLedger() {
  const ledger = shallowRef<PartitionOverview | null>(null)
  const order = createReadOrder()

  async function load(realAccountId: number, signal?: AbortSignal): Promise<void> {
    const counts = order.start()
    const answer = await accountPartitionApi.getPartitionOverview(realAccountId, { ...READ_LIMIT, signal })
    const { data } = assertEnvelopeOk(answer, '加载分仓失败')
    if (counts()) ledger.value = data ?? null
  }

  /** Another account is shown: what is on its way for the former one is not wanted. */
  function clear(): void {
    order.drop()
    ledger.value = null
  }

  return { ledger, load, clear }
}
