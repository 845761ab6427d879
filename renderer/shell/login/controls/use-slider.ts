import { onScopeDispose, ref } from 'vue'

const TRAVEL = 280
const ENOUGH = 0.98
const SLIDE_BACK_MS = 250

interface SliderEvents {
  onStart: () => void
  onMissed: () => void
  onPassed: (durationMs: number) => void
}

/** The slider thumb: follows the pointer and slides back when released too early. */
export function useSlider({ onStart, onMissed, onPassed }: SliderEvents) {
  const offset = ref(0)
  const isPassed = ref(false)
  let startedAt = 0
  let lastX = 0
  let frame = 0

  function slideBack() {
    cancelAnimationFrame(frame)
    const from = offset.value
    const start = performance.now()
    const step = (now: number) => {
      const left = Math.min(1, Math.max(0, 1 - (now - start) / SLIDE_BACK_MS))
      offset.value = from * left ** 3
      if (left > 0) frame = requestAnimationFrame(step)
    }
    frame = requestAnimationFrame(step)
  }

  function grab(event: PointerEvent) {
    if (isPassed.value) return
    cancelAnimationFrame(frame)
    lastX = event.clientX
    startedAt = performance.now()
    window.addEventListener('pointermove', follow)
    window.addEventListener('pointerup', release, { once: true })
    onStart()
  }

  function follow(event: PointerEvent) {
    offset.value = Math.min(TRAVEL, Math.max(0, offset.value + event.clientX - lastX))
    lastX = event.clientX
  }

  function release() {
    window.removeEventListener('pointermove', follow)
    if (offset.value < TRAVEL * ENOUGH) {
      onMissed()
      slideBack()
      return
    }
    isPassed.value = true
    offset.value = TRAVEL
    onPassed(performance.now() - startedAt)
  }

  function reset() {
    isPassed.value = false
    slideBack()
  }

  onScopeDispose(() => {
    cancelAnimationFrame(frame)
    window.removeEventListener('pointermove', follow)
    window.removeEventListener('pointerup', release)
  })

  return { offset, isPassed, grab, reset }
}
