/** Whatever had the keyboard's focus is gone or switched off: something near by takes it over. */
export function takeLostFocus(element: { focus(options?: FocusOptions): void } | null | undefined): void {
  if (document.activeElement === document.body) element?.focus({ preventScroll: true })
}
