const DAY_MS = 86_400_000

/** Random numbers that are the same each time for one seed. */
export function figuresFor(seed: string): (low: number, high: number) => number {
  let state = [...seed].reduce((hash, letter) => (Math.imul(hash, 31) + letter.codePointAt(0)!) >>> 0, 7)
  return (low, high) => {
    state = (Math.imul(state, 1664525) + 1013904223) >>> 0
    // Mixed, or similar seeds would begin with similar numbers.
    const mixed = Math.imul(state ^ (state >>> 15), 0x2c1b3c6d)
    return low + (((mixed ^ (mixed >>> 13)) >>> 0) / 2 ** 32) * (high - low)
  }
}

/** The last weekdays before today, oldest first, as "2026-01-05". */
export function tradingDates(count: number): string[] {
  const days: string[] = []
  for (let time = Date.now() - DAY_MS; days.length < count; time -= DAY_MS) {
    const day = new Date(time)
    if (day.getUTCDay() % 6 !== 0) days.unshift(day.toISOString().slice(0, 10))
  }
  return days
}

/** A curve of steady growth with some noise. */
export function curve(roll: (low: number, high: number) => number, drift: number, points = 160): number[] {
  let value = 100
  return Array.from({ length: points }, () => (value *= 1 + drift / points + roll(-0.012, 0.012)))
}
