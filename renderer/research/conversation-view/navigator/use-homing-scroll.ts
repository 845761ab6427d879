import { useEventListener, useMediaQuery } from '@vueuse/core'
import { onScopeDispose, type Ref } from 'vue'
import { announceReaderScroll } from '@/renderer/research/foundation/reader-scroll'

const SHARE_PER_FRAME = 0.25
/** Rows around the target are measured a few frames after it arrives. */
const SETTLED_FRAMES = 6
const MAX_FRAMES = 180
/** Keeps the target clear of the fade at the viewport's edge. */
const TOP_GAP_PX = 24

/**
 * Scrolls an element smoothly to the top. The browser's own smooth scroll fixes its goal at the start and would miss:
 * the rows on the way change from their estimated to their real height.
 */
export function useHomingScroll(viewport: Readonly<Ref<HTMLElement | null>>) {
  const prefersReducedMotion = useMediaQuery('(prefers-reduced-motion: reduce)')
  let frame = 0
  const stop = () => cancelAnimationFrame(frame)
  useEventListener(document, ['wheel', 'pointerdown', 'keydown'], stop, { capture: true, passive: true })
  onScopeDispose(stop)

  return function scrollTo(findTarget: () => HTMLElement | undefined): void {
    let frames = 0
    let still = 0
    function step(): void {
      const container = viewport.value
      const target = findTarget()
      if (!container || !target) return
      const before = container.scrollTop
      const distance = target.getBoundingClientRect().top - container.getBoundingClientRect().top - TOP_GAP_PX
      announceReaderScroll(container)
      container.scrollTop +=
        prefersReducedMotion.value || Math.abs(distance) < 8 ? distance : distance * SHARE_PER_FRAME
      still = Math.abs(container.scrollTop - before) < 1 ? still + 1 : 0
      frames++
      if (still < SETTLED_FRAMES && frames < MAX_FRAMES) frame = requestAnimationFrame(step)
    }
    stop()
    step()
  }
}
