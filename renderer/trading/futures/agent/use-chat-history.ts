import { until } from '@vueuse/core'
import { nextTick, type Ref } from 'vue'
import { fetchStrategyChats, type StrategyChat } from '@/renderer/trading/api/live-strategy/agent-chat-api'
import { describeRequestError } from '@/renderer/trading/api/envelope'
import { POLL_LIMIT } from '@/renderer/trading/api/poll-limit'
import { useLatest } from '@/renderer/utils/use-latest'
import { useListState } from '@/renderer/utils/use-list-state'
import { usePoller } from '@/renderer/utils/use-poller'
import { chatsToMessages, shiftTurns, withNewChats } from './stored-chats'
import type { AgentMessages } from './use-agent-messages'
import type { AgentScroll } from './use-agent-scroll'

const CHATS_POLL_INTERVAL_MS = 12_000
const historyPageSize = 5

/**
 * The stored chats of one live strategy: older pages on demand, new ones by polling. A streaming reply addresses its
 * messages by index, so the list is never rearranged while `isSending`.
 */
export function useChatHistory(
  productStrategyId: number | string,
  { messages, setMessages }: Pick<AgentMessages, 'messages' | 'setMessages'>,
  scroll: Pick<AgentScroll, 'shouldFollowChatBottom' | 'scrollToBottom' | 'keepPosition'>,
  isSending: Readonly<Ref<boolean>>,
) {
  /** The chats themselves are in `messages`. */
  const reads = useListState(undefined, (error) => describeRequestError(error, '加载对话记录失败'))
  const latest = useLatest()
  let loadedChats: StrategyChat[] = []
  let historyPageNo = 1
  let hasMoreHistory = true

  const pageQuery = (pageNo: number) => ({ productStrategyId, pageNo, pageSize: historyPageSize })
  // Each new exchange shifts the pages, so they overlap.
  const notLoaded = (chats: StrategyChat[]) => chats.filter((chat) => !loadedChats.some(({ id }) => id === chat.id))

  function prepend(chats: StrategyChat[]) {
    loadedChats = [...chats, ...loadedChats]
    setMessages([...chatsToMessages(chats), ...shiftTurns(messages.value, chats.length)])
  }

  async function readPage(pageNo: number, signal: AbortSignal): Promise<void> {
    const { items, totalPages } = await fetchStrategyChats(pageQuery(pageNo), { signal })
    if (isSending.value) await until(isSending).toBe(false)
    signal.throwIfAborted()
    historyPageNo = pageNo
    hasMoreHistory = items.length > 0 && (totalPages > 0 ? pageNo < totalPages : items.length >= historyPageSize)
    const chats = notLoaded(items)
    // Nothing would change, so no further scroll would ask for the next page.
    if (chats.length === 0 && hasMoreHistory && pageNo < totalPages) return readPage(pageNo + 1, signal)
    await scroll.keepPosition(() => prepend(chats))
    if (pageNo === 1) scroll.scrollToBottom(true)
  }

  const loadPage = (pageNo: number) =>
    reads.load(
      (signal) => readPage(pageNo, signal),
      () => undefined,
    )

  async function refreshLatest() {
    if (reads.loading || isSending.value) return
    try {
      const page = await latest((signal) => fetchStrategyChats(pageQuery(1), { signal, ...POLL_LIMIT }))
      const chats = notLoaded(page?.items ?? [])
      if (chats.length === 0 || isSending.value) return
      const wasFollowing = scroll.shouldFollowChatBottom.value
      setMessages(withNewChats(messages.value, loadedChats.length, chats))
      loadedChats = [...loadedChats, ...chats]
      await nextTick()
      if (wasFollowing) scroll.scrollToBottom(true)
    } catch (error) {
      console.error('refresh latest firmoffer chats failed:', error)
    }
  }

  void loadPage(1)
  const poller = usePoller(refreshLatest, CHATS_POLL_INTERVAL_MS)
  poller.start()

  return {
    reads,
    poller,
    async loadOlder() {
      if (hasMoreHistory && !reads.loading && !isSending.value) await loadPage(historyPageNo + 1)
    },
  }
}
