/**
 * Keeps the wheel from changing the number field that has the focus: who turns it there means to scroll, and would leave
 * another amount or limit behind unseen. Only that field listens, so that scrolling elsewhere stays fast.
 */
export function guardNumbers(): void {
  window.addEventListener('focusin', ({ target: field }) => {
    if (!(field instanceof HTMLInputElement) || field.type !== 'number') return
    const keepValue = (event: WheelEvent) => event.preventDefault()
    field.addEventListener('wheel', keepValue, { passive: false })
    field.addEventListener('blur', () => field.removeEventListener('wheel', keepValue), { once: true })
  })
}
