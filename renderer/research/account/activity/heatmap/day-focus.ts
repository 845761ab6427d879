const DAY_STEPS: Record<string, number | undefined> = { ArrowUp: -1, ArrowDown: 1, ArrowLeft: -7, ArrowRight: 7 }

/** The year is one tab stop, today; the arrow keys reach its other days. A key listener for the grid. */
export function moveDayFocus(event: KeyboardEvent): void {
  const step = DAY_STEPS[event.key]
  if (!step) return
  event.preventDefault()
  const days = [...(event.currentTarget as Element).querySelectorAll('button')]
  days[days.indexOf(event.target as HTMLButtonElement) + step]?.focus()
}
