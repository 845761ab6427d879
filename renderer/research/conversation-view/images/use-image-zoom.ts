import { useResizeObserver } from '@vueuse/core'
import { shallowReactive, type Ref } from 'vue'

export const MIN_SCALE = 0.001
export const MAX_SCALE = 8
const WHEEL_STEP = 1.1

const clamp = (value: number, min: number, max: number) => Math.min(max, Math.max(min, value))

/** Zooms and pans an image that is centred in its stage. */
export function useImageZoom(stage: Readonly<Ref<HTMLElement | null>>, image: Readonly<Ref<HTMLImageElement | null>>) {
  const view = shallowReactive({ scale: 1, x: 0, y: 0 })
  const pointers = new Map<number, { x: number; y: number }>()

  function moveTo(x: number, y: number): void {
    const room = (natural = 0, shown = 0) => Math.max(0, (natural * view.scale - shown) / 2)
    const across = room(image.value?.naturalWidth, stage.value?.clientWidth)
    const down = room(image.value?.naturalHeight, stage.value?.clientHeight)
    view.x = clamp(x, -across, across)
    view.y = clamp(y, -down, down)
  }
  useResizeObserver(stage, () => moveTo(view.x, view.y))

  function zoomBy(factor: number): void {
    view.scale = clamp(view.scale * factor, MIN_SCALE, MAX_SCALE)
    moveTo(view.x, view.y)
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
      zoomBy(event.deltaY < 0 ? WHEEL_STEP : 1 / WHEEL_STEP)
    },
    pointerdown({ button, pointerId, clientX, clientY }: PointerEvent) {
      if (button !== 0) return
      stage.value?.setPointerCapture(pointerId)
      pointers.set(pointerId, { x: clientX, y: clientY })
    },
    pointermove({ pointerId, clientX: x, clientY: y }: PointerEvent) {
      const last = pointers.get(pointerId)
      if (!last) return
      const other = [...pointers].find(([id]) => id !== pointerId)?.[1]
      const lastDistance = other ? Math.hypot(last.x - other.x, last.y - other.y) : 0
      if (!other) moveTo(view.x + x - last.x, view.y + y - last.y)
      else if (lastDistance > 0) zoomBy(Math.hypot(x - other.x, y - other.y) / lastDistance)
      pointers.set(pointerId, { x, y })
    },
    pointerup: forget,
    pointercancel: forget,
  }

  return { view, zoomBy, fit, showNaturalSize: () => centreAt(1), stageListeners }
}
