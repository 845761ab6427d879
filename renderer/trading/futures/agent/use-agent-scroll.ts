import { useEventListener, useResizeObserver } from '@vueuse/core'
import { nextTick, onScopeDispose, ref, type Ref } from 'vue'
import type { ExecutionBoxItem } from './flow/flow-items'

const NEAR_BOTTOM_PX = 24
const NEAR_TOP_PX = 300
const CARD_TOP_MARGIN_PX = 20
/** On a scaled screen the offset is a fraction but the sizes are rounded, so that even the true end differs by 1.6. */
const PULLED_PX = 2
/** A reader's scroll begins slowly. */
const MOVED_PX = 1
/** Content may still grow in the frames after an update. */
const SETTLING_FRAMES = 2

type Column = Readonly<Ref<HTMLElement | null>>

export type AgentScroll = ReturnType<typeof useAgentScroll>

/** A column follows its end until the user scrolls up, and again once the user is back near the end. */
function useFollowing(columnRef: Column) {
  const shouldFollow = ref(true)
  let lastTop = 0
  /** The end in the last frame, without the piece of a reply that has arrived since. */
  let seenEnd = 0
  /** The end when the present scroll began: the reply may grow on while a smooth scroll is on its way there. */
  let goal = 0
  let isScrolling = false
  const endOf = (column: HTMLElement) => column.scrollHeight - column.clientHeight
  useEventListener(columnRef, 'scrollend', () => (isScrolling = false))

  return {
    shouldFollow,
    scrollToEnd(force: boolean) {
      const column = columnRef.value
      if (!column) return
      shouldFollow.value ||= force
      if (shouldFollow.value) column.scrollTop = Math.ceil(endOf(column))
    },
    handleFrame() {
      if (columnRef.value) seenEnd = endOf(columnRef.value)
      if (!isScrolling) goal = seenEnd
    },
    handleScroll() {
      const column = columnRef.value
      if (!column) return
      const { scrollTop } = column
      const end = Math.min(endOf(column), seenEnd)
      // Content that shrinks moves the column up as well, but to its end.
      const slack = end < seenEnd ? PULLED_PX : MOVED_PX
      if (scrollTop < lastTop && end - scrollTop > slack) shouldFollow.value = false
      else if (Math.min(end, goal) - scrollTop <= NEAR_BOTTOM_PX) shouldFollow.value = true
      lastTop = scrollTop
      isScrolling = true
    },
  }
}

/** Keeps the conversation and the execution details at their ends until the user scrolls away. */
export function useAgentScroll(chatContentRef: Column, rightContentRef: Column) {
  const chat = useFollowing(chatContentRef)
  const details = useFollowing(rightContentRef)
  const sliceCardRefs = new Map<string, HTMLElement>()
  let frame = 0

  function scrollToBottom(force = false, framesLeft = SETTLING_FRAMES) {
    chat.scrollToEnd(force)
    details.scrollToEnd(force)
    cancelAnimationFrame(frame)
    if (framesLeft === 0) return
    frame = requestAnimationFrame(() => {
      chat.handleFrame()
      details.handleFrame()
      scrollToBottom(force, framesLeft - 1)
    })
  }
  // The text box grows with the question, and the panel can be dragged.
  useResizeObserver([chatContentRef, rightContentRef], () => scrollToBottom())
  onScopeDispose(() => cancelAnimationFrame(frame))

  return {
    shouldFollowChatBottom: chat.shouldFollow,
    scrollToBottom,
    handleChatContentScroll: chat.handleScroll,
    handleRightContentScroll: details.handleScroll,
    /** Whether the beginning of the conversation is near, or in sight because its messages do not fill the column. */
    wantsOlder(): boolean {
      const column = chatContentRef.value
      // A hidden column has no height.
      if (!column?.clientHeight) return false
      const isFilled = column.scrollHeight - column.clientHeight > NEAR_BOTTOM_PX
      return !isFilled || (column.scrollTop <= NEAR_TOP_PX && !chat.shouldFollow.value)
    },
    /** Keeps what the user is reading in place while `prepend` adds messages above it. */
    async keepPosition(prepend: () => void) {
      const column = chatContentRef.value
      const fromEnd = column ? column.scrollHeight - column.scrollTop : 0
      prepend()
      await nextTick()
      if (column) column.scrollTop = column.scrollHeight - fromEnd
    },
    setSliceRef(key: string, card: HTMLElement | null) {
      if (card) sliceCardRefs.set(key, card)
      else sliceCardRefs.delete(key)
    },
    async scrollSliceCardsIntoView(
      group: string,
      boxes: ExecutionBoxItem[],
      expandExecutionBox: (turn: number) => void,
    ) {
      // A collapsed box has no card elements yet.
      const box = boxes.find(({ items }) => items.some(({ pairGroupKey }) => pairGroupKey === group))
      if (box) expandExecutionBox(box.turnIndex)
      await nextTick()
      for (const card of sliceCardRefs.values()) {
        const column = [chatContentRef.value, rightContentRef.value].find((each) => each?.contains(card))
        if (!column || card.dataset.pairGroupKey !== group) continue
        const offset = card.getBoundingClientRect().top - column.getBoundingClientRect().top
        column.scrollTo({ top: column.scrollTop + offset - CARD_TOP_MARGIN_PX, behavior: 'smooth' })
      }
    },
  }
}
