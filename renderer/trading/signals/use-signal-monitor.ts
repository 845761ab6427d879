import { computed, onScopeDispose, ref, watch } from 'vue'
import type { ApiEnvelope } from '@/common/envelope'
import { getUserId } from '@/renderer/shell/auth/session'
import { assertEnvelopeOk } from '@/renderer/trading/api/envelope'
import { textOf } from '@/renderer/trading/api/fields'
import { liveTradingApi } from '@/renderer/trading/api/live-trading-api'
import { signalMonitorApi as api } from '@/renderer/trading/api/signals/signal-monitor-api'
import { usePagedRecord, useRecord } from '@/renderer/trading/shared/records/use-record'
import { reported, reportFailure } from '@/renderer/trading/shared/report-failure'
import { toast } from '@/renderer/ui/overlays/toast'
import { joinReads } from '@/renderer/utils/use-list-state'
import { usePoller } from '@/renderer/utils/use-poller'
import { signalIdsOf, type SignalTab } from './signal-texts'

const POLL_MS = 10_000
const PAGE_SIZE = 50

/** The signals, hedges and self-trade interceptions of one capital unit. Only the open tab is read. */
export function useSignalMonitor() {
  const unitId = ref<number>()
  const tab = ref<SignalTab>('pending')
  let isLeft = false
  onScopeDispose(() => (isLeft = true))

  const unitList = useRecord((options) => liveTradingApi.listAssetUnits(options), '加载资产单元失败')
  const units = computed(() => unitList.data.value ?? [])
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

  const read = async (how: 'load' | 'poll') => (units.value.length > 0 || (await readUnits(how))) && readUnit(how)
  const load = () => reported(read('load'), '加载信号监控失败')
  const poller = usePoller(() => read('poll'), POLL_MS)

  async function start(): Promise<void> {
    // Started first, so that a hung first load does not leave the page empty for good.
    poller.start()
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

  const isConfirming = ref(false)
  const batchIds = computed(() => signalIdsOf(lists.pending.rows.value))

  async function confirm(
    signalIds: number[],
    send: () => Promise<ApiEnvelope>,
    texts: { refused: string; done: string; failed: string },
  ): Promise<void> {
    if (isConfirming.value || !signalIds.length) return
    isConfirming.value = true
    try {
      const { message } = assertEnvelopeOk(await send(), texts.refused)
      toast.success(textOf(message) || texts.done)
      dropConfirmed(signalIds)
      await readUnit('load')
    } catch (error) {
      reportFailure(error, texts.failed)
    } finally {
      isConfirming.value = false
    }
  }

  /** The reload may fail or read another tab; a confirmed signal must not be offered again meanwhile. */
  function dropConfirmed(signalIds: number[]): void {
    const { data, rows, abort } = lists.pending
    abort()
    data.value &&= { ...data.value, rows: rows.value.filter(({ signalId = 0 }) => !signalIds.includes(signalId)) }
  }

  const confirmOne = (signalId: number) =>
    confirm([signalId], () => api.confirmSignal(signalId, { operator: getUserId(), note: '信号监控页面人工确认' }), {
      refused: '确认失败',
      done: '信号已确认',
      failed: '确认信号失败',
    })

  const confirmBatch = () =>
    confirm(
      batchIds.value,
      () => api.batchConfirm(batchIds.value, { operator: getUserId(), note: '批量确认待执行信号' }),
      {
        refused: '批量确认失败',
        done: '批量确认完成',
        failed: '批量确认失败',
      },
    )

  return {
    units,
    unitId,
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
    reloadAfterNewItem: () => reported(readUnit('load', tab.value === 'pending'), '新增监控项失败'),
  }
}
