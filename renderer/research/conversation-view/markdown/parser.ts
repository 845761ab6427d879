import type { MarkdownIt, StateBlock, StateCore, StateInline, Token } from 'markdown-it'
import footnotes from 'markdown-it-footnote'
import taskLists from 'markdown-it-task-lists'
import { createMarkdownParser, readParagraph } from '@/renderer/utils/markdown-parser'

/** It only produces tokens; all that depends on a renderer's settings happens when they are rendered. */
export const answerParser = createParser()

/** In a file, unlike in an answer, a line of "-" or "=" makes a heading of the line above. */
export const fileParser = createParser().enable('lheading')

function createParser(): MarkdownIt {
  const parser = createMarkdownParser({ html: false, linkify: true, typographer: false })
    .use(footnotes as unknown as (parser: MarkdownIt) => void)
    .use(taskLists)

  parser.linkify.set({ fuzzyLink: true })
  for (const scheme of ['http:', 'https:']) parser.linkify.add(scheme, { validate: measureUrl })
  parser.core.ruler.after('linkify', 'yune-gfm-autolinks', unwrapBareDomains)

  parser.inline.ruler.before('footnote_inline', 'yune-footnote-limit', keepExcessFootnotesAsText)
  parser.inline.ruler.before('link', 'yune-adjacent-sources', readAdjacentSource)
  parser.block.ruler.before('reference', 'yune-notes', readNote)
  return parser
}

const HOST_BEFORE_CHINESE = /\/\/[\w-]+(?:\.[\w-]+)+(?=\p{Script=Han})/uy

/** Chinese text directly after a host is not a part of it. */
function measureUrl(text: string, from: number, { re }: MarkdownIt['linkify']): number {
  const url = re.get_http_validator()
  url.lastIndex = from
  HOST_BEFORE_CHINESE.lastIndex = from
  return (HOST_BEFORE_CHINESE.exec(text) ?? url.exec(text))?.[0].length ?? 0
}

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

/** "[1][2]" names two sources, not the second one by the text "1". */
function readAdjacentSource(state: StateInline, silent: boolean): boolean {
  const label = /^\[([^[\]]+)\](?=\[[^\]])/.exec(state.src.slice(state.pos, state.posMax))?.[1]
  if (!label) return false
  const source = state.env.references?.[state.md.utils.normalizeReference(label)]
  // What [1] names may be a note and no address.
  if (!source && !/^\d+$/.test(label)) return false
  if (!silent) {
    if (source) state.push('link_open', 'a', 1).attrs = Object.entries(source)
    state.push('text', '', 0).content = source ? label : `[${label}]`
    if (source) state.push('link_close', 'a', -1)
  }
  state.pos += label.length + 2
  return true
}

/** A URL, a path or a file's name, but neither SHFE.rb2605 nor a bare domain: a definition would make a path of it. */
const ADDRESS =
  /^(?:<|\/|\.\.?\/|#\D|mailto:|[a-z][a-z\d+.-]*:\/\/)|^[^:]+\.(?!(?:com|cn|net|org|hk|sh|sz|bj)$)[a-z]+(?:[?#]|$)/
const DEFINITION = /^\[[^[\]]+\]:\s*(\S+)/

/** "[注]: 以上价格均为结算价" looks like the definition of a link, which would not be shown. */
function readNote(state: StateBlock, line: number): boolean {
  const text = state.src.slice(state.bMarks[line] + state.tShift[line], state.eMarks[line])
  const target = DEFINITION.exec(text)?.[1]
  return target !== undefined && !ADDRESS.test(target) && readParagraph(state, line, line + 1)
}

const TEXT_TOKENS = ['text', 'code_inline', 'code_block', 'fence', 'image']

const piecesOf = (tokens: readonly Token[]): string =>
  tokens
    .map(({ type, content, children }) => (TEXT_TOKENS.includes(type) ? content : piecesOf(children ?? [])))
    .join(' ')

export const markdownPlainText = (text: string): string =>
  piecesOf(answerParser.parse(text, {})).replace(/\s+/g, ' ').trim()
