/*
 * Measures how much of a text its viewport hides and moves an offset over that distance frame by
 * frame. Mounting, a new text, a change of the reveal state and a resize lead to one restart,
 * which measures and then either animates or rests. The caller reads the result from a reactive
 * object; the working state beside it is plain variables.
 */
import { onMounted, onUnmounted, reactive, watch, type ShallowRef } from 'vue'

export type FadeSide = 'none' | 'right' | 'left' | 'both'

const PIXELS_PER_SECOND = 42

/**
 * With 84 hidden pixels, offset 0 fades the right side, 40 both and 84 the left.
 */
export function fadeSide(offset: number, overflow: number): FadeSide {
  if (overflow <= 0) return 'none'
  if (offset <= 0) return 'right'
  return offset >= overflow ? 'left' : 'both'
}

/** The text's offset after sliding for some time towards its end or its start. */
export function slideOffset(offset: number, overflow: number, isRevealing: boolean, milliseconds: number): number {
  const way = (PIXELS_PER_SECOND * milliseconds) / 1000
  return isRevealing ? Math.min(overflow, offset + way) : Math.max(0, offset - way)
}

let motionPreference: MediaQueryList | undefined
/**
 * The query is created on first use and then shared, so importing the module does not touch the
 * window.
 */
const reducedMotion = () => (motionPreference ??= window.matchMedia('(prefers-reduced-motion: reduce)'))

export interface SlideOptions {
  viewport: Readonly<ShallowRef<HTMLElement | null>>
  content: Readonly<ShallowRef<HTMLElement | null>>
  text: () => string
  isRevealing: () => boolean
  /** Measure nothing before the text is first revealed: long lists then cost no layout. */
  isLazy?: () => boolean
}

/** Slides text sideways to reveal its overflow, and back when hover or focus ends. */
export function useTextSlide({ viewport, content, text, isRevealing, isLazy = () => false }: SlideOptions) {
  const marks = reactive({ overflowing: false, fade: 'none' as FadeSide, moving: false, offset: 0 })
  let overflow = 0
  let frame = 0
  let lastFrame: number | undefined
  // Set while sizes are observed, so it also tells whether measuring is allowed.
  let stopObserving: (() => void) | undefined

  function mark(offset: number): void {
    marks.offset = offset
    marks.overflowing = overflow > 0
    marks.fade = fadeSide(offset, overflow)
  }

  // A viewport without width, such as a hidden one, counts as having no overflow. If the overflow
  // shrinks, the offset is pulled back to it, so the text cannot stay beyond its end.
  function measure(): void {
    const width = viewport.value?.clientWidth ?? 0
    overflow = width > 0 ? Math.max(0, content.value!.scrollWidth - width) : 0
    mark(Math.min(marks.offset, overflow))
  }

  const shouldMove = () =>
    overflow > 0 && !reducedMotion().matches && (isRevealing() ? marks.offset < overflow : marks.offset > 0)

  // Clearing the last frame time keeps a pause from counting as sliding time in the next run.
  function stop(): void {
    cancelAnimationFrame(frame)
    lastFrame = undefined
    marks.moving = false
  }

  // A lazy text gives up its observers once it is back at rest, but keeps its last marks.
  function rest(): void {
    stop()
    if (isLazy() && !isRevealing()) {
      stopObserving?.()
      stopObserving = undefined
    }
  }

  // Also the resize callback, so a size change in mid-slide measures again and continues from the
  // current offset.
  function restart(): void {
    stop()
    if (!isLazy() || isRevealing()) observe()
    if (stopObserving) measure()
    if (!shouldMove()) return rest()
    marks.moving = true
    frame = requestAnimationFrame(move)
  }

  // The first frame just records its time. Later ones add the elapsed share: 500 ms move the text
  // 21 pixels. Clamping in slideOffset makes the offset reach its target exactly, which ends the
  // loop.
  function move(now: number): void {
    if (lastFrame !== undefined) mark(slideOffset(marks.offset, overflow, isRevealing(), now - lastFrame))
    lastFrame = now
    if (shouldMove()) frame = requestAnimationFrame(move)
    else rest()
  }

  function onMotionPreference(): void {
    // Turning reduced motion on puts the text back to its start at once instead of sliding it
    // there.
    if (reducedMotion().matches) {
      stop()
      mark(0)
    } else restart()
  }

  function observe(): void {
    if (stopObserving || !viewport.value) return
    const sizes = new ResizeObserver(restart)
    sizes.observe(viewport.value)
    sizes.observe(content.value!)
    reducedMotion().addEventListener('change', onMotionPreference)
    stopObserving = () => {
      sizes.disconnect()
      reducedMotion().removeEventListener('change', onMotionPreference)
    }
  }

  // Runs after the DOM update, so that the widths read are those of the new content.
  watch(isRevealing, restart, { flush: 'post' })
  watch(
    text,
    () => {
      mark(0)
      restart()
    },
    { flush: 'post' },
  )
  onMounted(restart)
  onUnmounted(() => {
    stop()
    stopObserving?.()
  })

  return marks
}
