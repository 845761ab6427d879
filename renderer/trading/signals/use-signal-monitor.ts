import { computed, onScopeDispose, ref, shallowReactive, watch } from 'vue'
import { getUserId } from '@/renderer/shell/auth/session'
import { assertEnvelopeOk, describeRequestError, refusalCodeOf } from '@/renderer/trading/api/envelope'
import { liveTradingApi } from '@/renderer/trading/api/live-trading-api'
import { signalMonitorApi as api } from '@/renderer/trading/api/signals/signal-monitor-api'
import { POLL_LIMIT } from '@/renderer/trading/api/poll-limit'
import { runCommand, type Command } from '@/renderer/trading/shared/commands/run-command'
import { isBusy } from '@/renderer/trading/shared/commands/under-way'
import { useSubject } from '@/renderer/trading/shared/commands/subject'
import { usePagedRecord, useRecord } from '@/renderer/trading/shared/records/use-record'
import { reported } from '@/renderer/trading/shared/report-failure'
import { toast } from '@/renderer/ui/overlays/toast'
import { joinReads } from '@/renderer/utils/use-list-state'
import { usePoller } from '@/renderer/utils/use-poller'
import { signalIdsOf, signalsText, type SignalTab } from './signal-texts'

const POLL_MS = 10_000
const PAGE_SIZE = 50

/** The confirmation that each signal is part of. It may outlive the page, and the signal is still listed on the next one. */
const confirmations = shallowReactive(new Map<number, string>())

