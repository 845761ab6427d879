import type { GridState } from 'ag-grid-community'
import type { ObjectDirective } from 'vue'
import type { WorkspacePreview } from '@/renderer/research/foundation/records/workspace'

/** Where the reader of an open file has left it, in terms of what shows it. */
export interface ReadingPlace {
  pdfPage?: number
  /** What was asked for of a preview that the service makes. */
  part?: { offset: number; sheet: number } & Pick<WorkspacePreview, 'unit'>
  /** A sheet's sorting, filters and columns, and where it was scrolled to. */
  sheetView?: { sheet: number; hasHeaderRow: boolean; state: GridState; scroll: { top: number; left: number } }
  /** Where the text or table of one page was scrolled to. */
  scroll?: { offset: number; top: number }
}

export function leaveScroll(area: Element, place: ReadingPlace, offset = 0): void {
  place.scroll = { offset, top: area.scrollTop }
}

/** Another page begins at its top. */
export function returnToScroll(area: Element, { scroll }: ReadingPlace, offset = 0): void {
  if (scroll?.offset === offset) area.scrollTop = scroll.top
}

/** For an element that shows its whole content at once. */
export const vKeepScroll: ObjectDirective<Element, { place: ReadingPlace; offset?: number }> = {
  mounted: (area, { value }) => returnToScroll(area, value.place, value.offset),
  beforeUnmount: (area, { value }) => leaveScroll(area, value.place, value.offset),
}
