/** Ahead of opening or closing a part of the conversation, so that the page can hold it where the reader sees it. */
export function announceToggle(source: HTMLElement): void {
  source.dispatchEvent(new CustomEvent('yune:conversation-content-toggle', { bubbles: true }))
}
