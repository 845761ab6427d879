import { onBeforeUnmount, onMounted, type ShallowRef } from 'vue'

const REACHABLE = 'a[href], button:enabled, input:enabled, textarea:enabled, [tabindex]:not([tabindex="-1"])'

/** Traps the focus in a dialog while it is mounted, and restores it afterwards. */
export function useFocusTrap(box: Readonly<ShallowRef<HTMLElement | null>>, isCovered: () => boolean) {
  let before: Element | null = null

  onMounted(() => {
    before = document.activeElement
    if (isCovered() || box.value?.contains(before)) return
    ;(box.value?.querySelector<HTMLElement>('[autofocus]') ?? box.value)?.focus()
  })
  onBeforeUnmount(() => {
    if (box.value?.contains(document.activeElement) && before instanceof HTMLElement) before.focus()
  })

  function keepTabInside(event: KeyboardEvent) {
    const stops = [...(box.value?.querySelectorAll<HTMLElement>(REACHABLE) ?? [])].filter((stop) =>
      stop.checkVisibility(),
    )
    const edge = event.shiftKey ? stops[0] : stops.at(-1)
    if (edge && document.activeElement !== edge && document.activeElement !== box.value) return
    event.preventDefault()
    ;(event.shiftKey ? stops.at(-1) : stops[0])?.focus()
  }

  /** A button that disables itself, e.g. while saving, would drop the focus to the body. It gets it back afterwards. */
  function holdFocus({ target, relatedTarget }: FocusEvent) {
    const control = target as HTMLElement
    if (relatedTarget || !box.value || !control.matches(':disabled')) return
    box.value.focus()
    const observer = new MutationObserver(() => {
      if (control.matches(':disabled')) return
      observer.disconnect()
      if (document.activeElement === box.value) control.focus()
    })
    observer.observe(box.value, { subtree: true, attributeFilter: ['disabled'] })
  }
  return { keepTabInside, holdFocus }
}
