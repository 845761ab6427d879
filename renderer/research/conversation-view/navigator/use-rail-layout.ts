/*
 * Keeps the rail's measurements and the index of the round being read in one reactive object.
 * Scrolling, resizing and changed rounds all end in one scheduled measurement for the next frame.
 * Scrolling reuses the stored positions and updates only the reading index, while the other two
 * discard them first so that everything is measured again.
 */
import { useEventListener, useResizeObserver } from '@vueuse/core'
import { computed, onScopeDispose, shallowReactive, watch, type Ref } from 'vue'
import { findReadingRound, roundAnchorPositions } from './round-positions'
import type { TurnProjection } from './turn-projection'

const WIDE_PX = 480

type ElementRef = Readonly<Ref<HTMLElement | null>>

/** Measures the rail, its card and the round being read, at most once per frame. */
export function useRailLayout(
  rounds: Readonly<Ref<readonly TurnProjection[]>>,
  viewport: ElementRef,
  rail: ElementRef,
  card: ElementRef,
) {
  const layout = shallowReactive({ isWide: false, railHeight: 0, cardHeight: 160, reading: -1 })
  const body = computed(() => viewport.value?.querySelector<HTMLElement>('.conversation-body'))
  let frame = 0
  /** Scrolling alone moves no round within the content, so these are kept until the layout changes. */
  let positions: Map<string, number> | undefined

  function measure(): void {
    // Reset before the early return, or request would see a pending frame for good and never
    // schedule again.
    frame = 0
    if (!rail.value || !viewport.value || !body.value) return
    if (!positions) {
      layout.isWide = viewport.value.clientWidth >= WIDE_PX
      layout.railHeight = rail.value.clientHeight
      // Without a card the last known height stays, 160 at first.
      if (card.value) layout.cardHeight = card.value.offsetHeight
      positions = roundAnchorPositions(rounds.value, body.value, viewport.value)
    }
    layout.reading = findReadingRound(rounds.value, positions, viewport.value)
  }
  const request = () => (frame ||= requestAnimationFrame(measure))
  function invalidate(): void {
    positions = undefined
    request()
  }

  useEventListener(viewport, 'scroll', request, { passive: true })
  useResizeObserver([viewport, rail, body, card], invalidate)
  // After the flush the page holds the new rounds; any earlier, the old rows would be measured.
  watch([rounds, viewport], invalidate, { flush: 'post' })
  onScopeDispose(() => cancelAnimationFrame(frame))

  return { layout, body }
}
