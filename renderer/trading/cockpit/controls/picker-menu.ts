export interface PickerOption {
  key: string
  name: string
  version?: string
  description?: string
  /** Why it cannot be chosen. */
  blockedBy?: string
}

interface Span {
  top: number
  bottom: number
}

const GAP = 6
const PADDING = 12
export const LIST_MAX_HEIGHT = 220
const LIST_MIN_HEIGHT = 40

/** Opens below the picker, unless the list does not fit there and `room` has more space above. */
export function placeMenu(picker: Span, room: Span, listHeight: number, pagerHeight: number) {
  const above = Math.max(0, picker.top - room.top - GAP)
  const below = Math.max(0, room.bottom - picker.bottom - GAP)
  const extra = pagerHeight + PADDING
  const upward = below < Math.min(LIST_MAX_HEIGHT, listHeight) + extra && above > below
  const space = Math.floor((upward ? above : below) - extra)
  return { upward, maxHeight: Math.max(LIST_MIN_HEIGHT, Math.min(LIST_MAX_HEIGHT, space)) }
}
