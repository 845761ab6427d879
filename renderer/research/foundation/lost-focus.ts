/** Moves the focus to a nearby element when the focused one was removed or disabled. */
export function takeLostFocus(element: { focus(options?: FocusOptions): void } | null | undefined): void {
  if (document.activeElement === document.body) element?.focus({ preventScroll: true })
}

/** For what comes by itself: the focus moves there unless the user is in a field. */
export function offerFocus(element: { focus(options?: FocusOptions): void } | null | undefined): void {
  const isInField = document.activeElement?.matches('input, textarea, select, [contenteditable="true"]')
  if (!isInField) element?.focus({ preventScroll: true })
}
