import {
  computed,
  inject,
  onScopeDispose,
  provide,
  reactive,
  watch,
  type ComputedRef,
  type CSSProperties,
  type InjectionKey,
} from 'vue'

interface StackEntry {
  id: string
  open: boolean
}

/** Every dialog of the page, a closing one included until its close has completed. */
const stack = reactive<StackEntry[]>([])
let lastId = 0

function announce(): void {
  const count = stack.filter(({ open }) => open).length
  window.dispatchEvent(new CustomEvent('yune-next-modal', { detail: { open: count > 0, count } }))
}

/** Registers the calling component in the dialog stack for its lifetime. */
export function useDialogLayer(isOpen: () => boolean) {
  const id = `dialog-${++lastId}`
  const place = () => stack.findIndex((entry) => entry.id === id)

  function leave(): void {
    const at = place()
    if (at >= 0) stack.splice(at, 1)
    announce()
  }

  watch(
    isOpen,
    (open) => {
      const entry = stack[place()]
      if (entry) entry.open = open
      else if (open) stack.push({ id, open })
      announce()
    },
    { immediate: true, flush: 'sync' },
  )
  onScopeDispose(leave)

  return {
    // A dialog whose close has completed may still be fading: it keeps the level that it had.
    index: computed((before: number | undefined) => (place() < 0 ? (before ?? 0) : place())),
    topmost: computed(() => stack.findLast(({ open }) => open)?.id === id),
    onCloseComplete: leave,
  }
}

const LAYER_KEY: InjectionKey<ComputedRef<number>> = Symbol.for('corvane-client.yune-next.dialog-layer')

/** Provides the dialog's z-index to the popups that open inside it. */
export const provideDialogLayer = (zIndex: ComputedRef<number>): void => provide(LAYER_KEY, zIndex)

/** A z-index just above the surrounding dialog; undefined outside dialogs. */
export function usePopupLayerStyle(): ComputedRef<CSSProperties | undefined> {
  const zIndex = inject(LAYER_KEY, null)
  return computed(() => (zIndex ? { zIndex: zIndex.value + 1 } : undefined))
}
