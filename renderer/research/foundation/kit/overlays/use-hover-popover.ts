import { useEventListener } from '@vueuse/core'
import { onScopeDispose, readonly, ref } from 'vue'
import { pointerArrival } from '@/renderer/utils/pointer-arrival'

export interface HoverPopoverOptions {
  /** Milliseconds between the pointer leaving and the popover closing. */
  closeDelay: number
  /** True vetoes that delayed close. */
  keepOpen?(keyboardIntent: boolean): boolean
  onClose?(): void
}

const NAVIGATION_KEYS = ['Tab', 'Enter', ' ', 'ArrowUp', 'ArrowDown', 'ArrowLeft', 'ArrowRight', 'Home', 'End']

/** Opens a popover on hover or keyboard focus. The caller wires the handlers to its trigger and content. */
export function useHoverPopover({ closeDelay, keepOpen, onClose }: HoverPopoverOptions) {
  const open = ref(false)
  let pointerInside = false
  let keyboardIntent = false
  let openedByHover = false
  /** The click that follows must not close what hovering has just opened. */
  let staysOpen = false
  /** Focus that returns to the trigger after a close must not reopen the popover. */
  let suppressFocusOpen = false
  /** Neither must the focus that comes back with the window. */
  let windowBlurred = false
  let closePending = false
  let closeTimer: ReturnType<typeof setTimeout> | undefined
  let focusTimer: ReturnType<typeof setTimeout> | undefined

  function cancelClose(): void {
    clearTimeout(closeTimer)
    closePending = false
  }

  function scheduleClose(): void {
    clearTimeout(closeTimer)
    // Stays set when the close is vetoed, so that `resumeHoverClose` can try again.
    closePending = true
    closeTimer = setTimeout(() => {
      if (!pointerInside && !keepOpen?.(keyboardIntent)) changeOpen(false)
    }, closeDelay)
  }

  function noteInteraction(byKeyboard: boolean): void {
    keyboardIntent = byKeyboard
    windowBlurred = false
    suppressFocusOpen = false
  }

  function changeOpen(next: boolean): void {
    cancelClose()
    if (!next && staysOpen) {
      staysOpen = false
      openedByHover = false
      return
    }
    suppressFocusOpen = !next
    if (next) windowBlurred = false
    else {
      openedByHover = false
      onClose?.()
    }
    open.value = next
  }

  useEventListener(window, 'blur', ({ target, relatedTarget }) => {
    if (target instanceof Element || relatedTarget instanceof Element) return
    windowBlurred = true
    pointerInside = false
    changeOpen(false)
  })
  useEventListener(
    document,
    'keydown',
    ({ key, isComposing }) => {
      if (!isComposing && NAVIGATION_KEYS.includes(key)) noteInteraction(true)
    },
    { capture: true },
  )
  onScopeDispose(() => {
    clearTimeout(closeTimer)
    clearTimeout(focusTimer)
  })

  return {
    open: readonly(open),
    changeOpen,
    onFocus(): void {
      // A press opens by its click, and a focus that the page gives back opens nothing.
      if (windowBlurred || !keyboardIntent) return
      if (suppressFocusOpen) {
        suppressFocusOpen = false
        return
      }
      open.value = true
    },
    /** For the trigger. */
    hoverListeners: pointerArrival(() => {
      keyboardIntent = false
      pointerInside = true
      openedByHover ||= !open.value
      changeOpen(true)
    }),
    hoverLeave({ pointerType }: PointerEvent): void {
      if (pointerType === 'touch') return
      pointerInside = false
      staysOpen = false
      scheduleClose()
    },
    contentEnter(): void {
      pointerInside = true
      cancelClose()
    },
    pointerDown(): void {
      staysOpen = open.value && openedByHover
      noteInteraction(false)
    },
    contentPointerDown: (): void => noteInteraction(false),
    closeAutoFocus(event: Event): void {
      suppressFocusOpen = true
      clearTimeout(focusTimer)
      focusTimer = setTimeout(() => (suppressFocusOpen = false))
      if (!keyboardIntent || windowBlurred) event.preventDefault()
    },
    /** For the end of a drag inside the content. */
    resumeHoverClose(): void {
      if (closePending && !pointerInside) scheduleClose()
    },
  }
}
