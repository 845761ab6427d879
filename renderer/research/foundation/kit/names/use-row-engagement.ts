/*
 * Turns pointer and focus events on a row into one boolean ref. The row is looked up from the
 * element's parent at mount, and its listeners live until unmount. Hover and focus are tracked
 * apart, and the ref is true while either holds.
 */
import { onMounted, onUnmounted, ref, type ShallowRef } from 'vue'

/** True while the surrounding row is hovered or has the keyboard focus. */
export function useRowEngagement(element: Readonly<ShallowRef<HTMLElement | null>>) {
  const isEngaged = ref(false)
  let isHovered = false
  let isFocused = false
  let row: HTMLElement | null = null

  function engage(hovered: boolean, focused: boolean): void {
    isHovered = hovered
    isFocused = focused
    isEngaged.value = hovered || focused
  }

  // Entering with the pointer drops the focus flag, so a later leave ends the engagement even if
  // the focus is still in the row.
  const onEnter = ({ pointerType }: PointerEvent) => {
    if (pointerType !== 'touch') engage(true, false)
  }
  const onLeave = () => engage(false, isFocused)
  // Focus counts if it is visible and the pointer is not already in the row.
  const onFocusIn = ({ target }: FocusEvent) => {
    if (!isHovered && (target as Element).matches(':focus-visible')) engage(false, true)
  }
  // Focus that moves within the row keeps it engaged; a null target, as when nothing else gains
  // focus, ends it.
  const onFocusOut = ({ relatedTarget }: FocusEvent) => {
    if (!row?.contains(relatedTarget as Node | null)) engage(isHovered, false)
  }

  onMounted(() => {
    const parent = element.value?.parentElement ?? null
    row = parent?.closest<HTMLElement>('[data-overflow-name-row]') ?? parent
    row?.addEventListener('pointerenter', onEnter)
    row?.addEventListener('pointerleave', onLeave)
    row?.addEventListener('focusin', onFocusIn)
    row?.addEventListener('focusout', onFocusOut)
  })
  onUnmounted(() => {
    row?.removeEventListener('pointerenter', onEnter)
    row?.removeEventListener('pointerleave', onLeave)
    row?.removeEventListener('focusin', onFocusIn)
    row?.removeEventListener('focusout', onFocusOut)
  })

  return isEngaged
}
