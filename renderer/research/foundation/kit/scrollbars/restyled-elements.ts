const SETTLE_MS = 150

/**
 * Elements whose class, style or other attributes changed. Scanning a subtree is too slow to repeat on every frame of
 * an animation, so each element is reported as settled only after it has stopped changing.
 */
export class RestyledElements {
  private changed = new Set<Element>()
  private readonly lastChange = new Map<Element, number>()
  private timer: ReturnType<typeof setTimeout> | undefined

  constructor(private readonly onSettled: (element: Element) => void) {}

  add(element: Element): void {
    this.changed.add(element)
    this.lastChange.set(element, performance.now())
    this.timer ??= setTimeout(() => this.reportSettled(), SETTLE_MS)
  }

  /** The elements that changed since the last call. */
  takeChanged(): Set<Element> {
    const { changed } = this
    this.changed = new Set()
    return changed
  }

  dispose(): void {
    clearTimeout(this.timer)
  }

  private reportSettled(): void {
    const now = performance.now()
    for (const [element, changedAt] of this.lastChange) {
      if (now - changedAt < SETTLE_MS) continue
      this.lastChange.delete(element)
      this.onSettled(element)
    }
    this.timer = this.lastChange.size ? setTimeout(() => this.reportSettled(), SETTLE_MS) : undefined
  }
}
