import { computed, ref, shallowRef, watch } from 'vue'
import { getUserId } from '@/renderer/shell/auth/session'
import { useLatest } from '@/renderer/utils/use-latest'
import { usePoller } from '@/renderer/utils/use-poller'
import { firmofferApi } from '@/renderer/trading/api/futures-api'
import type { TradeGroup } from '@/renderer/trading/api/futures-records'
import { assertEnvelopeOk, isEnvelope } from '@/renderer/trading/api/envelope'
import { POLL_LIMIT } from '@/renderer/trading/api/poll-limit'
import { reportFailure } from '@/renderer/trading/shared/report-failure'

const TRADE_GROUP_POLL_INTERVAL_MS = 3000

/** The trade groups awaiting confirmation, one of them on screen. `onDecided` runs after each accepted decision. */
export function useTradeGroups(onDecided: () => unknown) {
  const groups = shallowRef<TradeGroup[]>([])
  const position = ref(0)
  const index = computed(() => Math.min(position.value, groups.value.length - 1))
  const current = computed((): TradeGroup | undefined => groups.value[index.value])
  const submitAction = ref<'confirm' | 'reject' | ''>('')
  const latest = useLatest()

  const highlightToken = ref(0)
  watch(
    () => groups.value.map(({ tradeGroupId }) => tradeGroupId).join(),
    () => (highlightToken.value += 1),
  )

  async function load({ isPoll = false } = {}) {
    try {
      const awaiting = await (isPoll ? latest.refresh : latest)(async (signal) => {
        const response = await firmofferApi.listAwaitingTradeGroups({ signal, ...(isPoll && POLL_LIMIT) })
        // This endpoint has no success code: only its data counts.
        if (!isEnvelope(response)) throw new Error('The response is not an envelope')
        return response.data ?? []
      })
      if (!awaiting) return
      const shown = current.value?.tradeGroupId
      groups.value = awaiting
      position.value = Math.max(
        0,
        groups.value.findIndex(({ tradeGroupId }) => tradeGroupId === shown),
      )
    } catch (error) {
      // No toast every three seconds: the page's lists already report an unreachable backend.
      console.error('fetchAwaitingTradeGroups failed', error)
    }
  }

  /** Removes a decided or expired group at once, then reloads. */
  async function drop(group: TradeGroup) {
    groups.value = groups.value.filter(({ tradeGroupId }) => tradeGroupId !== group.tradeGroupId)
    await load()
  }

  async function decide(action: 'confirm' | 'reject') {
    const group = current.value
    if (!group || submitAction.value) return
    submitAction.value = action
    const [submit, failure] =
      action === 'confirm'
        ? [firmofferApi.confirmTradeGroup, '交易组确认失败']
        : [firmofferApi.rejectTradeGroup, '交易组拒绝失败']
    const decision = { userId: getUserId(), deviceInfo: { source: 'desktop_client' } } as const
    try {
      assertEnvelopeOk(await submit(group.tradeGroupId, decision), failure)
    } catch (error) {
      reportFailure(error, failure)
      return load()
    } finally {
      submitAction.value = ''
    }
    onDecided()
    await drop(group)
  }

  void load()
  usePoller(() => submitAction.value || load({ isPoll: true }), TRADE_GROUP_POLL_INTERVAL_MS).start()

  return {
    groups,
    index,
    current,
    submitAction,
    highlightToken,
    load,
    decide,
    prev: () => (position.value = Math.max(0, index.value - 1)),
    next: () => (position.value = Math.min(index.value + 1, groups.value.length - 1)),
    expire: () => current.value && drop(current.value),
  }
}
