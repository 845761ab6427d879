/** One block of the detail drawer. */
export interface DetailSection {
  heading?: string
  /** The accessible name, where it differs from the heading. */
  label?: string
  figures?: DetailFigure[]
  records?: DetailRecord[]
  /** Shown below the figures, or in place of records when there are none. */
  note?: string
}

export type DetailFigure = [label: string, value: string]

/** One billed request or tuning subtask. */
export interface DetailRecord {
  title: string
  lines: string[]
}
