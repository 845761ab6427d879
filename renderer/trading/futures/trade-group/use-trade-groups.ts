import { computed, ref, shallowRef, watch } from 'vue'
import { getUserId } from '@/renderer/shell/auth/session'
import { useLatest } from '@/renderer/utils/use-latest'
import { usePoller } from '@/renderer/utils/use-poller'
import { READ_LIMIT } from '@/renderer/trading/api/read-limit'
import { firmofferApi } from '@/renderer/trading/api/futures-api'
import { askBackend } from '@/renderer/trading/shared/ask-backend'
import type { TradeGroup } from '@/renderer/trading/api/futures-records'

const TRADE_GROUP_POLL_INTERVAL_MS = 3000

/** The trade groups that wait for the user's word, one of them on screen. `onAnswered` follows each word taken. */
export function useTradeGroups(onAnswered: () => unknown) {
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

  async function load() {
    try {
      const answer = await latest((signal) => firmofferApi.listAwaitingTradeGroups({ signal, ...READ_LIMIT }))
      if (!answer) return
      const shown = current.value?.tradeGroupId
      groups.value = Array.isArray(answer.data) ? answer.data : []
      position.value = Math.max(
        0,
        groups.value.findIndex(({ tradeGroupId }) => tradeGroupId === shown),
      )
    } catch (error) {
      // No toast every three seconds: the page's lists tell of a backend that does not answer.
      console.error('fetchAwaitingTradeGroups failed', error)
    }
  }

  /** Its word is given or its time is over; the next read confirms it. */
  async function drop(group: TradeGroup) {
    groups.value = groups.value.filter(({ tradeGroupId }) => tradeGroupId !== group.tradeGroupId)
    await load()
  }

  async function answer(action: 'confirm' | 'reject') {
    const group = current.value
    if (!group || submitAction.value) return
    submitAction.value = action
    const [submit, failure] =
      action === 'confirm'
        ? [firmofferApi.confirmTradeGroup, '交易组确认失败']
        : [firmofferApi.rejectTradeGroup, '交易组拒绝失败']
    const word = { userId: getUserId(), deviceInfo: { source: 'desktop_client' } } as const
    const taken = await askBackend(submit(group.tradeGroupId, word), failure)
    submitAction.value = ''
    if (!taken) return load()
    onAnswered()
    await drop(group)
  }

  void load()
  usePoller(() => submitAction.value || load(), TRADE_GROUP_POLL_INTERVAL_MS).start()

  return {
    groups,
    index,
    current,
    submitAction,
    highlightToken,
    load,
    answer,
    prev: () => (position.value = Math.max(0, index.value - 1)),
    next: () => (position.value = Math.min(index.value + 1, groups.value.length - 1)),
    expire: () => current.value && drop(current.value),
  }
}
