import { onScopeDispose, onUpdated, shallowRef, watch } from 'vue'

const DELAY_MS = 400
const POPUP = '[data-ui="tooltip-popup"]'

/** Closes the one tooltip of the page that is open. */
let closeCurrent: (() => void) | undefined

/**
 * The element whose tooltip is open: after a while of hover or keyboard focus, or, in tap mode, from one tap to the
 * next.
 */
export function useTooltipOpening(opensOnTap: () => boolean) {
  const anchor = shallowRef<HTMLElement | null>(null)
  let timer: ReturnType<typeof setTimeout> | undefined
  let isTap = false

  function close(): void {
    clearTimeout(timer)
    anchor.value = null
    if (closeCurrent === close) closeCurrent = undefined
  }

  function open(trigger: HTMLElement): void {
    closeCurrent?.()
    closeCurrent = close
    anchor.value = trigger
  }

  function openSoon({ currentTarget }: Event): void {
    clearTimeout(timer)
    timer = setTimeout(() => open(currentTarget as HTMLElement), DELAY_MS)
  }

  const listeners = {
    onPointerenter(event: PointerEvent) {
      if (event.pointerType !== 'touch' && !anchor.value) openSoon(event)
    },
    onPointerleave(event: PointerEvent) {
      if (event.pointerType === 'touch') return
      clearTimeout(timer)
      // The kit keeps a drawn tooltip while the pointer is on its way into it, but knows nothing of one still to come.
      if (anchor.value && !document.querySelector(POPUP)) close()
    },
    onFocusin(event: FocusEvent) {
      if ((event.target as Element).matches(':focus-visible') && !anchor.value) openSoon(event)
    },
    onFocusout: close,
    onPointerdownCapture(event: PointerEvent) {
      isTap = opensOnTap() && event.pointerType !== 'mouse'
      if (isTap) clearTimeout(timer)
      else close()
    },
    onClick({ currentTarget }: MouseEvent) {
      if (isTap && anchor.value) close()
      else if (isTap) open(currentTarget as HTMLElement)
      isTap = false
    },
  }

  function closeOutside({ target }: PointerEvent): void {
    if (target instanceof Element && (anchor.value?.contains(target) || target.closest(POPUP))) return
    close()
  }

  watch(
    () => !!anchor.value && opensOnTap(),
    (isWatching, _, onCleanup) => {
      if (!isWatching) return
      document.addEventListener('pointerdown', closeOutside, true)
      onCleanup(() => document.removeEventListener('pointerdown', closeOutside, true))
    },
  )
  // An element that is replaced under the pointer tells nobody that the pointer has left it.
  onUpdated(() => {
    if (anchor.value && !anchor.value.isConnected) close()
  })
  onScopeDispose(close)

  return { anchor, close, listeners }
}
