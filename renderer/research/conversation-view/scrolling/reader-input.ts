import { READER_SCROLL } from '@/renderer/research/foundation/reader-scroll'

/** A busy page may take this long to show the first movement of a scroll. */
const RECENT_MS = 1000

export interface ReaderInput {
  /** Whether the reader has used anything that scrolls just now, and after this time. */
  isRecent(after: number): boolean
}

/** Watches everything by which a reader scrolls. */
export function watchReaderInput(viewport: HTMLElement, signal: AbortSignal): ReaderInput {
  let lastAt = -Infinity
  /** A selection that is dragged past the edge scrolls for as long as it is held there. */
  let isPressed = false
  const options = { capture: true, passive: true, signal }
  const note = () => (lastAt = performance.now())
  const press = () => {
    isPressed = true
    note()
  }
  /** Of a press anywhere in the window, such as on the composer's buttons. */
  const release = () => {
    if (isPressed) note()
    isPressed = false
  }

  for (const kind of ['wheel', 'touchmove', READER_SCROLL]) viewport.addEventListener(kind, note, options)
  viewport.addEventListener('pointerdown', press, options)
  for (const kind of ['pointerup', 'pointercancel', 'blur']) window.addEventListener(kind, release, options)
  // Without a focused element, the keys scroll what was clicked last.
  const isForViewport = (target: EventTarget | null) => target === document.body || viewport.contains(target as Node)
  const onKeydown = ({ target, key }: KeyboardEvent) => {
    // Tab also leads there from elsewhere.
    if (key === 'Tab' || isForViewport(target)) note()
  }
  window.addEventListener('keydown', onKeydown, options)

  return {
    isRecent: (after) => isPressed || (lastAt > after && performance.now() - lastAt < RECENT_MS),
  }
}
