/** The mouse's buttons for the page's history. */
const BACK = 3
const FORWARD = 4

/**
 * Another page would take an open dialog with it, and all that is typed there, without a question. A small window's
 * earlier steps are done.
 */
const KEPT = '[aria-modal="true"], [data-one-way]'

const isKept = () => [...document.querySelectorAll(KEPT)].some((element) => element.checkVisibility())

export function guardHistory(): void {
  const onPress = (event: MouseEvent) => {
    if ((event.button === BACK || event.button === FORWARD) && isKept()) event.preventDefault()
  }
  // A disabled control gets no mouse events; while another button is down, there are no pointer events.
  for (const type of ['pointerdown', 'pointerup', 'mouseup'] as const) window.addEventListener(type, onPress, true)
}
