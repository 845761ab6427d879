import { useEventListener } from '@vueuse/core'
import { computed, readonly, ref, type Ref } from 'vue'

/** The pixel ratio of the screen that shows the window. It changes when the window moves to another one. */
export function usePixelRatio(): Readonly<Ref<number>> {
  const ratio = ref(window.devicePixelRatio)
  const update = () => (ratio.value = window.devicePixelRatio)
  const present = computed(() => window.matchMedia(`(resolution: ${ratio.value}dppx)`))
  useEventListener(present, 'change', update)
  // With another size as well, the query may be evaluated too early to notice.
  useEventListener('resize', update)
  return readonly(ratio)
}
