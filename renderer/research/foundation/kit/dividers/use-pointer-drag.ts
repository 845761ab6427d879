/*
 * Runs a drag that belongs to a single pointer. A press stores the state and changes the page's
 * cursor and text selection; window events with the same pointer id then reach the move handler,
 * until release, cancel or unmount restores the page. `drag` is the one shared state, and
 * undefined means that no drag is running.
 */
import { useEventListener } from '@vueuse/core'
import { computed, onBeforeUnmount, shallowRef } from 'vue'

interface Drag {
  pointerId: number
  handle: HTMLElement
  move(event: PointerEvent): void
  pageStyle: { cursor: string; userSelect: string }
}

/** Follows one pointer across the window. `begin` measures what the drag needs and returns its move handler. */
export function usePointerDrag(cursor: string, begin: (press: PointerEvent) => Drag['move']) {
  const drag = shallowRef<Drag>()

  function start(event: PointerEvent): void {
    // A second pointer is ignored until the first drag has ended.
    if (event.button !== 0 || drag.value) return
    event.preventDefault()
    const { style } = document.body
    const handle = event.currentTarget as HTMLElement
    // Must be read before the assignment below: `stop` writes these values back, and a later
    // reading would leave the drag's own cursor on the page.
    const pageStyle = { cursor: style.cursor, userSelect: style.userSelect }
    drag.value = { pointerId: event.pointerId, handle, move: begin(event), pageStyle }
    Object.assign(style, { cursor, userSelect: 'none' })
    try {
      handle.setPointerCapture(event.pointerId)
    } catch {
      // The pointer is already gone; the window listeners still end the drag.
    }
  }

  function stop(): void {
    if (!drag.value) return
    const { handle, pointerId, pageStyle } = drag.value
    drag.value = undefined
    Object.assign(document.body.style, pageStyle)
    if (handle.hasPointerCapture(pointerId)) handle.releasePointerCapture(pointerId)
  }

  function end(event: PointerEvent): void {
    if (event.pointerId === drag.value?.pointerId) stop()
  }

  useEventListener('pointermove', (event) => {
    if (event.pointerId === drag.value?.pointerId) drag.value.move(event)
  })
  useEventListener(['pointerup', 'pointercancel'], end)
  onBeforeUnmount(stop)

  return { isDragging: computed(() => !!drag.value), start, end }
}
