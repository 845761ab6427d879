export interface ReadOrder {
  /** Called before a read; the answer counts when the result says so, which it does once. */
  start(): () => boolean
  /** No read under way counts any more. */
  drop(): void
}

/** For reads that may overlap: an answer never replaces that of a read which began later. */
export function createReadOrder(): ReadOrder {
  let started = 0
  let counted = 0
  return {
    start() {
      const turn = ++started
      return () => {
        if (turn <= counted) return false
        counted = turn
        return true
      }
    },
    drop() {
      counted = started
    },
  }
}
