import { onScopeDispose, watch, type Ref } from 'vue'
import { captureScrollAnchor, restoreScrollAnchor, type ScrollAnchor } from './scroll-anchor'

/** Within this distance of the bottom, auto-scroll stays on. */
const NEAR_BOTTOM_PX = 80
const SAME_PX = 0.5

type Intent = 'up' | 'down'

interface Observation {
  container: HTMLElement
  offset: number
  max: number
}

const maxOffset = ({ scrollHeight, clientHeight }: HTMLElement) => Math.max(0, scrollHeight - clientHeight)
const isNearBottom = (container: HTMLElement) => maxOffset(container) - container.scrollTop <= NEAR_BOTTOM_PX

/**
 * Auto-scrolls to the bottom while new content arrives. Once the user has scrolled away, the visible content stays in
 * place when anything around it resizes.
 */
export function useConversationFollow(
  viewport: Readonly<Ref<HTMLElement | null>>,
  scopeKey: () => unknown,
  onFollowChange: (following: boolean) => void,
  initialFollowing = true,
) {
  let following = initialFollowing
  let anchor: ScrollAnchor | null = null
  let seen: Observation | null = null
  /** The last programmatic scroll offset. */
  let ownOffset: number | null = null
  let intent: Intent | null = null
  let hasUserInput = false
  let touchY = 0
  let frame = 0
  let isDisposed = false

  function setFollowing(next: boolean): void {
    following = next
    onFollowChange(next)
  }

  function forget(): void {
    anchor = seen = ownOffset = null
  }

  const observe = (container: HTMLElement) => {
    seen = { container, offset: container.scrollTop, max: maxOffset(container) }
  }

  /** The position only needs restoring when auto-scroll is off. */
  const holdPlace = (container: HTMLElement, preferred?: HTMLElement | null) => {
    anchor = following ? null : captureScrollAnchor(container, preferred)
  }

  const delta = (container: HTMLElement) =>
    seen?.container === container ? container.scrollTop - seen.offset : undefined

  /** The content shrank, so the browser clamped the offset. */
  function isClamped(container: HTMLElement): boolean {
    const max = maxOffset(container)
    const moved = delta(container) ?? 0
    return moved < -SAME_PX && seen!.max - max > SAME_PX && Math.abs(max - container.scrollTop) <= SAME_PX
  }

  function step(): void {
    const container = viewport.value
    if (isDisposed || !container) return
    const wanted = intent
    intent = null
    const moved = delta(container) ?? 0
    if (Math.abs(moved) > SAME_PX && !isClamped(container) && (hasUserInput || !following)) {
      setFollowing(moved > 0 && isNearBottom(container))
      holdPlace(container)
      hasUserInput = false
      return observe(container)
    }
    // The user's scroll has not taken effect yet.
    if (wanted === (following ? 'up' : 'down')) return
    hasUserInput = false
    const before = container.scrollTop
    if (following) container.scrollTop = maxOffset(container)
    else if (anchor?.container === container) restoreScrollAnchor(container, anchor)
    if (Math.abs(container.scrollTop - before) > SAME_PX) ownOffset = container.scrollTop
    if (anchor) anchor.scrollTop = container.scrollTop
    observe(container)
  }

  function schedule(): void {
    if (isDisposed || frame) return
    frame = requestAnimationFrame(() => {
      frame = 0
      step()
    })
  }

  function cancelFrame(): void {
    cancelAnimationFrame(frame)
    frame = 0
  }

  function onRowsResized(): void {
    cancelFrame()
    step()
  }

  function onScroll(): void {
    const container = viewport.value
    if (!container) return
    const isEcho = !hasUserInput && ownOffset !== null && Math.abs(container.scrollTop - ownOffset) <= SAME_PX
    intent = null
    hasUserInput = false
    const moved = delta(container)
    if (!isEcho && !isClamped(container) && (moved === undefined || Math.abs(moved) > SAME_PX)) {
      setFollowing((moved === undefined || moved > 0) && isNearBottom(container))
    }
    observe(container)
    if (!isEcho || anchor?.container !== container) holdPlace(container)
  }

  function intend(next: Intent): void {
    intent = next
    hasUserInput = true
    ownOffset = null
  }

  const onWheel = ({ deltaY }: WheelEvent) => {
    if (deltaY !== 0) intend(deltaY > 0 ? 'down' : 'up')
  }
  const onTouchStart = ({ touches }: TouchEvent) => {
    touchY = touches[0]?.clientY ?? touchY
  }
  const onTouchMove = ({ touches }: TouchEvent) => {
    const y = touches[0]?.clientY ?? touchY
    if (y !== touchY) intend(y < touchY ? 'down' : 'up')
    touchY = y
  }

  /** Keeps a toggled section at its position on the screen. */
  function beforeToggle(event: Event): void {
    const container = viewport.value
    const target = event.target instanceof Element ? event.target : null
    const toggled = event.type === 'click' ? target?.closest('summary') : target
    if (!container || !toggled || !container.contains(toggled)) return
    setFollowing(false)
    holdPlace(container, toggled.closest<HTMLElement>('[data-scroll-anchor]'))
  }

  function followBottom(): void {
    setFollowing(true)
    anchor = seen = null
    schedule()
  }

  watch(
    viewport,
    (container, _, onCleanup) => {
      forget()
      if (!container) return
      const listening = new AbortController()
      const { signal } = listening
      container.addEventListener('click', beforeToggle, { capture: true, signal })
      container.addEventListener('wheel', onWheel, { passive: true, signal })
      container.addEventListener('touchstart', onTouchStart, { passive: true, signal })
      container.addEventListener('touchmove', onTouchMove, { passive: true, signal })
      // The viewport can shrink, for example when the composer grows.
      const sizes = new ResizeObserver(schedule)
      sizes.observe(container)
      onCleanup(() => {
        listening.abort()
        sizes.disconnect()
      })
    },
    { immediate: true, flush: 'post' },
  )
  watch(
    scopeKey,
    (_, before) => {
      cancelFrame()
      forget()
      intent = null
      hasUserInput = false
      if (before !== undefined && before !== '') setFollowing(true)
      schedule()
    },
    { flush: 'sync' },
  )
  onScopeDispose(() => {
    isDisposed = true
    cancelFrame()
  })

  return { onRowsResized, onScroll, schedule, beforeToggle, followBottom }
}
