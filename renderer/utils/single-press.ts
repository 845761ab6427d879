/**
 * Listeners for a button that sends a command without asking first. The second click of a double click and the repeats
 * of a held key do nothing, even when a fast response has enabled the button again or moved another one in its place.
 */
export const singlePress = (action: () => unknown) => ({
  click(event: MouseEvent): void {
    if (event.detail <= 1) action()
  },
  keydown(event: KeyboardEvent): void {
    if (event.repeat && event.key === 'Enter') event.preventDefault()
  },
})

/** For the label of a switch that saves at once: a double click on it or on its text must not switch back. */
export function ignoreSecondClick(event: MouseEvent): void {
  if (event.detail > 1) event.preventDefault()
}
