/*
 * Watches a run stop being live and slides its steps shut, with a returned flag that stays true
 * until the animation ends. Reduced motion or an uncollapsed end skips the slide.
 */
import { useMediaQuery } from '@vueuse/core'
import { nextTick, shallowRef, watch } from 'vue'

const COLLAPSE_MS = 200

/** When a live run completes, its steps slide shut instead of vanishing. */
export function useProcessCollapse(
  isLive: () => boolean,
  endsCollapsed: () => boolean,
  content: () => HTMLElement | null,
) {
  const isCollapsing = shallowRef(false)
  const prefersReducedMotion = useMediaQuery('(prefers-reduced-motion: reduce)')

  watch(isLive, async (live) => {
    isCollapsing.value = !live && endsCollapsed() && !prefersReducedMotion.value
    if (!isCollapsing.value) return
    // The element is measured only after Vue has applied the flag to the DOM.
    await nextTick()
    const element = content()
    const end = () => (isCollapsing.value = false)
    if (!element?.childElementCount || !element.offsetHeight) return end()
    const { height, paddingTop } = getComputedStyle(element)
    const frames = { height: [height, '0px'], paddingTop: [paddingTop, '0px'] }
    const animation = element.animate(frames, { duration: COLLAPSE_MS, easing: 'ease-in-out' })
    animation.onfinish = end
    // A cancelled animation must clear the flag too, or it would stay true.
    animation.oncancel = end
  })

  return isCollapsing
}
