import { pythonLanguage } from '@codemirror/lang-python'
import { highlightTree, tagHighlighter, tags } from '@lezer/highlight'

const highlighter = tagHighlighter([
  { tag: tags.keyword, class: 'tok-keyword' },
  {
    tag: [
      tags.function(tags.definition(tags.variableName)),
      tags.function(tags.variableName),
      tags.function(tags.propertyName),
    ],
    class: 'tok-function',
  },
  { tag: [tags.definition(tags.className), tags.className, tags.typeName], class: 'tok-class' },
  { tag: [tags.definition(tags.variableName), tags.variableName, tags.propertyName], class: 'tok-variable' },
  { tag: [tags.string, tags.special(tags.string)], class: 'tok-string' },
  { tag: tags.comment, class: 'tok-comment' },
  { tag: [tags.number, tags.bool, tags.null], class: 'tok-number' },
])

export interface CodePiece {
  text: string
  className?: string
}

/** The pieces, joined, are the code. */
export function highlightPython(code: string): CodePiece[] {
  const pieces: CodePiece[] = []
  let end = 0
  highlightTree(pythonLanguage.parser.parse(code), highlighter, (from, to, className) => {
    if (from > end) pieces.push({ text: code.slice(end, from) })
    pieces.push({ text: code.slice(from, to), className })
    end = to
  })
  return end < code.length ? [...pieces, { text: code.slice(end) }] : pieces
}
