import type { ConversationEntry } from '@/renderer/research/conversation-engine/runs/logical-turns'
import { isTerminalRunStatus } from '@/renderer/research/foundation/records/conversation-run'

export interface VirtualRow {
  entry: ConversationEntry
  id: string
  /** Pixels from the top of the list. */
  position: number
  size: number
}

/** The visible part of the list. */
export interface ListWindow {
  start: number
  height: number
}

/** The window until the page is laid out. */
export const UNMEASURED: ListWindow = { start: 0, height: 900 }

const ESTIMATES = { message: 140, metric: 280 }
const MARGIN_PX = 1200

const rowId = (entry: ConversationEntry): string =>
  entry.kind === 'message' ? `message:${entry.message.id}` : `run:${entry.run.id}`

/** Stacks the rows; unmeasured ones get an estimated height. */
export function layRows(entries: readonly ConversationEntry[], heights: ReadonlyMap<string, number>): VirtualRow[] {
  let position = 0
  return entries.map((entry) => {
    const id = rowId(entry)
    const row = { entry, id, position, size: heights.get(id) ?? ESTIMATES[entry.kind] }
    position += row.size
    return row
  })
}

/** Rows near the viewport render their content, and so does an active run anywhere. */
export function isRendered({ entry, position, size }: VirtualRow, { start, height }: ListWindow): boolean {
  const isNear = position + size > start - MARGIN_PX && position < start + height + MARGIN_PX
  return isNear || (entry.kind === 'metric' && !isTerminalRunStatus(entry.run.status))
}

/** Whether the rows rendered for one window also fill the other, with room to spare. */
export const isCloseTo = (rendered: ListWindow, next: ListWindow): boolean =>
  rendered.height === next.height && Math.abs(next.start - rendered.start) < MARGIN_PX / 2
