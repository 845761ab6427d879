import { indentUnit } from '@codemirror/language'
import type { Extension, Text } from '@codemirror/state'

export const isPython = (language: string): boolean => ['python', 'py', 'python3'].includes(language)

/** In a longer text, its beginning shows how it is indented. Every keystroke asks. */
const MOST_LINES = 1000

/** By how much the text indents its blocks: the last one that begins before or below the line, or else the next. */
export function indentationAt(text: Text, lineNumber: number, language: string): string | undefined {
  // Elsewhere Python's lines are aligned as one likes.
  const opensBlock = isPython(language) ? /:\s*(?:#.*)?$/ : /^/
  // A single blank aligns the lines of a comment.
  const isUnit = isPython(language) ? /^(?: +|\t+)$/ : /^(?: {2,8}|\t)$/
  const outer = ['']
  let found: string | undefined
  let mayBeIndented = false
  let isInString = false
  let number = 0
  for (const line of text.iterLines(1, Math.min(text.lines, MOST_LINES) + 1)) {
    number += 1
    if (found !== undefined && number > lineNumber + 1) return found
    const indentation = /^\s*/.exec(line)![0]
    const isText = isInString || indentation === line
    if (line.split(/"""|'''/).length % 2 === 0) isInString = !isInString
    if (isText) continue
    while (outer.length > 1 && outer.at(-1)!.length >= indentation.length) outer.pop()
    const unit = indentation.slice(outer.at(-1)!.length)
    if (mayBeIndented && isUnit.test(unit)) found = unit
    outer.push(indentation)
    mayBeIndented = opensBlock.test(line)
  }
  return found
}

export const indentationFor = (language: string): Extension =>
  indentUnit.compute(['doc', 'selection'], ({ doc, selection }) => {
    const unit = indentationAt(doc, doc.lineAt(selection.main.head).number, language)
    return unit ?? (language === 'python' ? '    ' : '  ')
  })
