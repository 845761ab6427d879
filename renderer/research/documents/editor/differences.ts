import { diff } from '@codemirror/merge'
import type { ChangeSpec, Text } from '@codemirror/state'

/** Long texts that have little in common are compared roughly rather than slowly. */
const LIMITS = { scanLimit: 2000, timeout: 50 }
const LIMITS_FOR_LINES = { scanLimit: 5000, timeout: 50 }

/** Lines that only one of two texts has. The line break behind them belongs to them, also where the text ends without. */
export interface Difference {
  fromA: number
  toA: number
  fromB: number
  toB: number
}

/** To be compared, each different line becomes one character. Half of a surrogate pair would not stand alone. */
const SURROGATES = { first: 0xd800, count: 0x800 }
const MOST_CHARACTERS = 0x10000 - SURROGATES.count

export function differingLines(a: Text, b: Text): Difference[] {
  const [linesA, linesB] = [a.toJSON(), b.toJSON()]
  const shortest = Math.min(linesA.length, linesB.length)
  let above = 0
  while (above < shortest && linesA[above] === linesB[above]) above++
  let below = 0
  while (below < shortest - above && linesA.at(-1 - below) === linesB.at(-1 - below)) below++

  const codes = new Map<string, number>()
  function encode(line: string): string {
    const code = codes.get(line) ?? codes.size
    codes.set(line, code)
    return String.fromCharCode(code < SURROGATES.first ? code : code + SURROGATES.count)
  }
  const [textA, textB] = [linesA, linesB].map((lines) =>
    lines
      .slice(above, lines.length - below)
      .map(encode)
      .join(''),
  )
  const everything = { fromA: 0, toA: textA.length, fromB: 0, toB: textB.length }
  const differences = codes.size > MOST_CHARACTERS ? [everything] : diff(textA, textB, LIMITS_FOR_LINES)

  const startOf = (text: Text, line: number) => (line < text.lines ? text.line(line + 1).from : text.length + 1)
  return differences.map(({ fromA, toA, fromB, toB }) => ({
    fromA: startOf(a, above + fromA),
    toA: startOf(a, above + toA),
    fromB: startOf(b, above + fromB),
    toB: startOf(b, above + toB),
  }))
}

/** Longer parts with much repetition would take seconds to compare. */
const MOST_COMPARED = 20_000

function differingParts(before: string, after: string): readonly Difference[] {
  if (before.length + after.length <= MOST_COMPARED) return diff(before, after, LIMITS)
  const most = Math.min(before.length, after.length)
  let from = 0
  while (from < most && before[from] === after[from]) from++
  let rest = 0
  while (rest < most - from && before.at(-1 - rest) === after.at(-1 - rest)) rest++
  return [{ fromA: from, toA: before.length - rest, fromB: from, toB: after.length - rest }]
}

/** Only what differs, so that the caret and the reading place stay: one change for each group of lines that differ. */
export function changesBetween(before: Text, after: Text, isWanted = (_: Difference) => true): ChangeSpec[] {
  const wanted = differingLines(before, after).filter(isWanted)
  return wanted.map(({ fromA, toA, fromB, toB }) => {
    // No line break stands behind the last line, so the one above it changes instead.
    const shift = toA > before.length ? 1 : 0
    const start = Math.max(0, fromA - shift)
    const lines = before.sliceString(start, toA - shift)
    const newLines = after.sliceString(Math.max(0, fromB - shift), toB - shift)
    return differingParts(lines, newLines).map((part) => ({
      from: start + part.fromA,
      to: start + part.toA,
      insert: newLines.slice(part.fromB, part.toB),
    }))
  })
}
