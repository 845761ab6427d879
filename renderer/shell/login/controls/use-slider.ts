import { computed, onScopeDispose, ref } from 'vue'

const TRAVEL = 280
const ENOUGH = 0.98
const SLIDE_BACK_MS = 250
/** What one press of an arrow key moves; a held key repeats it. */
const KEY_STEPS: Record<string, number | undefined> = { ArrowRight: 14, ArrowUp: 14, ArrowLeft: -14, ArrowDown: -14 }

interface SliderEvents {
  onStart: () => void
  onMissed: () => void
  onPassed: (durationMs: number) => void
}

/** The slider thumb: follows the pointer or the arrow keys, and slides back when released too early. */
export function useSlider({ onStart, onMissed, onPassed }: SliderEvents) {
  const offset = ref(0)
  const isPassed = ref(false)
  let startedAt = 0
  let lastX = 0
  let frame = 0
  let isMovedByKeys = false

  function begin(): void {
    cancelAnimationFrame(frame)
    startedAt = performance.now()
    onStart()
  }

  const moveBy = (distance: number) => {
    offset.value = Math.min(TRAVEL, Math.max(0, offset.value + distance))
  }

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
    begin()
    lastX = event.clientX
    window.addEventListener('pointermove', follow)
    window.addEventListener('pointerup', release, { once: true })
  }

  function follow(event: PointerEvent) {
    moveBy(event.clientX - lastX)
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

  function moveWithKey(event: KeyboardEvent) {
    const step = KEY_STEPS[event.key]
    if (step === undefined || isPassed.value) return
    event.preventDefault()
    if (!isMovedByKeys) begin()
    isMovedByKeys = true
    moveBy(step)
  }

  /** The thumb waits between two presses: it is released at the end of its way, or when the focus leaves it. */
  function releaseKey(event: KeyboardEvent | FocusEvent) {
    if (!isMovedByKeys || (event.type === 'keyup' && offset.value < TRAVEL)) return
    isMovedByKeys = false
    release()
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

  return {
    offset,
    isPassed,
    progress: computed(() => Math.round((offset.value / TRAVEL) * 100)),
    grab,
    moveWithKey,
    releaseKey,
    reset,
  }
}
