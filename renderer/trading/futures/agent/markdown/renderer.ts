/*
 * Configures a Markdown parser to highlight code, wrap tables and refuse links. Refusal happens
 * during parsing; `disableLinks` is a second step on the finished HTML, for anchors that got there
 * another way.
 */
import { escapeHtml } from '@/common/html'
import { highlightCode } from '@/renderer/utils/libraries/highlighter'
import { createMarkdownParser } from '@/renderer/utils/markdown-parser'

const LANGUAGE_ALIASES = new Map([
  ['py', 'python'],
  ['python3', 'python'],
  ['python2', 'python'],
  ['text', 'plaintext'],
  ['txt', 'plaintext'],
])

const DETECTED_LANGUAGES =
  'python javascript typescript bash json xml yaml sql cpp c java go rust markdown diff html'.split(' ')

function renderCode(code: string, fenceWord: string): string {
  const word = fenceWord.trim().toLowerCase()
  const language = LANGUAGE_ALIASES.get(word) ?? word
  // Each attempt that yields null or undefined passes to the next: the named language, detection
  // among the listed ones, then the escaped source.
  return highlightCode(code, language) ?? highlightCode(code, DETECTED_LANGUAGES) ?? escapeHtml(code)
}

/** Agent text is untrusted: it never becomes a link or an image. */
export function createMarkdownRenderer({ html = false, linkify = false } = {}) {
  const renderer = createMarkdownParser({
    html,
    linkify,
    breaks: true,
    // Because the string starts with "<pre", the parser uses it as it is and adds no wrapper of
    // its own.
    highlight: (code, word) => `<pre class="hljs"><code>${renderCode(code, word)}</code></pre>`,
  })
  // With each address refused, link and image syntax stays in the output as literal text.
  renderer.validateLink = () => false
  renderer.renderer.rules.table_open = () => '<div class="md-table-wrap"><table>\n'
  renderer.renderer.rules.table_close = () => '</table></div>\n'
  return renderer
}

export const disableLinks = (html: string) =>
  html.replace(/<a(?:\s[^>]*)?>/gi, '<span class="md-link-disabled">').replace(/<\/a\s*>/gi, '</span>')
