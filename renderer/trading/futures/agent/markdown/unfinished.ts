import { POWER } from '@/renderer/utils/markdown-parser'
import { FENCE, isFenceLine } from './code-fences'

// Text that is still arriving must not flicker between readings, so constructs that are still open are held back.

const MARKS = new RegExp(`${FENCE}|\`|(${POWER.source})|\\*\\*`, 'gu')

const isBlank = (line: string) => line.trim() === ''
const isTableRow = (line = '') => /^\s*\|.*\|\s*$/.test(line)
const isTableLike = (line: string) => line.includes('|')
const isSeparatorRow = (line = '') => /^\s*(?:\|\s*)?:?-{3,}:?\s*(?:\|\s*:?-{3,}:?\s*)+(?:\|\s*)?$/.test(line)
const isHeading = (line: string) => /^#{1,6}\s/.test(line)

/** Without an empty line, the text after a table would be read as its next row. */
export function separateTableRows(text: string): string {
  let isInside = false
  const lines = text.split('\n').map((line, at, all) => {
    if (isFenceLine(line)) isInside = !isInside
    const endsTable = !isInside && isTableRow(line) && /^\s*[^\s|]/.test(all[at + 1] ?? '')
    return endsTable ? `${line}\n` : line
  })
  return lines.join('\n')
}

/** Where the code block, inline code or bold text begins that is open at the end. */
function openConstructStart(text: string): number | undefined {
  let fence: number | undefined
  let code: number | undefined
  let bold: number | undefined
  for (const { 0: mark, 1: power, index } of text.matchAll(MARKS)) {
    if (mark === FENCE) fence = fence === undefined ? index : undefined
    else if (fence !== undefined) continue
    else if (mark === '`') code = code === undefined ? index : undefined
    else if (code === undefined) bold = bold === undefined && !power ? index : undefined
  }
  return fence ?? code ?? bold
}

/** How many lines stay when an unfinished table in the last block is dropped. */
function completeLineCount(lines: string[]): number {
  const last = lines.findLastIndex((line) => !isBlank(line))
  const first = lines.findLastIndex((line, at) => at < last && isBlank(line)) + 1
  const head = lines.findIndex((line, at) => at >= first && isTableLike(line))
  if (head < 0) return lines.length
  if (!isTableRow(lines[head]) || !isSeparatorRow(lines[head + 1])) return head
  if (last < lines.length - 1) return lines.length
  const unfinishedRow = lines.findLastIndex((line, at) => at > head + 1 && !isTableRow(line))
  return unfinishedRow < 0 ? lines.length : unfinishedRow
}

export function trimIncompleteMarkdown(source: string): string {
  const lastLineStart = source.lastIndexOf('\n') + 1
  const endsInEmptyHeading = /^\s*#{1,6}\s*$/.test(source.slice(lastLineStart))
  const text = endsInEmptyHeading ? source.slice(0, Math.max(0, lastLineStart - 1)) : source
  const openAt = openConstructStart(source)
  if (openAt !== undefined) return text.slice(0, openAt)

  const lines = text.split(/\r?\n/)
  const last = lines.findLastIndex((line) => !isBlank(line))
  if (!text.endsWith('\n') && last >= 0 && isTableLike(lines[last])) lines.length = last
  return lines.slice(0, completeLineCount(lines)).join('\n')
}

/** The text before the first table and the headings that introduce it. */
export function cutAtFirstTable(text: string): string {
  if (!text.includes('|')) return text
  const lines = text.split('\n')
  const precedesTable = (line = '') => isHeading(line) || /^[\s>*+\d.)-]*$/.test(line)
  let cut = lines.findIndex(
    (line, at) => isTableRow(line) && (isSeparatorRow(lines[at + 1]) || precedesTable(lines[at - 1])),
  )
  if (cut < 0) return text
  while (cut > 0 && isBlank(lines[cut - 1])) cut--
  while (cut > 0 && isHeading(lines[cut - 1])) cut--
  return lines.slice(0, cut).join('\n').trimEnd()
}
