import { until } from '@vueuse/core'
import { nextTick, toRef, type Ref } from 'vue'
import {
  fetchStrategyChats,
  type StrategyChat,
  type StrategyChatPage,
} from '@/renderer/trading/api/live-strategy/agent-chat-api'
import { describeRequestError } from '@/renderer/trading/api/envelope'
import { POLL_LIMIT } from '@/renderer/trading/api/poll-limit'
import { joinReads, useListState } from '@/renderer/utils/use-list-state'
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
  const reasonOf = (error: unknown) => describeRequestError(error, '加载对话记录失败')
  /** How many chats have been read; they themselves are in `messages`. */
  const reads = useListState(0, reasonOf)
  /** The newest chats are read apart: they say nothing of older ones that could not be read. */
  const tail = useListState<void>(undefined, reasonOf)
  let loadedChats: StrategyChat[] = []
  /** Whether the latest exchanges have ever been read. */
  let isLoaded = false
  let historyPageNo = 1
  let hasMoreHistory = true

  const pageQuery = (pageNo: number) => ({ productStrategyId, pageNo, pageSize: historyPageSize })
  const hasOlder = ({ items, totalPages }: StrategyChatPage, pageNo: number) =>
    items.length > 0 && (totalPages > 0 ? pageNo < totalPages : items.length >= historyPageSize)
  // Each new exchange shifts the pages, so they overlap.
  const without = (known: StrategyChat[], chats: StrategyChat[]) =>
    chats.filter((chat) => !known.some(({ id }) => id === chat.id))

  /** The first chats may hold turns that were streamed before they came; older ones cannot. */
  function prepend(chats: StrategyChat[]) {
    const merged = loadedChats.length
      ? [...chatsToMessages(chats), ...shiftTurns(messages.value, chats.length)]
      : withNewChats(messages.value, 0, chats)
    loadedChats = [...chats, ...loadedChats]
    setMessages(merged)
  }

  async function readPage(pageNo: number, signal: AbortSignal): Promise<void> {
    const turnsBefore = messages.value.length
    const page = await fetchStrategyChats(pageQuery(pageNo), { signal })
    if (isSending.value) await until(isSending).toBe(false)
    signal.throwIfAborted()
    // Whether this page is from before the new turn cannot be told, so that an older chat could pass for it.
    if (!loadedChats.length && messages.value.length > turnsBefore) return readPage(pageNo, signal)
    isLoaded = true
    historyPageNo = pageNo
    hasMoreHistory = hasOlder(page, pageNo)
    const chats = without(loadedChats, page.items)
    // Nothing would change, so no further scroll would ask for the next page.
    if (chats.length === 0 && hasMoreHistory && pageNo < page.totalPages) return readPage(pageNo + 1, signal)
    const wasFollowing = scroll.shouldFollowChatBottom.value
    await scroll.keepPosition(() => prepend(chats))
    if (pageNo === 1 && wasFollowing) scroll.scrollToBottom(true)
  }

  const loadPage = (pageNo: number) =>
    reads.load(
      (signal) => readPage(pageNo, signal),
      () => loadedChats.length,
    )

  /** The exchanges since the latest known one, oldest first. They may fill more than one page. */
  async function readNewer(signal: AbortSignal): Promise<StrategyChat[]> {
    let newer: StrategyChat[] = []
    for (let pageNo = 1; ; pageNo++) {
      const page = await fetchStrategyChats(pageQuery(pageNo), { signal, ...POLL_LIMIT })
      signal.throwIfAborted()
      const unknown = without(loadedChats, page.items)
      const added = without(newer, unknown)
      newer = [...added, ...newer]
      const meetsKnown = unknown.length < page.items.length || added.length === 0
      if (!isLoaded || meetsKnown || !hasOlder(page, pageNo)) return newer
    }
  }

  function append(newer: StrategyChat[]): void {
    // The next poll brings them.
    if (isSending.value) return
    const chats = without(loadedChats, newer)
    if (chats.length) {
      const wasFollowing = scroll.shouldFollowChatBottom.value
      setMessages(withNewChats(messages.value, loadedChats.length, chats))
      loadedChats = [...loadedChats, ...chats]
      if (wasFollowing) void nextTick(() => scroll.scrollToBottom(true))
    }
    // These are the chats that the first read, which failed, was to bring.
    if (isLoaded) reads.amend(loadedChats.length)
    else reads.show(loadedChats.length)
    isLoaded = true
  }

  async function refreshLatest() {
    if (!reads.loading && !isSending.value) await tail.refresh(readNewer, append)
  }

  void loadPage(1)
  const poller = usePoller(refreshLatest, CHATS_POLL_INTERVAL_MS)
  poller.start()

  return {
    reads: joinReads(() => [reads, tail], reads.retry),
    count: toRef(reads, 'data'),
    poller,
    async loadOlder() {
      if (hasMoreHistory && !reads.loading && !isSending.value) await loadPage(historyPageNo + 1)
    },
  }
}
