import { onScopeDispose, watch } from 'vue'

export type DialogVariant = 'dialog' | 'drawer'

const ANIMATION_MS: Record<DialogVariant, number> = { dialog: 200, drawer: 400 }
const REDUCED_MS = 1
/** The animation's own end comes first; this much later it is no longer expected. */
const SPARE_MS = 30

/** Calls back once after every change of the open state: at the end of the animation, or when that stays away. */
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
