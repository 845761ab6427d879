/*
 * Opens, places and closes the session list beside the sidebar and steers the keyboard focus in
 * it. Leaving it with pointer or focus starts one shared timer, opening it again cancels that
 * timer, and the list closes only if nothing holds it when the time is up. Escape and a press
 * outside close it without delay. The owner reports dialogs, menus and actions through `onOpened`.
 */
import { nextTick, onMounted, onUnmounted, reactive, ref, type Ref } from 'vue'
import { rootFontSize } from './sidebar-storage'

const CLOSE_DELAY_MS = 220
const EDGE_PX = 8
const ROW_MENU = '[data-ui="context-menu"]'
const FOCUSABLE =
  ':is(button, input, textarea, select):enabled:not([tabindex="-1"]), a[href]:not([tabindex="-1"]), [tabindex]:not([tabindex="-1"])'

export interface FlyoutElements {
  /** The sidebar entry that opens the flyout. */
  entry: Readonly<Ref<HTMLElement | null>>
  sidebar: Readonly<Ref<HTMLElement | null>>
  flyout: Readonly<Ref<HTMLElement | null>>
}

/**
 * The session list beside a collapsed sidebar. It stays open while hovered or focused, while its menu or dialog is open,
 * and until the user knows how an action on a session ended.
 */
export function useHistoryFlyout({ entry, sidebar, flyout }: FlyoutElements) {
  const isOpen = ref(false)
  const place = reactive({ top: 0, left: 0 })
  const opened = { dialog: false, menu: false, action: false }
  let isPointerInside = false
  let timer: ReturnType<typeof setTimeout> | undefined

  const isHeld = () => isPointerInside || Object.values(opened).includes(true)
  // The row menu is matched by selector, so it counts as inside wherever in the document it is
  // rendered.
  const isWithin = (target: EventTarget | null) =>
    target instanceof Element &&
    Boolean(flyout.value?.contains(target) || entry.value?.contains(target) || target.closest(ROW_MENU))

  function positionHistoryFlyout(): void {
    if (!entry.value || !sidebar.value) return
    const fontSize = rootFontSize(sidebar.value)
    const budget = Math.min(innerHeight * 0.75, 30 * fontSize)
    const { top } = entry.value.getBoundingClientRect()
    const { right } = sidebar.value.getBoundingClientRect()
    // With a window height of 800 and a font size of 16, the budget is min(600, 480) = 480. An
    // entry at 500 then puts the list at 800 - 480 - 8 = 312, so that it fits above the lower
    // edge.
    place.top = Math.max(EDGE_PX, Math.min(top, innerHeight - budget - EDGE_PX))
    place.left = Math.max(EDGE_PX, Math.min(right + EDGE_PX, innerWidth - 15 * fontSize - EDGE_PX))
  }

  function open(): void {
    clearTimeout(timer)
    positionHistoryFlyout()
    isOpen.value = true
  }

  function close(): void {
    clearTimeout(timer)
    // Escape can close the list under the pointer; a leftover true would hold it open the next
    // time.
    isPointerInside = false
    isOpen.value = false
  }

  function closeSoon(): void {
    clearTimeout(timer)
    // No timer is needed now, as `onOpened` starts one when the dialog, menu or action ends.
    if (Object.values(opened).includes(true)) return
    timer = setTimeout(() => {
      // Checked when the time is up, because the pointer or the focus may have come back during
      // the delay.
      const focused = document.activeElement
      if (!isHeld() && !flyout.value?.contains(focused) && !focused?.closest(ROW_MENU)) close()
    }, CLOSE_DELAY_MS)
  }

  function onEnter(): void {
    isPointerInside = true
    open()
  }
  function onLeave(): void {
    isPointerInside = false
    closeSoon()
  }

  async function openByKey(): Promise<void> {
    open()
    await nextTick()
    const box = flyout.value
    const target = box?.querySelector<HTMLElement>('.session-search input:enabled, .session-search button')
    ;(target ?? box?.querySelector<HTMLElement>(FOCUSABLE) ?? box)?.focus()
  }

  function onFocusOut({ relatedTarget }: FocusEvent): void {
    // Without a `relatedTarget` no other element of the page got the focus, for example when the
    // window lost it; the list then stays open.
    if (relatedTarget && !isWithin(relatedTarget)) closeSoon()
  }

  function onKeydown(event: KeyboardEvent): void {
    // During text composition, Escape belongs to the input method.
    if (event.isComposing || opened.dialog || opened.menu) return
    if (event.key === 'Escape') {
      close()
      entry.value?.focus()
    } else if (event.key === 'Tab') keepFocus(event)
  }

  function keepFocus(event: KeyboardEvent): void {
    const box = flyout.value!
    const all = [...box.querySelectorAll<HTMLElement>(FOCUSABLE)].filter((element) => element.offsetParent)
    const at = all.indexOf(document.activeElement as HTMLElement)
    // The focus wraps at both ends. If it is on none of the elements, `at` is -1, and Shift+Tab
    // goes to the last one.
    const isLeaving = event.shiftKey ? at <= 0 : at === all.length - 1
    if (all.length > 0 && !isLeaving) return
    event.preventDefault()
    ;(all.at(event.shiftKey ? -1 : 0) ?? box).focus()
  }

  function onOpened(kind: keyof typeof opened, isNowOpen: boolean): void {
    opened[kind] = isNowOpen
    if (isNowOpen) clearTimeout(timer)
    else if (isOpen.value && !isPointerInside) closeSoon()
  }

  const onPress = ({ target }: PointerEvent) => {
    if (isOpen.value && !opened.dialog && !isWithin(target)) close()
  }
  const onMove = () => {
    if (isOpen.value) positionHistoryFlyout()
  }

  onMounted(() => {
    document.addEventListener('pointerdown', onPress)
    // Scroll events of inner elements do not bubble, so they are caught in the capture phase.
    window.addEventListener('scroll', onMove, true)
    window.addEventListener('resize', onMove)
  })
  onUnmounted(() => {
    clearTimeout(timer)
    document.removeEventListener('pointerdown', onPress)
    window.removeEventListener('scroll', onMove, true)
    window.removeEventListener('resize', onMove)
  })

  return { isOpen, place, close, openByKey, onEnter, onLeave, onFocusOut, onKeydown, onOpened }
}
