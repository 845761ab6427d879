const FADE_PX = 20

/** Sets "--NAME-fade-top" and "--NAME-fade-bottom" on the area's parent: 0 at that end, 1 from 20 px away from it. */
export function updateScrollFades(area: HTMLElement | null, name: 'suggestion' | 'model'): void {
  if (!area?.parentElement) return
  const { style } = area.parentElement
  const strength = (distance: number) => String(Math.max(0, Math.min(1, distance / FADE_PX)))
  style.setProperty(`--${name}-fade-top`, strength(area.scrollTop))
  style.setProperty(`--${name}-fade-bottom`, strength(area.scrollHeight - area.clientHeight - area.scrollTop))
}

/** Scrolls an option into view, clear of the fades. */
export function revealOption(area: HTMLElement, option: Element): void {
  const outer = area.getBoundingClientRect()
  const inner = option.getBoundingClientRect()
  const margin = Math.min(FADE_PX, Math.max(0, (outer.height - inner.height) / 2))
  if (inner.top < outer.top + margin) area.scrollTop -= outer.top + margin - inner.top
  else if (inner.bottom > outer.bottom - margin) area.scrollTop += inner.bottom - outer.bottom + margin
}
