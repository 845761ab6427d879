const DAY_MS = 86_400_000

/** Random numbers that are the same each time a subject is asked about. */
export function figuresFor(subject: string): (low: number, high: number) => number {
  let state = [...subject].reduce((hash, letter) => (Math.imul(hash, 31) + letter.codePointAt(0)!) >>> 0, 7)
  return (low, high) => {
    state = (Math.imul(state, 1664525) + 1013904223) >>> 0
    return low + (state / 2 ** 32) * (high - low)
  }
}

export const percent = (share: number): string => `${(share * 100).toFixed(2)}%`

export const signed = (value: number, digits = 2): string => `${value > 0 ? '+' : ''}${value.toFixed(digits)}`

/** The last trading days before today, oldest first, as "01-05". */
export function tradingDays(count: number): string[] {
  const days: string[] = []
  for (let time = Date.now() - DAY_MS; days.length < count; time -= DAY_MS) {
    const day = new Date(time)
    if (day.getUTCDay() % 6 !== 0) days.unshift(day.toISOString().slice(5, 10))
  }
  return days
}

export function table(head: string[], rows: string[][]): string {
  const line = (cells: string[]) => `| ${cells.join(' | ')} |`
  return [line(head), line(head.map((_, at) => (at === 0 ? '---' : '---:'))), ...rows.map(line)].join('\n')
}

/** A curve of steady growth with some noise. */
export function curve(roll: (low: number, high: number) => number, drift: number, points = 160): number[] {
  let value = 100
  return Array.from({ length: points }, () => (value *= 1 + drift / points + roll(-0.012, 0.012)))
}
