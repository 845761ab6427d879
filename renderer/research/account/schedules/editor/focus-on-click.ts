/**
 * Listeners for `v-on` that make a button take the focus on release instead of on press. Leaving a field changes the
 * error lines, which would move the button from under the pointer and lose the click.
 */
export const focusOnClick = {
  mousedown: (event: MouseEvent) => event.preventDefault(),
  click: (event: MouseEvent) => (event.currentTarget as HTMLElement).focus(),
}
