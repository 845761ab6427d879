const PANEL = '.workspace-panel'
const DIVIDER = 'workspace-divider'

const isDragging = (panel: Element) =>
  [...panel.children].some(
    (child) => child.classList.contains(DIVIDER) && (child as HTMLElement).dataset.dragging === 'true',
  )

/** Workspace panels being resized: their contents are scanned once, when the divider is released. */
export class PanelDrags {
  private readonly panels = new Map<Element, { hasChanged: boolean }>()

  /** Called for every added or changed element. */
  note(element: Element): void {
    const panel = element.classList.contains(DIVIDER) ? element.parentElement : element
    if (panel?.matches(PANEL) && isDragging(panel) && !this.panels.has(panel)) {
      this.panels.set(panel, { hasChanged: false })
    }
  }

  /** Whether a change of the element's style can wait for the end of a drag. */
  postpones(element: Element): boolean {
    const drag = this.panels.get(element)
    if (drag) drag.hasChanged = true
    return !!drag
  }

  /** Removes the released panels and returns those whose style changed during the drag. */
  takeFinished(): Element[] {
    const finished = [...this.panels].filter(([panel]) => !isDragging(panel))
    for (const [panel] of finished) this.panels.delete(panel)
    return finished.filter(([, { hasChanged }]) => hasChanged).map(([panel]) => panel)
  }
}
