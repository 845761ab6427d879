/*
 * Opens a netting batch in a dialog, reads its detail and sends the user's decision to repair or
 * ignore it. The dialog read holds what was asked for and what has come back; opened joins the
 * two, and a decision takes its batch from there. runCommand carries the decision out, with check
 * to find out its effect and refresh to close the dialog. A decision does nothing until the detail
 * has been read.
 */
import { computed } from 'vue'
import { getUserId } from '@/renderer/shell/auth/session'
import { accountPartitionApi as api } from '@/renderer/trading/api/account-partition-api'
import type { NettingHistory, NettingHistoryDetail } from '@/renderer/trading/api/accounting-records'
import { assertEnvelopeOk } from '@/renderer/trading/api/envelope'
import { POLL_LIMIT } from '@/renderer/trading/api/poll-limit'
import { runCommand } from '@/renderer/trading/shared/commands/run-command'
import { isBusy } from '@/renderer/trading/shared/commands/under-way'
import { useDialogRead } from '@/renderer/trading/shared/records/use-dialog-read'
import { upper } from '@/renderer/trading/shared/sheets/formats'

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
  /** Missing until it has been read. */
  detail?: NettingHistoryDetail
}

const LOAD_FAILED = '加载轧差明细失败'

/** The detail of one netting batch of one account, and the decision on it. */
export function useNettingDetail(accountId: number, onDecided: () => unknown) {
  const dialog = useDialogRead(async ({ batch }: OpenBatch, signal) => {
    const response = await api.getNettingHistoryDetail(accountId, batch.historyId, { signal })
    // An empty object stands for a response without data, so the detail counts as read and a
    // decision becomes possible.
    return assertEnvelopeOk(response, LOAD_FAILED).data ?? {}
  }, LOAD_FAILED)
  const { subject: asked, content, reads, close } = dialog

  // Once the detail has been read, its batch replaces the one from the list, which then only lends
  // its id if the read one has none. Each recomputation makes a new object, and decideNetting
  // relies on that identity.
  const opened = computed((): OpenBatch | undefined => {
    if (!asked.value) return undefined
    const { mode, batch } = asked.value
    const detail = content.value
    const { history } = detail ?? {}
    return { mode, detail, batch: { ...(history ?? batch), historyId: history?.historyId ?? batch.historyId } }
  })

  async function openNettingDetail(batch: NettingHistory, mode: OpenBatch['mode']): Promise<void> {
    // Without an id, or with 0, there is nothing to read and the dialog stays closed.
    if (batch.historyId) await dialog.open({ mode, batch })
  }

  const keyOf = (action: NettingDecision, { historyId }: NettingHistory) => `${action} batch ${historyId}`
  // Asks by key for either action, so a running repair also blocks an ignore of the same batch.
  const decisionInFlight = computed(() => {
    const { batch } = opened.value ?? {}
    return batch && (['repair', 'ignore'] as const).find((action) => isBusy(keyOf(action, batch)))
  })

  async function decideNetting(action: NettingDecision): Promise<void> {
    const decided = opened.value
    if (!decided?.detail || decisionInFlight.value) return
    const { historyId, symbol } = decided.batch
    const { send, reason, done, failed, results } = DECISIONS[action]
    await runCommand({
      key: keyOf(action, decided.batch),
      payload: [accountId, historyId],
      subject: { name: symbol, isShown: () => opened.value === decided },
      // Apart from the action, the request id is built just from the id and time that runCommand
      // passes in, so the same pair gives the same request id again.
      send: ({ id, time }) =>
        send(accountId, historyId, `netting-${action}-${time}-${id.slice(0, 6)}`, getUserId(), reason),
      done: () => done,
      failed,
      // Reads the batch anew and compares its state with those that the chosen action leads to.
      async check() {
        const { data } = assertEnvelopeOk(await api.getNettingHistoryDetail(accountId, historyId, POLL_LIMIT), '')
        return results.includes(upper(data?.history?.resultStatus))
      },
      async refresh(isDone) {
        if (!isDone) return
        // Another batch may have been opened while the command ran, and that dialog must stay
        // open. onDecided is called in either case.
        if (opened.value === decided) close()
        await onDecided()
      },
    })
  }

  return { opened, reads, decisionInFlight, openNettingDetail, decideNetting, close }
}
