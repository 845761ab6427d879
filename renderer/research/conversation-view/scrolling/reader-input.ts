import { READER_SCROLL } from '@/renderer/research/foundation/reader-scroll'

/** A busy page may take this long to show the first movement of a scroll. */
const RECENT_MS = 1000

export interface ReaderInput {
  /** Whether the reader has used anything that scrolls just now. */
  isRecent(): boolean
  /** What the reader did before no longer explains a movement. */
  forget(): void
}

/** Watches everything by which a reader scrolls. */
export function watchReaderInput(viewport: HTMLElement, signal: AbortSignal): ReaderInput {
  let lastAt = -Infinity
  /** A selection that is dragged past the edge scrolls for as long as it is held there. */
  let isPressed = false
  const options = { capture: true, passive: true, signal }
  const note = () => (lastAt = performance.now())
  const press = (pressed: boolean) => () => {
    isPressed = pressed
    note()
  }

  // A move of the focus scrolls to it.
  for (const kind of ['wheel', 'touchmove', 'focusin', READER_SCROLL]) viewport.addEventListener(kind, note, options)
  viewport.addEventListener('pointerdown', press(true), options)
  for (const kind of ['pointerup', 'pointercancel', 'blur']) window.addEventListener(kind, press(false), options)
  // Without a focused element, the keys scroll what was clicked last.
  const isForViewport = (target: EventTarget | null) => target === document.body || viewport.contains(target as Node)
  const onKeydown = ({ target }: KeyboardEvent) => {
    if (isForViewport(target)) note()
  }
  window.addEventListener('keydown', onKeydown, options)

  return {
    isRecent: () => isPressed || performance.now() - lastAt < RECENT_MS,
    forget: () => (lastAt = -Infinity),
  }
}
