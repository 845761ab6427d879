import { useResizeObserver } from '@vueuse/core'
import { shallowReactive, type Ref } from 'vue'

export const MIN_SCALE = 0.001
export const MAX_SCALE = 8

/** How far a notch of a mouse wheel scrolls, in pixels, and what it zooms by. */
const NOTCH = 100
const NOTCH_FACTOR = 1.1
/** A touchpad's pinch arrives as a wheel with Ctrl, in far smaller steps than those of a mouse with the key held. */
const LONGEST_PINCH = 40

function wheelFactor({ deltaY, deltaMode, ctrlKey }: WheelEvent): number {
  if (ctrlKey && Math.abs(deltaY) < LONGEST_PINCH) return Math.exp(-deltaY / 100)
  const notches = deltaMode === WheelEvent.DOM_DELTA_PIXEL ? deltaY / NOTCH : Math.sign(deltaY)
  return NOTCH_FACTOR ** -notches
}

interface Point {
  clientX: number
  clientY: number
}

const clamp = (value: number, min: number, max: number) => Math.min(max, Math.max(min, value))

const distance = (a: Point, b: Point) => Math.hypot(a.clientX - b.clientX, a.clientY - b.clientY)

/** Zooms and pans an image that is centred in its stage. */
export function useImageZoom(stage: Readonly<Ref<HTMLElement | null>>, image: Readonly<Ref<HTMLImageElement | null>>) {
  const view = shallowReactive({ scale: 1, x: 0, y: 0 })
  const pointers = new Map<number, Point>()

  function moveTo(x: number, y: number): void {
    const room = (natural = 0, shown = 0) => Math.max(0, (natural * view.scale - shown) / 2)
    const across = room(image.value?.naturalWidth, stage.value?.clientWidth)
    const down = room(image.value?.naturalHeight, stage.value?.clientHeight)
    view.x = clamp(x, -across, across)
    view.y = clamp(y, -down, down)
  }
  useResizeObserver(stage, () => moveTo(view.x, view.y))

  /** What is shown at the point stays there. */
  function zoomAt({ clientX, clientY }: Point, factor: number): void {
    const { left, top, width, height } = stage.value!.getBoundingClientRect()
    zoomBy(factor, clientX - left - width / 2, clientY - top - height / 2)
  }

  /** The place that stays is counted from the centre. */
  function zoomBy(factor: number, x = 0, y = 0): void {
    const before = view.scale
    view.scale = clamp(before * factor, MIN_SCALE, MAX_SCALE)
    const change = view.scale / before
    moveTo(x - (x - view.x) * change, y - (y - view.y) * change)
  }

  const centreAt = (scale: number) => void Object.assign(view, { scale: clamp(scale, MIN_SCALE, 1), x: 0, y: 0 })

  function fit(): void {
    if (!image.value?.naturalWidth || !stage.value) return
    const { naturalWidth, naturalHeight } = image.value
    centreAt(Math.min(stage.value.clientWidth / naturalWidth, stage.value.clientHeight / naturalHeight))
  }

  const forget = ({ pointerId }: PointerEvent) => void pointers.delete(pointerId)
  const stageListeners = {
    wheel(event: WheelEvent) {
      event.preventDefault()
      zoomAt(event, wheelFactor(event))
    },
    pointerdown(event: PointerEvent) {
      if (event.button !== 0) return
      stage.value?.setPointerCapture(event.pointerId)
      pointers.set(event.pointerId, event)
    },
    pointermove(event: PointerEvent) {
      const last = pointers.get(event.pointerId)
      if (!last) return
      const other = [...pointers].find(([id]) => id !== event.pointerId)?.[1]
      const lastDistance = other ? distance(last, other) : 0
      if (!other) moveTo(view.x + event.clientX - last.clientX, view.y + event.clientY - last.clientY)
      else if (lastDistance > 0) zoomAt(other, distance(event, other) / lastDistance)
      pointers.set(event.pointerId, event)
    },
    pointerup: forget,
    pointercancel: forget,
  }

  return { view, zoomBy, fit, showNaturalSize: () => centreAt(1), stageListeners }
}
