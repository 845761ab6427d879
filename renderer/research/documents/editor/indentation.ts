import { indentUnit } from '@codemirror/language'
import type { Extension, Text } from '@codemirror/state'

export const isPython = (language: string): boolean => ['python', 'py', 'python3'].includes(language)

/** The beginning of a text shows how it is indented, and every keystroke asks. */
const MOST_LINES = 1000

/** By how much the text indents a block, if it does. */
export function indentationIn(text: Text, language: string): string | undefined {
  // Elsewhere Python's lines are aligned as one likes.
  const opensBlock = isPython(language) ? /:\s*(?:#.*)?$/ : /$/
  // A single blank aligns the lines of a comment.
  const isUnit = isPython(language) ? /^(?: +|\t+)$/ : /^(?: {2,8}|\t)$/
  const counts = new Map<string, number>()
  const outer = ['']
  let isFirstInBlock = false
  for (const line of text.iterLines(1, Math.min(text.lines, MOST_LINES) + 1)) {
    const indentation = /^\s*/.exec(line)![0]
    if (indentation === line) continue
    while (outer.length > 1 && outer.at(-1)!.length >= indentation.length) outer.pop()
    const unit = indentation.slice(outer.at(-1)!.length)
    if (isFirstInBlock && isUnit.test(unit)) counts.set(unit, (counts.get(unit) ?? 0) + 1)
    outer.push(indentation)
    isFirstInBlock = opensBlock.test(line)
  }
  return [...counts].sort(([, count], [, other]) => other - count)[0]?.[0]
}

export const indentationFor = (language: string): Extension =>
  indentUnit.compute(['doc'], ({ doc }) => indentationIn(doc, language) ?? (language === 'python' ? '    ' : '  '))
