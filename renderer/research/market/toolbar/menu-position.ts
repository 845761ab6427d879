interface Size {
  width: number
  height: number
}

const WINDOW_MARGIN = 8
const TRIGGER_GAP = 4

/** Below the trigger, or above it when the menu does not fit and there is more room there. */
export function menuPosition(
  trigger: Pick<DOMRect, 'top' | 'bottom' | 'left'>,
  menu: Size,
  viewport: Size,
  heightLimit: number,
) {
  const below = viewport.height - trigger.bottom - TRIGGER_GAP - WINDOW_MARGIN
  const above = trigger.top - TRIGGER_GAP - WINDOW_MARGIN
  const opensUpwards = below < menu.height && above > below
  const maxHeight = Math.max(0, Math.min(heightLimit, opensUpwards ? above : below))
  const top = opensUpwards
    ? Math.max(WINDOW_MARGIN, trigger.top - Math.min(menu.height, maxHeight) - TRIGGER_GAP)
    : trigger.bottom + TRIGGER_GAP
  const left = Math.max(WINDOW_MARGIN, Math.min(trigger.left, viewport.width - menu.width - WINDOW_MARGIN))
  return { top: `${top}px`, left: `${left}px`, maxHeight: `${maxHeight}px` }
}
