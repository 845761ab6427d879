import { useResizeObserver } from '@vueuse/core'
import { nextTick, onScopeDispose, ref, type Ref } from 'vue'
import type { ExecutionBoxItem } from './flow/flow-items'

const NEAR_BOTTOM_PX = 24
const NEAR_TOP_PX = 300
const CARD_TOP_MARGIN_PX = 20
/** Content may still grow in the frames after an update. */
const SETTLING_FRAMES = 2

type Column = Readonly<Ref<HTMLElement | null>>

export type AgentScroll = ReturnType<typeof useAgentScroll>

const isNearBottom = (column: HTMLElement) =>
  column.scrollHeight - column.scrollTop - column.clientHeight <= NEAR_BOTTOM_PX

/** Keeps the conversation and the execution details at their ends until the user scrolls away. */
export function useAgentScroll(chatContentRef: Column, rightContentRef: Column) {
  const shouldFollowChatBottom = ref(true)
  const shouldFollowRightBottom = ref(true)
  const sliceCardRefs = new Map<string, HTMLElement>()
  const columns = [
    [chatContentRef, shouldFollowChatBottom],
    [rightContentRef, shouldFollowRightBottom],
  ] as const
  let frame = 0

  function scrollToBottom(force = false, framesLeft = SETTLING_FRAMES) {
    for (const [{ value: column }, shouldFollow] of columns) {
      if (!column || !(force || shouldFollow.value)) continue
      column.scrollTop = Math.ceil(column.scrollHeight - column.clientHeight)
      shouldFollow.value = true
    }
    cancelAnimationFrame(frame)
    if (framesLeft > 0) frame = requestAnimationFrame(() => scrollToBottom(force, framesLeft - 1))
  }
  // The text box grows with the question, and the panel can be dragged.
  useResizeObserver([chatContentRef, rightContentRef], () => scrollToBottom())
  onScopeDispose(() => cancelAnimationFrame(frame))

  return {
    shouldFollowChatBottom,
    scrollToBottom,
    /** Returns whether the user has scrolled up far enough to want older history. */
    handleChatContentScroll(): boolean {
      const column = chatContentRef.value
      if (!column) return false
      shouldFollowChatBottom.value = isNearBottom(column)
      return column.scrollTop <= NEAR_TOP_PX && !shouldFollowChatBottom.value
    },
    handleRightContentScroll() {
      if (rightContentRef.value) shouldFollowRightBottom.value = isNearBottom(rightContentRef.value)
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
        const column = columns.map(([{ value }]) => value).find((each) => each?.contains(card))
        if (!column || card.dataset.pairGroupKey !== group) continue
        const offset = card.getBoundingClientRect().top - column.getBoundingClientRect().top
        column.scrollTo({ top: column.scrollTop + offset - CARD_TOP_MARGIN_PX, behavior: 'smooth' })
      }
    },
  }
}
