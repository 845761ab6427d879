import MarkdownIt, { type MarkdownItOptions, type StateBlock } from 'markdown-it'
import cjkFriendly from 'markdown-it-cjk-friendly'

/**
 * The "**" of 1.01**365, but not the one that opens bold text in IF2512**2手**. While a text arrives, the figure at its
 * end may still get a unit.
 */
export const POWER = /(?<=\d)\*\*(?=\d)(?![\d.,~～–-]+(?:\*?$|(?<=\d)(?:[\p{L}%％‰]|\*\*)))/uy

/** A factor's "*", the mark of a stock such as *ST中天, and the "~~" of a range. */
const OPENS_NOTHING =
  /(?<=[\p{L}\p{N}\p{Pe}\p{Pf}%％‰`])\*(?!\*)|\*ST ?\p{Script=Han}|(?<=[\d%％‰]\p{Script=Han}{0,2})~~(?=[-+−]?\d)/uy
const CLOSES_NOTHING = /(?<=\p{Script=Han})\*(?=\p{Script=Han})|(?<=[A-Za-z\d])\*(?=[A-Za-z\d])|\*ST ?\p{Script=Han}/uy

/** A parser for what language models write about finance, mostly in Chinese. */
export function createMarkdownParser(options: MarkdownItOptions) {
  const parser = new MarkdownIt(options).use(cjkFriendly)
  parser.inline.State = class extends parser.inline.State {
    override scanDelims(start: number, canSplitWord: boolean) {
      const isHere = (pattern: RegExp) => {
        pattern.lastIndex = start
        return pattern.test(this.src)
      }
      const { can_open, can_close, length } = super.scanDelims(start, canSplitWord)
      const opens = can_open && !isHere(OPENS_NOTHING) && !isHere(POWER)
      return { can_open: opens, can_close: can_close && !isHere(CLOSES_NOTHING), length }
    }
  }
  const [readTable] = parser.block.ruler.getRules('')
  parser.block.ruler.at('table', keepCells(readTable), { alt: ['paragraph', 'reference'] })
  parser.block.ruler.before('blockquote', 'comparison', readComparison)
  // While a list arrives, its first "-" would make a heading of the line above.
  return parser.disable('lheading')
}

/** A ">" before a figure, but after a blank it also begins an item's quotation. */
const ITEM_COMPARISON = /^>(?:\S|\s[-+−=]?\s?[$¥￥]?\d)/

/** ">=70" anywhere, and ">70" right after a list's mark, are text and no quotations. */
function readComparison(state: StateBlock, line: number, endLine: number): boolean {
  const text = state.src.slice(state.bMarks[line] + state.tShift[line], state.eMarks[line])
  const previous = state.tokens.at(-1)
  const beginsItem = previous?.type === 'list_item_open' && previous.map?.[0] === line
  return (text.startsWith('>=') || (beginsItem && ITEM_COMPARISON.test(text))) && readParagraph(state, line, endLine)
}

type BlockRule = (state: StateBlock, line: number, endLine: number, silent: boolean) => boolean

/** Stands for a "|" in code. The parser has removed this sign from the text. */
const BAR = '\0'
const SEPARATOR = /(?<!\\)\|/g
const OUTER_SEPARATOR = /^\||(?<!\\)\|$/g
const CODE = /(?<![`\\])(`+)(?!`).*?[^`]\1(?!`)/g

const splitRow = (row: string) => row.replace(OUTER_SEPARATOR, '').split(SEPARATOR)
const joinCode = (row: string) => row.replace(CODE, (code) => code.replace(SEPARATOR, BAR))

/** Models rarely escape a "|" that belongs to a cell, and the parser drops what comes after the last column. */
function keepCells(readTable: BlockRule): BlockRule {
  return (state, start, end, silent) => {
    const { src, tokens, bMarks, tShift, eMarks } = state
    const rowAt = (line: number) => src.slice(bMarks[line] + tShift[line], eMarks[line]).trim()
    const rule = rowAt(start + 1)
    const columns = /^[\s|:-]+$/.test(rule) ? rule.split(/-+/).length - 1 : 0
    if (columns === 0) return false

    // A rule that is still arriving may get as many columns as the head seems to have.
    const isRuleWhole = eMarks[start + 1] < src.length
    if (isRuleWhole && splitRow(rowAt(start)).length > columns) {
      state.src =
        src.slice(0, bMarks[start]) + joinCode(src.slice(bMarks[start], eMarks[start])) + src.slice(eMarks[start])
    }
    const firstToken = tokens.length
    const isTable = readTable(state, start, end, silent)
    state.src = src

    for (let at = firstToken; at < tokens.length; at++) {
      if (tokens[at].type !== 'tr_open') continue
      const row = rowAt(tokens[at].map![0])
      if (splitRow(row).length <= columns) continue
      const cells = readCells(row, columns)
      for (let column = 0; column < columns; column++) tokens[at + 2 + 3 * column].content = cells[column] ?? ''
    }
    return isTable
  }
}

/** The cells of a row that seems to have too many. The last one takes the text that is left over. */
function readCells(row: string, columns: number): string[] {
  const cells = splitRow(joinCode(row))
  const last = cells.findLastIndex((cell) => cell.trim() !== '')
  if (last >= columns) {
    // Blank cells at the end stay hidden, but the "|" that ends "|Δ|" does not.
    const end = /\S$/.test(cells[last]) ? last + 2 : last + 1
    cells[columns - 1] = cells.slice(columns - 1, end).join('|')
  }
  return cells.map((cell) => cell.replaceAll('\\|', '|').replaceAll(BAR, '|').trim())
}

/** The last rule takes whatever no other one has taken. */
export const readParagraph = (state: StateBlock, line: number, endLine: number): boolean =>
  state.md.block.ruler.getRules('').at(-1)!(state, line, endLine, false)
