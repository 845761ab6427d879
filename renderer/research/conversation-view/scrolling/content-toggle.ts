/** Dispatched before a section expands or collapses, so that the page can keep its scroll position. */
export function announceToggle(source: HTMLElement): void {
  source.dispatchEvent(new CustomEvent('yune:conversation-content-toggle', { bubbles: true }))
}
