import { computed, ref, watch } from 'vue'
import { getUserId } from '@/renderer/shell/auth/session'
import type { RequestOptions } from '@/renderer/shell/http'
import { useListState } from '@/renderer/utils/use-list-state'
import { usePoller } from '@/renderer/utils/use-poller'
import { assertEnvelopeOk } from '@/renderer/trading/api/envelope'
import { firmofferApi } from '@/renderer/trading/api/futures-api'
import type { TradeGroup } from '@/renderer/trading/api/futures-records'
import { REPORT_OK_CODES } from '@/renderer/trading/api/live-strategy/account-report-api'
import { POLL_LIMIT } from '@/renderer/trading/api/poll-limit'
import { runCommand } from '@/renderer/trading/shared/commands/run-command'
import { isBusy, isLocked, unlock } from '@/renderer/trading/shared/commands/under-way'
import { isExpired } from './deadline'

const TRADE_GROUP_POLL_INTERVAL_MS = 3000

/** Expired groups that the backend may still list. They stay closed, also on the next page. */
const closed = new Set<TradeGroup['tradeGroupId']>()
const isClosed = ({ tradeGroupId, confirmExpiresAt }: TradeGroup) =>
  // The computer's clock may have been wrong when it was closed.
  closed.has(tradeGroupId) && isExpired(confirmExpiresAt, Date.now())

/** The trade groups awaiting confirmation, one of them on screen. `onDecided` runs after each accepted decision. */
export function useTradeGroups(onDecided: () => unknown) {
  const reads = useListState<TradeGroup[]>([], () => '未能读取待确认的交易组，可能有交易正在等待您确认')
  const keyOf = ({ tradeGroupId }: TradeGroup) => `decide trade group ${tradeGroupId}`
  /** A decided group may be left before the response, and goes by itself when that takes long. */
  const isOffered = (group: TradeGroup) => !isBusy(keyOf(group)) || isLocked(keyOf(group))
  const groups = computed(() => reads.data.filter(isOffered))
  const position = ref(0)
  const index = computed(() => Math.min(position.value, groups.value.length - 1))
  const current = computed((): TradeGroup | undefined => groups.value[index.value])
  const lastAction = ref<'confirm' | 'reject'>('confirm')
  const submitAction = computed(() => (current.value && isBusy(keyOf(current.value)) ? lastAction.value : ''))

  const highlightToken = ref(0)
  watch(
    () => groups.value.map(({ tradeGroupId }) => tradeGroupId).join(),
    () => (highlightToken.value += 1),
  )

  async function readGroups(options: RequestOptions): Promise<TradeGroup[]> {
    const response = await firmofferApi.listAwaitingTradeGroups(options)
    // Whatever the code, a list that comes counts. A refusal brings none, which must not look like nothing to confirm.
    return response.data?.length ? response.data : (assertEnvelopeOk(response, '', REPORT_OK_CODES).data ?? [])
  }

  /** Keeps the group on the screen while it waits. */
  function merge(listed: TradeGroup[]): TradeGroup[] {
    const open = listed.filter((group) => !isClosed(group))
    const shown = current.value?.tradeGroupId
    position.value = Math.max(
      0,
      open.filter(isOffered).findIndex(({ tradeGroupId }) => tradeGroupId === shown),
    )
    return open
  }

  const load = () => reads.load((signal) => readGroups({ signal }), merge)

  /** Removes a decided or expired group at once, then reloads. */
  async function drop(group: TradeGroup) {
    reads.amend(reads.data.filter(({ tradeGroupId }) => tradeGroupId !== group.tradeGroupId))
    await load()
  }

  function close(): void {
    if (!current.value) return
    closed.add(current.value.tradeGroupId)
    void drop(current.value)
  }

  async function decide(action: 'confirm' | 'reject') {
    const group = current.value
    if (!group || submitAction.value) return
    const submit = action === 'confirm' ? firmofferApi.confirmTradeGroup : firmofferApi.rejectTradeGroup
    const decision = { userId: getUserId(), deviceInfo: { source: 'desktop_client' } } as const
    lastAction.value = action
    const isShown = () => isLocked(keyOf(group)) && current.value?.tradeGroupId === group.tradeGroupId
    const outcome = await runCommand({
      key: keyOf(group),
      subject: { name: group.productStrategyName, isShown },
      send: () => submit(group.tradeGroupId, decision),
      done(message) {
        // Without a response it may as well have expired.
        if (message === undefined) return '交易组已不在待确认列表，请在实盘日志中核对'
        return action === 'confirm' ? '交易组已确认' : '交易组已拒绝'
      },
      failed: action === 'confirm' ? '交易组确认失败' : '交易组拒绝失败',
      async check() {
        const listed = await readGroups(POLL_LIMIT)
        return !listed.some(({ tradeGroupId }) => tradeGroupId === group.tradeGroupId)
      },
    })
    if (outcome === 'done') {
      onDecided()
      await drop(group)
    } else {
      await load()
    }
  }

  void load()
  usePoller(async () => {
    if (!submitAction.value) await reads.refresh((signal) => readGroups({ signal, ...POLL_LIMIT }), merge)
  }, TRADE_GROUP_POLL_INTERVAL_MS).start()

  return {
    reads,
    groups,
    index,
    current,
    submitAction,
    highlightToken,
    load,
    decide,
    prev: () => (position.value = Math.max(0, index.value - 1)),
    next: () => (position.value = Math.min(index.value + 1, groups.value.length - 1)),
    /** Closes an expired group, or lets a decision go on by itself. */
    leave(): void {
      if (submitAction.value) unlock(keyOf(current.value!))
      else close()
    },
    expire: close,
  }
}
