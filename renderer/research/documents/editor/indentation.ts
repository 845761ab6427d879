import { indentUnit } from '@codemirror/language'
import type { Extension, Text } from '@codemirror/state'

export const isPython = (language: string): boolean => ['python', 'py', 'python3'].includes(language)

/** In a longer text, its beginning shows how it is indented. Every keystroke asks. */
const MOST_LINES = 1000

/** A line that opens a block, or the last one of several. In other lines a colon may belong to a lambda, dict or slice. */
const OPENS_PYTHON_BLOCK =
  /^\s*(?:(?:async|case|class|def|elif|else|except|finally|for|if|match|try|while|with)\b|[^([{#]*[)\]}]).*:\s*(?:#.*)?$/

/**
 * By how much the text indents its blocks: the one that the line is in or that begins below it, or else the last one
 * before, or else the next.
 */
export function indentationAt(text: Text, lineNumber: number, language: string): string | undefined {
  const opensBlock = isPython(language) ? OPENS_PYTHON_BLOCK : /^/
  // A single blank aligns the lines of a comment.
  const isUnit = isPython(language) ? /^(?: +|\t+)$/ : /^(?: {2,8}|\t)$/
  const levels: { width: number; unit?: string }[] = [{ width: 0 }]
  let found: string | undefined
  let beginsBlock = false
  let isInString = false
  let number = 0
  for (const line of text.iterLines(1, Math.min(text.lines, MOST_LINES) + 1)) {
    number += 1
    if (found !== undefined && number > lineNumber + 1) return found
    const isText = isInString || !/\S/.test(line)
    if (isPython(language) && line.split(/"""|'''/).length % 2 === 0) isInString = !isInString
    if (isText) continue
    const indentation = /^[ \t]*/.exec(line)![0]
    const width = indentation.length
    while (levels.length > 1 && levels.at(-1)!.width >= (beginsBlock ? width : width + 1)) levels.pop()
    const outer = levels.at(-1)!
    if (width > outer.width) {
      const unit = indentation.slice(outer.width)
      levels.push({ width, unit: beginsBlock && isUnit.test(unit) ? unit : undefined })
    }
    if (number <= lineNumber || beginsBlock) found = levels.at(-1)!.unit ?? found
    beginsBlock = opensBlock.test(line)
  }
  return found
}

export const indentationFor = (language: string): Extension =>
  indentUnit.compute(['doc', 'selection'], ({ doc, selection }) => {
    const unit = indentationAt(doc, doc.lineAt(selection.main.head).number, language)
    return unit ?? (language === 'python' ? '    ' : '  ')
  })
