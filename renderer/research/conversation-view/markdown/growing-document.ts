import type { Env, Token } from 'markdown-it'
import { answerParser } from './parser'

/** A token with what stands between it and its closing token. */
export interface MarkdownNode {
  token: Token
  children: MarkdownNode[]
}

/** Consecutive top-level blocks. An unchanged block or section keeps its identity. */
export type MarkdownSection = readonly MarkdownNode[]

/** Sections keep both the render and the browser's layout from visiting every block of a long answer. */
const SECTION_BLOCKS = 24

/** A block's first two lines decide whether it is one: a table needs its rule, and "2" may yet become "2.". */
const DECIDING_LINES = 2

function toTree(tokens: readonly Token[]): MarkdownNode[] {
  const open: MarkdownNode[][] = [[]]
  for (const token of tokens) {
    if (token.nesting < 0) {
      if (open.length > 1) open.pop()
      continue
    }
    const node = { token, children: token.children ? toTree(token.children) : [] }
    open.at(-1)!.push(node)
    if (token.nesting > 0) open.push(node.children)
  }
  return open[0]
}

export interface ParsedText {
  sections: readonly MarkdownSection[]
  /** How many characters the next addition will make us parse and render again. */
  openLength: number
}

/** Parses a text that usually grows at its end, and then parses only the blocks that can still change. */
export function createGrowingDocument(parser = answerParser) {
  let settledText = ''
  let settled: MarkdownNode[] = []
  let sections: MarkdownSection[] = []

  function startOver(): void {
    settledText = ''
    settled = []
  }

  function parseBlocks(text: string): MarkdownNode[] {
    if (!text.startsWith(settledText)) startOver()
    const tail = text.slice(settledText.length)
    const env: Env = {}
    const blocks = toTree(parser.parse(tail, env))
    // A link or footnote definition also changes the blocks before it.
    if (env.references || env.footnotes) {
      startOver()
      return tail === text ? blocks : toTree(parser.parse(text, {}))
    }

    const all = [...settled, ...blocks]
    const lineStarts = [0, ...Array.from(tail.matchAll(/\r\n|\n|\r(?!$)/g), (end) => end.index + end[0].length)]
    const open = blocks.findLastIndex(({ token }) => token.map && token.map[0] + DECIDING_LINES < lineStarts.length)
    if (open > 0) {
      settledText = text.slice(0, settledText.length + lineStarts[blocks[open].token.map![0]])
      settled = all.slice(0, settled.length + open)
    }
    return all
  }

  return function parse(text: string): ParsedText {
    const blocks = parseBlocks(text)
    sections = Array.from({ length: Math.ceil(blocks.length / SECTION_BLOCKS) }, (_, at) => {
      const section = blocks.slice(at * SECTION_BLOCKS, (at + 1) * SECTION_BLOCKS)
      const known = sections.at(at)
      return known?.length === section.length && known.every((block, index) => block === section[index])
        ? known
        : section
    })
    return { sections, openLength: text.length - settledText.length }
  }
}
