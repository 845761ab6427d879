import { onScopeDispose, onUpdated, shallowRef, watch } from 'vue'
import { pointerArrival } from '@/renderer/utils/pointer-arrival'
import { isFocusRestored } from '@/renderer/utils/user-presence'

const POPUP = '[data-ui="tooltip-popup"]'

/** Closes the one tooltip of the page that is open. */
let closeCurrent: (() => void) | undefined

/**
 * Tracks the element whose tooltip is open: after a delay on hover or keyboard focus, or from one tap to the
 * next.
 */
export function useTooltipOpening({
  delayMs,
  opensOnTap = () => false,
}: {
  delayMs: number
  opensOnTap?: () => boolean
}) {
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
    timer = setTimeout(() => open(currentTarget as HTMLElement), delayMs)
  }

  const listeners = {
    ...pointerArrival((event) => {
      if (!anchor.value) openSoon(event)
    }),
    onPointerleave(event: PointerEvent) {
      if (event.pointerType === 'touch') return
      clearTimeout(timer)
      // A rendered research tooltip is hoverable, and Reka closes it; any other closes here.
      if (anchor.value && !document.querySelector(POPUP)) close()
    },
    onFocusin(event: FocusEvent) {
      if (isFocusRestored() || anchor.value) return
      if ((event.target as Element).matches(':focus-visible')) openSoon(event)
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
  // An element that is replaced under the pointer fires no pointerleave.
  onUpdated(() => {
    if (anchor.value && !anchor.value.isConnected) close()
  })
  onScopeDispose(close)

  return { anchor, close, listeners }
}
