import { useEventListener } from '@vueuse/core'
import type { Ref } from 'vue'

const OPTIONS = { capture: true, passive: true }

interface SwipeOptions {
  /** The events that end a touch for the chart library. */
  endings?: string[]
  /** The library may have shown a tooltip when the touch began. */
  onScroll: () => void
}

/**
 * Lets a vertical swipe that begins on a chart scroll the page: the chart only follows a finger that moves sideways.
 * The host needs a `touch-action` that allows the scroll.
 */
export function usePageSwipes(
  host: Readonly<Ref<HTMLElement | null>>,
  { endings = ['touchend'], onScroll }: SwipeOptions,
): void {
  let start: Touch
  /** Undecided until the finger moves. */
  let scrollsPage: boolean | undefined

  function begin({ touches }: TouchEvent) {
    start = touches[0]
    scrollsPage = touches.length > 1 ? false : undefined
  }

  /** To the library the finger is lifted right above or below the place where it came down. */
  function release({ target, changedTouches }: TouchEvent) {
    scrollsPage = false
    const { identifier, clientX, pageX } = start
    const { clientY, pageY } = changedTouches[0]
    const touches = [{ identifier, clientX, clientY, pageX, pageY }]
    for (const type of endings) {
      const ending = new Event(type, { bubbles: true })
      target?.dispatchEvent(Object.assign(ending, { touches: [], targetTouches: touches, changedTouches: touches }))
    }
  }

  function follow(event: TouchEvent) {
    const { clientX, clientY } = event.changedTouches[0]
    if (scrollsPage === undefined && Math.abs(clientY - start.clientY) > Math.abs(clientX - start.clientX)) {
      release(event)
      onScroll()
      scrollsPage = true
    }
    scrollsPage ??= false
    if (scrollsPage) event.stopPropagation()
  }

  function end(event: TouchEvent) {
    if (scrollsPage) event.stopPropagation()
    // Chart libraries ignore a cancelled touch, and would go on dragging.
    else if (event.type === 'touchcancel') release(event)
  }

  useEventListener(host, 'touchstart', begin, OPTIONS)
  useEventListener(host, 'touchmove', follow, OPTIONS)
  useEventListener(host, ['touchend', 'touchcancel'], end, OPTIONS)
}
