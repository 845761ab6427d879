const EASING = 'cubic-bezier(.22,1,.36,1)'
const SAFETY_MS = 50

export interface Glide {
  main: HTMLElement
  /** Already in its docked place. */
  composer: HTMLElement
  /** Where it stood on the landing. */
  from: DOMRect
  onFinish(): void
}

/** Moves the composer from its landing place to its dock. Returns the function that undoes the inline styles. */
export function glideComposer({ main, composer, from, onFinish }: Glide): () => void {
  const duration = parseDuration(getComputedStyle(main).getPropertyValue('--new-conversation-duration'))
  const reducedMotion = matchMedia('(prefers-reduced-motion: reduce)')
  if (from.width === 0 || duration === 0 || reducedMotion.matches) {
    onFinish()
    return () => {}
  }

  const { style } = composer
  const area = main.getBoundingClientRect()
  const dockedWidth = composer.getBoundingClientRect().width
  Object.assign(style, { transition: 'none', width: `${from.width}px`, willChange: 'transform, width' })
  // Measured at the landing's width, because the composer is centred.
  const pinned = composer.getBoundingClientRect()
  style.transform = `translate(${from.left - pinned.left}px, ${from.top - pinned.top}px)`
  composer.getBoundingClientRect()

  // Once the page has moved, the path is wrong.
  function hasMoved(): boolean {
    const now = main.getBoundingClientRect()
    return (['left', 'top', 'width', 'height'] as const).some((side) => Math.abs(now[side] - area[side]) > 0.5)
  }
  const sizes = new ResizeObserver(() => {
    if (hasMoved()) onFinish()
  })
  sizes.observe(main)

  const frame = requestAnimationFrame(() => {
    if (hasMoved()) return onFinish()
    const transition = `transform ${duration}ms ${EASING}, width ${duration}ms ${EASING}`
    Object.assign(style, { transition, width: `${dockedWidth}px`, transform: 'translate(0, 0)' })
  })
  // Not tied to the frame, which never comes while the window is hidden.
  const timer = setTimeout(onFinish, duration + SAFETY_MS)

  const listeners = new AbortController()
  const { signal } = listeners
  const onEnd = ({ target, propertyName }: TransitionEvent) => {
    if (target === composer && propertyName === 'transform') onFinish()
  }
  composer.addEventListener('transitionend', onEnd, { signal })
  window.addEventListener('resize', onFinish, { signal })
  reducedMotion.addEventListener('change', onFinish, { signal })

  return () => {
    cancelAnimationFrame(frame)
    clearTimeout(timer)
    sizes.disconnect()
    listeners.abort()
    Object.assign(style, { transition: '', transform: '', width: '', willChange: '' })
  }
}

/** The stylesheet minifier rewrites "420ms" as ".42s". */
function parseDuration(text: string): number {
  const value = Number.parseFloat(text) || 0
  return /\ds\s*$/.test(text) ? value * 1000 : value
}
