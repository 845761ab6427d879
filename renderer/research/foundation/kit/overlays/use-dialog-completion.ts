import { onScopeDispose, watch } from 'vue'

export type DialogVariant = 'dialog' | 'drawer'

const ANIMATION_MS: Record<DialogVariant, number> = { dialog: 200, drawer: 400 }
const REDUCED_MS = 1
/** Grace period after the animation's duration before the fallback timer fires. */
const SPARE_MS = 30

/** Calls back once per change of the open state: at animationend, or after a timeout if that never fires. */
export function useDialogCompletion(
  isOpen: () => boolean,
  variant: () => DialogVariant,
  onComplete: (open: boolean) => void,
) {
  let timer: ReturnType<typeof setTimeout> | undefined

  function complete(): void {
    if (timer === undefined) return
    clearTimeout(timer)
    timer = undefined
    onComplete(isOpen())
  }

  watch(
    isOpen,
    (open, before) => {
      if (!open && before === undefined) return
      const isReduced = window.matchMedia('(prefers-reduced-motion: reduce)').matches
      clearTimeout(timer)
      timer = setTimeout(complete, (isReduced ? REDUCED_MS : ANIMATION_MS[variant()]) + SPARE_MS)
    },
    { immediate: true },
  )
  onScopeDispose(() => clearTimeout(timer))

  return { complete }
}
