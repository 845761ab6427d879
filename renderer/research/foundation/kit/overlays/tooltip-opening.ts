import { onScopeDispose, ref, watch } from 'vue'

const DELAY_MS = 400
const POPUP = '[data-ui="tooltip-popup"]'

/** When a tooltip is open: after a while of hover or keyboard focus, or, in tap mode, from one tap to the next. */
export function useTooltipOpening(opensOnTap: () => boolean) {
  const isOpen = ref(false)
  let timer: ReturnType<typeof setTimeout> | undefined
  let trigger: Element | null = null
  let isTap = false

  function show(open: boolean): void {
    clearTimeout(timer)
    isOpen.value = open
  }

  function showSoon(): void {
    clearTimeout(timer)
    timer = setTimeout(() => show(true), DELAY_MS)
  }

  const listeners = {
    pointerenter(event: PointerEvent) {
      if (event.pointerType !== 'touch') showSoon()
    },
    pointerleave(event: PointerEvent) {
      if (event.pointerType === 'touch') return
      clearTimeout(timer)
      // The kit keeps a drawn tooltip while the pointer is on its way into it, but knows nothing of one still to come.
      if (isOpen.value && !document.querySelector(POPUP)) show(false)
    },
    focusin(event: FocusEvent) {
      if ((event.target as Element).matches(':focus-visible')) showSoon()
    },
    focusout: () => show(false),
    pointerdownCapture(event: PointerEvent) {
      trigger = event.currentTarget as Element
      isTap = opensOnTap() && event.pointerType !== 'mouse'
      if (isTap) clearTimeout(timer)
      else show(false)
    },
    click() {
      if (isTap) show(!isOpen.value)
      isTap = false
    },
  }

  function closeOutside({ target }: PointerEvent): void {
    if (target instanceof Element && (trigger?.contains(target) || target.closest(POPUP))) return
    show(false)
  }

  watch(
    () => isOpen.value && opensOnTap(),
    (isWatching, _, onCleanup) => {
      if (!isWatching) return
      document.addEventListener('pointerdown', closeOutside, true)
      onCleanup(() => document.removeEventListener('pointerdown', closeOutside, true))
    },
  )
  onScopeDispose(() => clearTimeout(timer))

  return { isOpen, show, listeners }
}
