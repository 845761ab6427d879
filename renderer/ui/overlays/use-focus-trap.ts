import { useEventListener } from '@vueuse/core'
import { onBeforeUnmount, onMounted, type ShallowRef } from 'vue'
import { TEXT_FIELD } from '@/renderer/utils/press-guard'

const REACHABLE = 'a[href], button:enabled, input:enabled, textarea:enabled, [tabindex]:not([tabindex="-1"])'

/**
 * Traps the focus in a dialog while it is mounted, and restores it afterwards. One that comes late leaves it in a text field:
 * what is being typed must neither lose its end nor answer the question. Tab leads into the dialog then.
 */
export function useFocusTrap(box: Readonly<ShallowRef<HTMLElement | null>>, isCovered: () => boolean, isLate: boolean) {
  let before: Element | null = null

  if (isLate) useEventListener(window, 'keydown', enter, true)

  function enter(event: KeyboardEvent) {
    if (event.key !== 'Tab' || isCovered() || box.value?.contains(document.activeElement)) return
    event.preventDefault()
    box.value?.focus()
  }

  onMounted(() => {
    before = document.activeElement
    if (isCovered() || box.value?.contains(before) || (isLate && before?.matches(TEXT_FIELD))) return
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
