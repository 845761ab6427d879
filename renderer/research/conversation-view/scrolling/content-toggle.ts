/** Dispatched by a section before it opens or closes, so that the page can keep its scroll position. */
export const CONTENT_TOGGLE = 'yune:conversation-content-toggle'

export type ContentToggle = CustomEvent<{ opens: boolean }>

export function announceToggle(source: HTMLElement, opens: boolean): void {
  source.dispatchEvent(new CustomEvent(CONTENT_TOGGLE, { bubbles: true, detail: { opens } }))
}
