const start = Date.now() - performance.now()

/** Milliseconds for measuring spans: like `Date.now()`, but it goes on evenly when the system's clock is set. */
export const steadyNow = (): number => start + performance.now()

/**
 * Tells how long ago it was called. It also counts the hours that the computer has slept, when the steady clock may stand
 * still; a clock that is set forward makes the span too long at worst.
 */
export function measureAge(): () => number {
  const [clock, steady] = [Date.now(), steadyNow()]
  return () => Math.max(Date.now() - clock, steadyNow() - steady)
}
