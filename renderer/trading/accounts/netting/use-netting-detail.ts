import { computed, shallowRef } from 'vue'
import { getUserId } from '@/renderer/shell/auth/session'
import { accountPartitionApi as api } from '@/renderer/trading/api/account-partition-api'
import type { NettingHistory, NettingHistoryDetail } from '@/renderer/trading/api/accounting-records'
import { assertEnvelopeOk } from '@/renderer/trading/api/envelope'
import { POLL_LIMIT } from '@/renderer/trading/api/poll-limit'
import { runCommand } from '@/renderer/trading/shared/commands/run-command'
import { isBusy } from '@/renderer/trading/shared/commands/under-way'
import { reportFailure } from '@/renderer/trading/shared/report-failure'
import { upper } from '@/renderer/trading/shared/sheets/formats'
import { useLatest } from '@/renderer/utils/use-latest'

const DECISIONS = {
  repair: {
    send: api.repairNettingHistory,
    reason: '轧差汇总批量补差',
    done: '补差请求已提交',
    failed: '补差失败',
    /** The states of a batch that show that the decision has arrived. */
    results: ['REPAIR_SUBMITTED', 'ALIGNED'],
  },
  ignore: {
    send: api.ignoreNettingHistory,
    reason: '本次轧差不再处理',
    done: '该批次已忽略',
    failed: '忽略失败',
    results: ['MANUALLY_ACCEPTED'],
  },
}

export type NettingDecision = keyof typeof DECISIONS

export interface OpenBatch {
  mode: 'view' | 'process'
  batch: NettingHistory
  detail: NettingHistoryDetail
}

/** The detail of one netting batch of one account, and the decision on it. */
export function useNettingDetail(accountId: number, onDecided: () => unknown) {
  const opened = shallowRef<OpenBatch>()
  const latest = useLatest()

  async function openNettingDetail(row: NettingHistory, mode: OpenBatch['mode']): Promise<void> {
    if (!row.historyId) return
    try {
      const response = await latest(async (signal) =>
        assertEnvelopeOk(await api.getNettingHistoryDetail(accountId, row.historyId, { signal }), '加载轧差明细失败'),
      )
      if (!response) return
      const detail = response.data ?? {}
      const batch = { ...(detail.history ?? row), historyId: detail.history?.historyId ?? row.historyId }
      opened.value = { mode, batch, detail }
    } catch (error) {
      reportFailure(error, '加载轧差明细失败')
    }
  }

  const keyOf = (action: NettingDecision, { historyId }: NettingHistory) => `${action} batch ${historyId}`
  const decisionInFlight = computed(() => {
    const { batch } = opened.value ?? {}
    return batch && (['repair', 'ignore'] as const).find((action) => isBusy(keyOf(action, batch)))
  })

  async function decideNetting(action: NettingDecision): Promise<void> {
    const decided = opened.value
    if (!decided || decisionInFlight.value) return
    const { historyId, symbol } = decided.batch
    const { send, reason, done, failed, results } = DECISIONS[action]
    const outcome = await runCommand({
      key: keyOf(action, decided.batch),
      payload: [accountId, historyId],
      subject: { name: symbol, isShown: () => opened.value === decided },
      send: ({ id, time }) =>
        send(accountId, historyId, `netting-${action}-${time}-${id.slice(0, 6)}`, getUserId(), reason),
      done: () => done,
      failed,
      async check() {
        const { data } = assertEnvelopeOk(await api.getNettingHistoryDetail(accountId, historyId, POLL_LIMIT), '')
        return results.includes(upper(data?.history?.resultStatus))
      },
    })
    if (outcome !== 'done') return
    if (opened.value === decided) opened.value = undefined
    onDecided()
  }

  return { opened, decisionInFlight, openNettingDetail, decideNetting, close: () => (opened.value = undefined) }
}
