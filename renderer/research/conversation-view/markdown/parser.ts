import MarkdownIt, { type StateCore, type StateInline, type Token } from 'markdown-it'
import cjkFriendly from 'markdown-it-cjk-friendly'
import footnotes from 'markdown-it-footnote'
import taskLists from 'markdown-it-task-lists'

/** It only produces tokens; all that depends on a renderer's settings happens when they are rendered. */
export const parser = new MarkdownIt({ html: false, linkify: true, typographer: false })
  .use(cjkFriendly)
  .use(footnotes as unknown as typeof cjkFriendly)
  .use(taskLists)

parser.linkify.set({ fuzzyLink: true })
parser.core.ruler.after('linkify', 'yune-gfm-autolinks', unwrapBareDomains)

parser.inline.ruler.before('footnote_inline', 'yune-footnote-limit', keepExcessFootnotesAsText)

export const isAutomaticLink = ({ markup }: Token): boolean => markup === 'linkify'

/** File names such as "report.md" and "backtest.py" look like domains. */
function unwrapBareDomains({ tokens }: StateCore): void {
  for (const { children } of tokens) {
    for (let at = (children?.length ?? 0) - 3; children && at >= 0; at--) {
      const open = children[at]
      const text = children[at + 1]
      if (open.type !== 'link_open' || !isAutomaticLink(open)) continue
      const isWanted = /^(?:https?:\/\/|www\.)/i.test(text.content) || /^mailto:/i.test(String(open.attrGet('href')))
      if (!isWanted) children.splice(at, 3, text)
    }
  }
}

/** The time for footnotes grows with the square of their number: some thousands would freeze the window. */
const MOST_FOOTNOTES = 500

function keepExcessFootnotesAsText(state: StateInline, silent: boolean): boolean {
  const { list = [] } = (state.env.footnotes ?? {}) as { list?: unknown[] }
  const mark = state.src.slice(state.pos, state.pos + 2)
  if (list.length < MOST_FOOTNOTES || (mark !== '^[' && mark !== '[^')) return false
  if (!silent) state.pending += mark[0]
  state.pos++
  return true
}

const TEXT_TOKENS = ['text', 'code_inline', 'code_block', 'fence', 'image']

const piecesOf = (tokens: readonly Token[]): string =>
  tokens
    .map(({ type, content, children }) => (TEXT_TOKENS.includes(type) ? content : piecesOf(children ?? [])))
    .join(' ')

export const markdownPlainText = (text: string): string => piecesOf(parser.parse(text, {})).replace(/\s+/g, ' ').trim()
