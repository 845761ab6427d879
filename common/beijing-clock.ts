/** China has no summer time. */
export const BEIJING_OFFSET_MS = 8 * 3_600_000

/**
 * The moment on Beijing's clock, for the UTC getters. The exchanges' hours and days are Beijing's wherever the computer
 * stands.
 */
export const toBeijing = (time: Date) => new Date(time.getTime() + BEIJING_OFFSET_MS)

/** "YYYY-MM-DD" */
export const beijingDate = (time: Date) => toBeijing(time).toISOString().slice(0, 10)
