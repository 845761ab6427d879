import { ref, type Ref } from 'vue'
import { signalMonitorApi } from '@/renderer/trading/api/signals/signal-monitor-api'
import { usePagedRecord } from '@/renderer/trading/shared/records/use-record'
import { PAGE_SIZE } from '@/renderer/trading/shared/sheets/pager-rules'

/** The self-trade interceptions of an account. The search text filters the page shown and survives a change of account. */
export function useSelfTrades(accountId: Ref<number | null>) {
  const list = usePagedRecord(
    (page, options) =>
      signalMonitorApi.getAccountSelfTradeEvents(accountId.value!, { page, pageSize: PAGE_SIZE }, options),
    '加载防自成交失败',
  )
  return { ...list, keyword: ref('') }
}
