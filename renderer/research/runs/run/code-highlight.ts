/*
 * Turns Python code into pieces with CSS classes, grouped in blocks of 40 lines. The code is
 * parsed once as a whole and each block is highlighted from that tree, so a long string that
 * crosses into the next block keeps its class there.
 */
import { pythonLanguage } from '@codemirror/lang-python'
import { highlightTree, tagHighlighter, tags } from '@lezer/highlight'

/**
 * The most specific tag wins, whatever the order here: a function's name is also a variable name,
 * but gets `tok-function`.
 */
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

/** Drawing a report takes one block at a time. */
const BLOCK_LINES = 40

/** The pieces, joined, are the code. Each block of them holds whole lines. */
export function highlightPython(code: string): CodePiece[][] {
  const tree = pythonLanguage.parser.parse(code)
  // Each line keeps its line break, so the lengths of the lines add up to offsets in `code`.
  const lines = code.split(/(?<=\n)/)
  const blocks: CodePiece[][] = []
  let start = 0
  for (let line = 0; line < lines.length; line += BLOCK_LINES) {
    const pieces: CodePiece[] = []
    const blockEnd = start + lines.slice(line, line + BLOCK_LINES).join('').length
    highlightTree(
      tree,
      highlighter,
      (from, to, className) => {
        // Text without a class is not reported, so the gap before a token is added here: `x = 1`
        // gives `x`, ` = ` and `1`.
        if (from > start) pieces.push({ text: code.slice(start, from) })
        pieces.push({ text: code.slice(from, to), className })
        start = to
      },
      start,
      blockEnd,
    )
    // What follows the block's last token, often just a line break.
    if (start < blockEnd) pieces.push({ text: code.slice(start, blockEnd) })
    start = blockEnd
    blocks.push(pieces)
  }
  return blocks
}
