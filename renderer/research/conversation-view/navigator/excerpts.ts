/*
 * Builds the short question and answer texts that preview a round. Each key is first looked up as
 * an element on the page, whose markdown text is walked lazily and squeezed to single spaces. When
 * no element exists, or it yields no text, the key is resolved to a message or a merged run, and
 * that markdown is turned into plain text. The excerpts are then joined by line breaks and cut to
 * the shared limit.
 */
import { mergeTurnRuns, type Runs } from '@/renderer/research/conversation-engine/runs/logical-turns'
import type { ConversationMessage } from '@/renderer/research/foundation/records/sessions'
import { markdownPlainText } from '../markdown/parser'
import { navigationAnchorId } from '../scrolling/navigation-anchor'
import { projectRunAnswer } from '../timeline/answer-split'
import type { AnswerKey, TurnProjection } from './turn-projection'

const EXCERPT_LENGTH = 1024

const SKIPPED =
  'script, style, noscript, template, iframe, object, svg, canvas, video, audio, [hidden], [aria-hidden="true"]'
const SPACED =
  'address, article, aside, blockquote, br, dd, div, dl, dt, fieldset, figcaption, figure, footer, form, h1, h2, h3, h4, h5, h6, ' +
  'header, hr, li, main, nav, ol, p, pre, section, table, tbody, td, tfoot, th, thead, tr, ul'

/** The text of the markdown blocks at or below a node, piece by piece, so that the reader can stop early. */
function* collectMarkdownText(node: Node, isInMarkdown: boolean): Generator<string> {
  // Text counts only below a markdown-content element, so anything else inside the anchor stays
  // out.
  if (node instanceof Text && isInMarkdown) yield node.data
  if (!(node instanceof Element) || node.matches(SKIPPED)) return
  const collects = isInMarkdown || node.classList.contains('markdown-content')
  const space = collects && node.matches(SPACED) ? ' ' : ''
  if (collects && node instanceof HTMLImageElement) yield ` ${node.alt} `
  yield space
  for (const child of node.childNodes) yield* collectMarkdownText(child, collects)
  yield space
}

function elementExcerpt(element: Element, limit = EXCERPT_LENGTH): string {
  const kept: string[] = []
  for (const piece of collectMarkdownText(element, false)) {
    for (const character of piece) {
      // Tested before each character; returning here also ends the generator, so the rest of the
      // tree is never walked.
      if (kept.length >= limit) return kept.join('').trimEnd()
      // Runs of whitespace shrink to one space and leading ones vanish: the pieces ' ', 'a', ' ',
      // ' ', 'b' become 'a b'.
      if (!/\s/.test(character)) kept.push(character)
      else if (kept.length > 0 && kept.at(-1) !== ' ') kept.push(' ')
    }
  }
  return kept.join('').trimEnd()
}

/** The preview texts of a round: from the page where it is rendered, else from its records. */
export function roundPreview(round: TurnProjection, messages: readonly ConversationMessage[], runs: Runs) {
  function sourceOf({ key, revision }: AnswerKey): string {
    // The revision of a message key is the message's content, so it still serves when the message
    // is not in the list.
    if (key.startsWith('message:')) return messages.find(({ id }) => key === `message:${id}`)?.content ?? revision
    const run = mergeTurnRuns(runs).get(key.slice('answer:'.length))
    const split = run && projectRunAnswer(run)
    return split?.finalSummary?.text ?? split?.finalBlocks.map(({ content }) => content).join('\n') ?? ''
  }

  function excerptOf(answer: AnswerKey): string {
    const find = (kind: 'preview' | 'anchor') => document.getElementById(navigationAnchorId(kind, answer.key))
    const element = find('preview') ?? find('anchor')
    return (element && elementExcerpt(element)) || markdownPlainText(sourceOf(answer))
  }

  const textOf = (keys: readonly AnswerKey[]) => keys.map(excerptOf).filter(Boolean).join('\n').slice(0, EXCERPT_LENGTH)
  return { question: textOf(round.questions) || '暂无问题正文', answer: textOf(round.answers) || round.emptyAnswer }
}
