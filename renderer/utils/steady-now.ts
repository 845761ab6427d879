const start = Date.now() - performance.now()

/** Milliseconds for measuring spans: like `Date.now()`, but it goes on evenly when the system's clock is set. */
export const steadyNow = (): number => start + performance.now()
