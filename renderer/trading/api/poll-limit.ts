/**
 * Request options for repeated polls only: a hung poll must not block the next one. First loads, prechecks and commands
 * have no timeout, so a slow backend still gets through.
 */
export const POLL_LIMIT = { timeout: 15_000 }
