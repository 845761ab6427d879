// Offsets and indexes count UTF-16 units, as the editor does. The service counts code points or UTF-8 bytes.

export interface SourceLine {
  start: number
  /** Before the line break. */
  end: number
  text: string
}

export interface SourceRange {
  from: number
  to: number
}

export const normalizeNewlines = (text: string): string => text.replace(/\r\n?/g, '\n')

/** A text with n line breaks has n + 1 lines. */
export function splitLines(text: string): SourceLine[] {
  const lines: SourceLine[] = []
  let start = 0
  for (const { 0: lineBreak, index: end } of text.matchAll(/\r\n|\r|\n/g)) {
    lines.push({ start, end, text: text.slice(start, end) })
    start = end + lineBreak.length
  }
  return [...lines, { start, end: text.length, text: text.slice(start) }]
}

function codePointSpans(text: string) {
  const spans: { value: string; start: number; end: number }[] = []
  let start = 0
  for (const value of text) {
    const end = start + value.length
    spans.push({ value, start, end })
    start = end
  }
  return spans
}

function utf8ByteLength(character: string): number {
  const code = character.codePointAt(0) ?? 0
  if (code <= 0x7f) return 1
  if (code <= 0x7ff) return 2
  return code <= 0xffff ? 3 : 4
}

/** Byte columns start at 0. Undefined inside a character or outside the line. */
export function utf8OffsetToIndex(text: string, column: number): number | undefined {
  let bytes = 0
  for (const { value, start } of codePointSpans(text)) {
    if (bytes === column) return start
    bytes += utf8ByteLength(value)
  }
  return bytes === column ? text.length : undefined
}

/** Character columns start at 1; the one after the last character is the end of the line. */
export function characterColumnToIndex(text: string, column: number): number | undefined {
  const spans = codePointSpans(text)
  return column === spans.length + 1 ? text.length : spans[column - 1]?.start
}

export const indexToCharacterColumn = (text: string, index: number): number =>
  1 + codePointSpans(text).filter(({ start }) => start < index).length

const isIdentifierChar = (character: string): boolean => /^[_\p{ID_Continue}]$/u.test(character)

/** The identifier around the index, or else the one character there. */
export function wordRangeAt(text: string, index: number): SourceRange | undefined {
  if (index === text.length) return { from: index, to: index }
  const spans = codePointSpans(text)
  const isInWord = (at: number) => isIdentifierChar(spans[at]?.value ?? '')
  let first = spans.findIndex(({ start }) => start === index)
  if (first < 0) return undefined
  let last = first
  if (isInWord(first)) {
    while (isInWord(first - 1)) first--
    while (isInWord(last + 1)) last++
  }
  return { from: spans[first].start, to: spans[last].end }
}

export function trimmedLineRange({ start, end, text }: SourceLine): SourceRange {
  const from = end - text.trimStart().length
  return { from, to: Math.max(from, start + text.trimEnd().length) }
}
