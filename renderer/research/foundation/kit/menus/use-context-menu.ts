/*
 * Connects components that want a context menu with the service that shows it.
 * `provideContextMenu` offers a service to the components below; `useContextMenu` injects it and
 * returns a wrapper that adds the caller's feedback scope to requests without a controller of
 * their own. `requestAtElement` and `placeMenu` settle the position.
 */
import { inject, provide, type InjectionKey } from 'vue'
import type { KitContent } from '../content'
import type { FeedbackController } from '../notices/feedback-store'
import { injectFeedbackScope } from '../notices/use-feedback'

export interface ContextMenuEntry {
  /** Lets callers identify their items. */
  id?: string
  label: KitContent
  icon?: KitContent
  shortcut?: string
  danger?: boolean
  disabled?: boolean
  disabledReason?: string
  separatorBefore?: boolean
  onSelect?: () => unknown
}

export interface ContextMenuRequest {
  items: readonly ContextMenuEntry[]
  x: number
  y: number
  /** The menu's accessible name. */
  label?: string
  /** Gets the focus back when the menu closes. */
  sourceElement?: HTMLElement | null
  feedback?: FeedbackController | null
  feedbackScopeKey?: string
  /** Called when the menu closes, for any reason. */
  onClose?: () => void
}

export interface ContextMenuService {
  open(request: ContextMenuRequest): void
  close(): void
  openAtElement(items: readonly ContextMenuEntry[], element?: HTMLElement | null, label?: string): void
}

/**
 * `Symbol.for` takes the key from a global registry, so provider and consumer agree even if this
 * module is loaded twice.
 */
const MENU_KEY: InjectionKey<ContextMenuService> = Symbol.for('corvane-client.yune-next.context-menu')

export const provideContextMenu = (service: ContextMenuService): void => provide(MENU_KEY, service)

export function requestAtElement(
  items: readonly ContextMenuEntry[],
  element: HTMLElement | null | undefined,
  label: string | undefined,
  elsewhere: { x: number; y: number },
): ContextMenuRequest {
  // The menu's point is the element's lower left corner, or `elsewhere` without an element.
  const box = element?.getBoundingClientRect()
  return { items, label, sourceElement: element, ...(box ? { x: box.left, y: box.bottom } : elsewhere) }
}

export function useContextMenu(): ContextMenuService {
  const service = inject(MENU_KEY, null)
  if (!service) throw new Error('useContextMenu must be used within ContextMenuProvider')
  // Read during setup, because `inject` does not work later in an event handler.
  const scope = injectFeedbackScope()
  const open = (request: ContextMenuRequest) => service.open({ ...request, feedback: request.feedback ?? scope })
  return {
    open,
    close: service.close,
    // Goes through the local `open`, so that the feedback scope is added here as well.
    openAtElement(items, element, label) {
      const middle = { x: window.innerWidth / 2, y: window.innerHeight / 2 }
      open(requestAtElement(items, element, label, middle))
    },
  }
}

/**
 * In a window of 1000 a menu of 200 asked for at 5000 starts at 792; one too large for the window
 * starts at 8.
 */
const EDGE = 8

/** Keeps the menu inside the window; it never flips to the other side of the point. */
export const placeMenu = (at: number, size: number, windowSize: number): number =>
  Math.max(EDGE, Math.min(at, windowSize - size - EDGE))