/** The signals, hedges and self-trade interceptions of one capital unit. Only the open tab is read. */
export function useSignalMonitor() {
  const unitId = ref<number>()
  const tab = ref<SignalTab>('pending')
  let isLeft = false
  onScopeDispose(() => (isLeft = true))

  const unitList = useRecord((options) => liveTradingApi.listAssetUnits(options), '加载资产单元失败')
  const units = computed(() => unitList.data.value ?? [])
  const nameUnit = useSubject(unitId)
  const subjectOf = (id: number) =>
    nameUnit(id, units.value.find(({ assetUnitId }) => assetUnitId === id)?.assetUnitName)
  const overview = useRecord((options) => api.getOverview(unitId.value!, options), '加载信号概览失败')
  const lists = {
    pending: usePagedRecord(
      (page, options) => api.getPending(unitId.value!, page, PAGE_SIZE, options),
      '加载待执行信号失败',
    ),
    hedges: usePagedRecord(
      (page, options) => api.getCrossStrategyHedges(unitId.value!, page, PAGE_SIZE, options),
      '加载跨策略对冲失败',
    ),
    'self-trade': usePagedRecord(
      (page, options) => api.getSelfTradeEvents(unitId.value!, page, PAGE_SIZE, options),
      '加载防自成交记录失败',
    ),
  }
  const list = computed(() => lists[tab.value])

  watch(unitId, () => [overview, ...Object.values(lists)].forEach((record) => record.clear()), { flush: 'sync' })
  // Signals that were pending minutes ago must not be confirmed when the tab opens again.
  watch(tab, (_opened, left) => lists[left].clear(), { flush: 'sync' })

  async function readUnits(how: 'load' | 'poll'): Promise<boolean> {
    if (!(await unitList[how]())) return false
    if (!units.value.some((unit) => unit.assetUnitId === unitId.value)) unitId.value = units.value[0]?.assetUnitId
    return true
  }

  async function readUnit(how: 'load' | 'poll', withList = true): Promise<boolean> {
    if (unitId.value === undefined || isLeft) return true
    return (await Promise.all([overview[how](), !withList || list.value[how]()])).every(Boolean)
  }

  const isListed = () => units.value.length > 0
  const read = async (how: 'load' | 'poll') => (isListed() || (await readUnits(how))) && readUnit(how)
  const load = () => reported(read('load'), '加载信号监控失败')
  /** The first units bring the rest along. From then on each read polls by itself: one that hangs holds up no other. */
  const pollers = [
    () => isListed() && overview.poll(),
    () => isListed() && list.value.poll(),
    () => isListed() || read('poll'),
  ].map((poll) => usePoller(poll, POLL_MS))

  async function start(): Promise<void> {
    // Started first, so that a hung first load does not leave the page empty for good.
    for (const poller of pollers) poller.start()
    await load()
  }

  async function refresh(): Promise<void> {
    if ((await reported(readUnits('load'), '刷新失败')) && (await load())) toast.success('信号监控数据已刷新')
  }

  async function chooseUnit(id: number): Promise<void> {
    if (id === unitId.value) return
    unitId.value = id
    await load()
  }

  async function switchTab(name: SignalTab): Promise<void> {
    if (name === tab.value) return
    tab.value = name
    await load()
  }

  const isConfirming = (signalId = 0) => isBusy(confirmations.get(signalId) ?? '')
  const batchIds = computed(() =>
    signalIdsOf(lists.pending.rows.value.filter((leg) => !leg.isSettled)).filter((id) => !isConfirming(id)),
  )

  /** Whether any of the signals still waits, on whatever page it stands by now. */
  async function areWaiting(assetUnitId: number, signalIds: number[]): Promise<boolean> {
    for (let page = 1, pageCount = 1; page <= pageCount; page++) {
      const { data } = assertEnvelopeOk(await api.getPending(assetUnitId, page, PAGE_SIZE, POLL_LIMIT), '')
      if (signalIdsOf(data!.rows).some((id) => signalIds.includes(id))) return true
      pageCount = data!.pageCount
    }
    return false
  }

  async function confirm(signalIds: number[], command: Pick<Command, 'send' | 'failed'>, done: string): Promise<void> {
    if (!signalIds.length || signalIds.some(isConfirming)) return
    const assetUnitId = unitId.value!
    const key = `confirm signals ${signalIds.join()}`
    for (const id of signalIds) confirmations.set(id, key)
    const isBatch = signalIds.length > 1
    await runCommand({
      ...command,
      key,
      // Several may be answered within a second.
      subject: { name: signalsText(lists.pending.rows.value, signalIds), isShown: () => false },
      refusal(error) {
        if (!isBatch || refusalCodeOf(error) === undefined) return undefined
        return ['批量确认未全部完成', describeRequestError(error, '')].filter(Boolean).join('，')
      },
      // Without a response they may as well have expired.
      done: (message) => (message === undefined ? '信号已不在待执行列表，请在委托中核对' : message || done),
      check: async () => !(await areWaiting(assetUnitId, signalIds)),
      async refresh(isDone) {
        if (!isDone) {
          // Some of a batch may have been confirmed. After a single refusal, rows would only move under the next press.
          if (isBatch && assetUnitId === unitId.value) await reported(readUnit('load'), '加载信号监控失败')
          return
        }
        const { loading, failure } = lists.pending.reads
        markSettled(signalIds)
        // While others wait, the next press is aimed at the row below: the next poll moves it, not this press.
        const mayMove = loading || !!failure || tab.value !== 'pending' || !batchIds.value.length
        await reported(readUnit('load', mayMove), '加载信号监控失败')
      },
    })
  }

  /** They must not be offered again before the list is read. */
  function markSettled(signalIds: number[]): void {
    const { data, rows, abort, show } = lists.pending
    abort()
    const marked = rows.value.map((leg) => (signalIds.includes(leg.signalId ?? 0) ? { ...leg, isSettled: true } : leg))
    if (data.value) show({ ...data.value, rows: marked })
  }

  function confirmOne(signalId: number) {
    const body = { operator: getUserId(), note: '信号监控页面人工确认' }
    const send = () => api.confirmSignal(signalId, body)
    return confirm([signalId], { send, failed: '确认失败' }, '信号已确认')
  }

  function confirmBatch() {
    const ids = batchIds.value
    const send = () => api.batchConfirm(ids, { operator: getUserId(), note: '批量确认待执行信号' })
    return confirm(ids, { send, failed: '批量确认失败' }, '批量确认完成')
  }

  return {
    units,
    unitId,
    subjectOf,
    tab,
    overview: overview.data,
    lists,
    list,
    reads: joinReads(() => [unitList.reads, overview.reads, list.value.reads], load),
    isConfirming,
    batchIds,
    start,
    refresh,
    chooseUnit,
    switchTab,
    turn: (page: number) => reported(list.value.load(page), '加载信号监控失败'),
    confirmOne,
    confirmBatch,
    reloadAfterNewItem: () => reported(readUnit('load', tab.value === 'pending'), '加载信号监控失败'),
  }
}
