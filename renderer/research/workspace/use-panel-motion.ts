/*
 * Steps a panel's state through entering or leaving over 400 ms, and calls onExited once it has
 * left.
 */
import { readonly, ref, watch } from 'vue'

const MOTION_MS = 400

type MotionState = 'entering-from' | 'entering' | 'entered' | 'exiting' | 'exited'

export function usePanelMotion(isOpen: () => boolean, onExited: () => void) {
  const state = ref<MotionState>(isOpen() ? 'entered' : 'exited')

  watch(isOpen, (open, _, onCleanup) => {
    state.value = open ? 'entering-from' : 'exiting'
    const frame = open ? requestAnimationFrame(() => (state.value = 'entering')) : 0
    const timer = setTimeout(() => {
      // A frame that has not run yet would otherwise put the state back to entering afterwards.
      cancelAnimationFrame(frame)
      state.value = open ? 'entered' : 'exited'
      if (!open) onExited()
    }, MOTION_MS)
    // Reopening during the exit drops the pending timer, so onExited is not called for it.
    onCleanup(() => {
      cancelAnimationFrame(frame)
      clearTimeout(timer)
    })
  })

  return readonly(state)
}
