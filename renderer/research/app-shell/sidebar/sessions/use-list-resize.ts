/*
 * Lets a list's height be changed by pointer or keyboard and remembers it. The saved height is
 * read once at creation, and each change goes through `set`, which clamps it and then saves it. A
 * drag lives in `drag` from pointerdown to pointerup or pointercancel, and moves of other pointers
 * are ignored.
 */
import { ref, type Ref } from 'vue'
import {
  clampListHeight,
  LIST_HEIGHT,
  readListHeight,
  shortWindowListLimit,
  sidebarHistorySpaceLimit,
  writeListHeight,
} from './list-height'

/** The list's height and its resize handle. */
export function useListResize(list: Readonly<Ref<HTMLElement | null>>) {
  const height = ref(readListHeight())
  let drag: { pointerId: number; y: number; height: number; top: number } | null = null

  function set(next: number): void {
    height.value = clampListHeight(next)
    writeListHeight(height.value)
  }

  function onPointerdown(event: PointerEvent): void {
    if (event.button !== 0 || drag || !list.value) return
    event.preventDefault()
    ;(event.currentTarget as HTMLElement).setPointerCapture(event.pointerId)
    const box = list.value.getBoundingClientRect()
    // The rendered height is the starting point, since it can differ from the saved one; a height
    // of 0 falls back to the saved one.
    drag = { pointerId: event.pointerId, y: event.clientY, height: box.height || height.value, top: box.top }
  }

  function onPointermove({ pointerId, clientY }: PointerEvent): void {
    if (drag?.pointerId !== pointerId || !list.value) return
    const limit = Math.min(sidebarHistorySpaceLimit(list.value), shortWindowListLimit())
    // With less room than the minimum height, the drag leaves the height as it is.
    if (limit < LIST_HEIGHT.min) return
    // The change in the list's own top is added: a pointer 30 px lower over a list that has moved
    // up by 10 px gives 40.
    const moved = clientY - drag.y + drag.top - list.value.getBoundingClientRect().top
    set(Math.min(limit, drag.height + moved))
  }

  const onPointerEnd = ({ pointerId }: PointerEvent) => {
    if (drag?.pointerId === pointerId) drag = null
  }

  const reset = () => set(LIST_HEIGHT.usual)

  function onKeydown(event: KeyboardEvent): void {
    // At its default height the list may grow beyond it.
    const shown = height.value === LIST_HEIGHT.usual ? list.value!.offsetHeight : height.value
    const next = {
      Home: LIST_HEIGHT.min,
      End: LIST_HEIGHT.max,
      ArrowUp: shown - LIST_HEIGHT.step,
      ArrowDown: shown + LIST_HEIGHT.step,
      Enter: LIST_HEIGHT.usual,
      ' ': LIST_HEIGHT.usual,
    }[event.key]
    if (next === undefined) return
    event.preventDefault()
    set(next)
  }

  return {
    height,
    handle: {
      onPointerdown,
      onPointermove,
      onPointerup: onPointerEnd,
      onPointercancel: onPointerEnd,
      onDblclick: reset,
      onKeydown,
    },
  }
}
