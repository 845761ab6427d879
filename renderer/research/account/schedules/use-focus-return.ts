import { nextTick, watch, type Ref } from 'vue'

/** An action disables its button, which drops the focus. This gives it back, unless the user has moved on. */
export function useFocusReturn(area: Readonly<Ref<HTMLElement | null>>, isBusy: () => boolean): void {
  let pressed: HTMLElement | null | undefined
  watch(isBusy, async (busy) => {
    if (busy) {
      pressed = area.value?.querySelector<HTMLElement>(':focus')
      return
    }
    await nextTick()
    if (document.activeElement === document.body) pressed?.focus({ preventScroll: true })
  })
}
