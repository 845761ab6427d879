/** Between two reads of what moves with the market, and of all else. */
export const REFRESH_MS = 1000
export const RELOAD_MS = 10_000
