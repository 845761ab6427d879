import { fenceJsonAndArraysInMarkdownText } from '../markdown/code-fences'
import { findFirstUnescapedChar, unescapeSseString } from '../markdown/escapes'
import { renderMarkdownFragment, settledPart } from '../markdown/render'

const ANALYSIS_KEY = /(?:["']analysis["']|analysis(?<=[{,]\s*analysis))\s*[:=]\s*/gi

interface AnalysisField {
  keyAt: number
  /** Empty when no quote follows the key. */
  value: string
  isClosed: boolean
}

/** The last analysis key of a text that need not be valid JSON, with its quoted value so far. */
export function findAnalysisField(text: string): AnalysisField | undefined {
  const key = [...text.matchAll(ANALYSIS_KEY)].at(-1)
  if (!key) return undefined
  const quoteAt = key.index + key[0].length
  const quote = text[quoteAt]
  if (quote !== '"' && quote !== "'") return { keyAt: key.index, value: '', isClosed: false }
  const end = findFirstUnescapedChar(text, quoteAt + 1, quote)
  return { keyAt: key.index, value: text.slice(quoteAt + 1, end < 0 ? undefined : end), isClosed: end >= 0 }
}

const extractAnalysisField = (text: string) => findAnalysisField(text)?.value ?? text

export const analysisBlock = (html: string) => html && `<div class="analysis-decisions-analysis">${html}</div>`

const asMarkdown = (analysis: string) => fenceJsonAndArraysInMarkdownText(unescapeSseString(analysis))

/** Like the two below, "" when there is nothing to show. */
export const renderAnalysisText = (analysis: string) => analysisBlock(renderMarkdownFragment(asMarkdown(analysis)))

export const renderAnalysisFieldHtml = (text: string) => renderAnalysisText(extractAnalysisField(text))

/** While the result streams, only its analysis shows; decisions come with the final rendering. */
export const renderAnalysisStreamHtml = (text: string) =>
  analysisBlock(renderMarkdownFragment(settledPart(asMarkdown(extractAnalysisField(text)))))
