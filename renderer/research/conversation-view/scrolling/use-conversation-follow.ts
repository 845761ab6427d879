import { shallowRef, watch, type Ref } from 'vue'
import { CONTENT_TOGGLE, type ContentToggle } from './content-toggle'
import { followEnd, type ConversationPlace } from './conversation-place'
import { watchReaderInput, type ReaderInput } from './reader-input'
import { captureScrollAnchor, restoreScrollAnchor } from './scroll-anchor'

/** Scrolling down to within this distance of the end follows it again. */
const NEAR_END_PX = 80
/** On a scaled screen the offsets are fractions but the sizes are rounded, so that even the true end differs by 1.6. */
const SAME_PX = 2
/** A reader's scroll begins slowly. */
const MOVED_PX = 0.5

const maxOffset = ({ scrollHeight, clientHeight }: HTMLElement) => Math.max(0, scrollHeight - clientHeight)

/**
 * Keeps the view where the reader is: at the end while new content arrives, or at what they have scrolled to, whatever
 * resizes around it. Only the reader changes the place; content that shrinks and grows under them does not.
 */
export function useConversationFollow(viewport: Readonly<Ref<HTMLElement | null>>, place: () => ConversationPlace) {
  /** The scroll offset when the view was last at the reader's place, and the greatest one possible then. */
  let seen: { offset: number; max: number } | undefined
  let input: ReaderInput | undefined
  /** The reader is not at the end, and there is more below. */
  const canJump = shallowRef(false)

  const isWithin = (container: HTMLElement, distance: number) => maxOffset(container) - container.scrollTop <= distance

  function remember(container: HTMLElement): void {
    seen = { offset: container.scrollTop, max: maxOffset(container) }
    canJump.value = place().anchor !== null && !isWithin(container, SAME_PX)
  }

  function hold(container: HTMLElement, preferred?: HTMLElement | null): void {
    place().anchor = captureScrollAnchor(container, preferred)
    remember(container)
  }

  /** Takes note of a scroll, unless the content has caused it. */
  function takeScroll(container: HTMLElement): void {
    const moved = seen ? container.scrollTop - seen.offset : 0
    const isReader = input?.isRecent(place().followedAt)
    if (!seen || Math.abs(moved) <= (isReader ? MOVED_PX : SAME_PX)) return
    const max = maxOffset(container)
    if (moved > 0) {
      const { anchor } = place()
      if (anchor && !isWithin(container, NEAR_END_PX)) return hold(container)
      if (anchor) followEnd(place())
      return remember(container)
    }
    // Shorter content pulls the view up, and may have grown again since.
    const isPulled = max < seen.max && isWithin(container, SAME_PX)
    if (!isPulled && (max === seen.max || isReader)) hold(container)
  }

  /** Brings the view back to the reader's place after a change of the content. */
  function onRowsResized(): void {
    const container = viewport.value
    if (!container) return
    takeScroll(container)
    const { anchor } = place()
    if (anchor) restoreScrollAnchor(container, anchor)
    else container.scrollTop = maxOffset(container)
    remember(container)
  }

  /** An opened section stays where it is on the screen, and the end is followed no longer. */
  function onToggle(event: Event): void {
    const { target, detail } = event as ContentToggle
    const container = viewport.value!
    hold(container, (target as Element).closest<HTMLElement>('[data-scroll-anchor]'))
    if (detail.opens) return
    requestAnimationFrame(() => {
      onRowsResized()
      if (viewport.value !== container || !isWithin(container, SAME_PX)) return
      followEnd(place())
      remember(container)
    })
  }

  watch(
    viewport,
    (container, _, onCleanup) => {
      seen = undefined
      if (!container) return
      const listening = new AbortController()
      const { signal } = listening
      input = watchReaderInput(container, signal)
      container.addEventListener('scroll', () => takeScroll(container), { passive: true, signal })
      container.addEventListener(CONTENT_TOGGLE, onToggle, { signal })
      // The viewport can shrink, for example when the composer grows.
      const sizes = new ResizeObserver(onRowsResized)
      for (const element of [container, ...container.children]) sizes.observe(element)
      onCleanup(() => {
        listening.abort()
        sizes.disconnect()
      })
      onRowsResized()
    },
    { immediate: true, flush: 'post' },
  )
  // What moved the view before was about another conversation.
  watch(place, () => (seen = undefined), { flush: 'sync' })
  watch(place, onRowsResized, { flush: 'post' })

  return { onRowsResized, canJump }
}
