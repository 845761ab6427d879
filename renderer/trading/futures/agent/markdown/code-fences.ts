import { findFirstUnescapedChar, unescapeSkillCodeQuotedContent, unescapeSseString } from './escapes'
import { exactText, parseExactJson } from '@/renderer/trading/api/exact-json'

export const FENCE = '```'

const CLOSERS: Record<string, string> = { '{': '}', '[': ']' }

export const isFenceLine = (line: string) => line.trimStart().startsWith(FENCE)

const fencedBlock = (language: string, code: string) => `\n\n${FENCE}${language}\n${code}\n${FENCE}\n\n`

/**
 * Looking from each of many open brackets to the end of the text would freeze the window. After this many characters the
 * rest stays as it is.
 */
const MOST_CHARACTERS_READ = 5_000_000

/** Looks for the bracket that closes the one at `start`. `end` is just after it, or where the search ended. */
function findBalancedJsonEnd(text: string, start: number): { end: number; isBalanced: boolean } {
  let depth = 0
  for (let at = start; at < text.length; at++) {
    const character = text[at]
    if (character === '"') {
      at = findFirstUnescapedChar(text, at + 1, '"')
      if (at < 0) break
    } else if (character === '{' || character === '[') depth++
    else if ((character === '}' || character === ']') && --depth === 0) {
      return { end: at + 1, isBalanced: character === CLOSERS[text[start]] }
    }
  }
  return { end: text.length, isBalanced: false }
}

/** The position just after the complete fenced block that begins at `position`. */
function skipMarkdownCodeBlock(text: string, position: number): number | undefined {
  if (!text.startsWith(FENCE, position)) return undefined
  const lineEnd = text.indexOf('\n', position)
  const closing = lineEnd < 0 ? -1 : text.indexOf(`\n${FENCE}`, lineEnd)
  return closing < 0 ? undefined : closing + 1 + FENCE.length
}

/** Turns JSON values outside code blocks into formatted JSON code blocks. */
export function fenceJsonAndArraysInMarkdownText(text: string): string {
  const marks = /```|[{[]/g
  let result = ''
  let copied = 0
  let charactersRead = 0
  for (let mark = marks.exec(text); mark; mark = marks.exec(text)) {
    const start = mark.index
    if (mark[0] === FENCE) {
      marks.lastIndex = skipMarkdownCodeBlock(text, start) ?? start + 1
      continue
    }
    const { end, isBalanced } = findBalancedJsonEnd(text, start)
    charactersRead += end - start
    if (charactersRead > MOST_CHARACTERS_READ) break
    const piece = text.slice(start, end)
    const value = isBalanced && !/^\[\s*\]$/.test(piece) ? parseExactJson(piece) : undefined
    if (value === undefined) continue
    result += text.slice(copied, start) + fencedBlock('json', exactText(value, 2))
    copied = end
    marks.lastIndex = end
  }
  return result + text.slice(copied)
}

/** Shows the quoted `code=` argument of a skill call as Python, also while its quote is still open. */
export function buildSkillLogMarkdownStream(text: string): string {
  const argument = /\bcode\s*=\s*(")/.exec(text) ?? /\bcode\s*=\s*(')/.exec(text)
  if (!argument) return text
  const start = argument.index + argument[0].length
  const end = findFirstUnescapedChar(text, start, argument[1])
  const source = unescapeSkillCodeQuotedContent(unescapeSseString(text.slice(start, end < 0 ? undefined : end)))
  return text.slice(0, argument.index) + fencedBlock('python', source)
}

/** Moves a fence that begins in the middle of a line onto a line of its own. */
export function splitInlineFences(text: string): string {
  if (!text.includes(FENCE)) return text
  let isInside = false
  const lines = text.split('\n').map((line) => {
    if (isFenceLine(line)) isInside = !isInside
    else if (!isInside) return line.replace(/`{3,}/g, '\n\n$&')
    return line
  })
  return lines.join('\n')
}
