/** Moves the focus to a nearby element when the focused one was removed or disabled. */
export function takeLostFocus(element: { focus(options?: FocusOptions): void } | null | undefined): void {
  if (document.activeElement === document.body) element?.focus({ preventScroll: true })
}
