import MarkdownIt, { type MarkdownItOptions, type StateBlock } from 'markdown-it'
import cjkFriendly from 'markdown-it-cjk-friendly'

/** A factor's "*", a power's "**", the mark of a stock such as *ST中天, and the "~~" of a range. */
const OPENS_NOTHING =
  /(?<=[\p{L}\p{N}\p{Pe}\p{Pf}%％‰`])\*(?!\*)|(?<=\d)\*\*(?=\d)|\*ST ?\p{Script=Han}|(?<=[\d%％‰]\p{Script=Han}{0,2})~~(?=[-+−]?\d)/uy
const CLOSES_NOTHING =
  /(?<=\p{Script=Han})\*(?=\p{Script=Han})|(?<=[A-Za-z\d])\*(?=[A-Za-z\d])|(?<=\d)\*\*(?=\d)|\*ST ?\p{Script=Han}/uy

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
      return { can_open: can_open && !isHere(OPENS_NOTHING), can_close: can_close && !isHere(CLOSES_NOTHING), length }
    }
  }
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

/** The last rule takes whatever no other one has taken. */
export const readParagraph = (state: StateBlock, line: number, endLine: number): boolean =>
  state.md.block.ruler.getRules('').at(-1)!(state, line, endLine, false)
