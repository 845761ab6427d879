const PANEL = '.workspace-panel'
const DIVIDER = 'workspace-divider'

const isDragging = (panel: Element) =>
  [...panel.children].some(
    (child) => child.classList.contains(DIVIDER) && (child as HTMLElement).dataset.dragging === 'true',
  )

/** Workspace panels that the user is resizing: their contents are looked through once, when the divider is let go. */
export class PanelDrags {
  private readonly panels = new Map<Element, { hasChanged: boolean }>()

  /** For any element that has come or changed. */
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

  /** Forgets the panels that have been let go and gives those whose style has changed meanwhile. */
  takeFinished(): Element[] {
    const finished = [...this.panels].filter(([panel]) => !isDragging(panel))
    for (const [panel] of finished) this.panels.delete(panel)
    return finished.filter(([, { hasChanged }]) => hasChanged).map(([panel]) => panel)
  }
}
