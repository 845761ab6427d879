import { escapeHtml } from '@/common/html'
import { isRecord } from '@/renderer/utils/values'
import { exactText } from '@/renderer/trading/api/exact-json'
import { highlightTags, renderMarkdownFragment, withLineBreaks } from '../markdown/render'
import { analysisBlock, renderAnalysisFieldHtml, renderAnalysisText } from './analysis-field'
import { decisionBlock, renderDecisionsTable } from './decisions'
import { embedDecisionBlocks } from './embed-decisions'
import { parseAnalysisResult, type AnalysisResult } from './loose-json'

/** Unlike a log's tags, these may hold digits, "_" and "-". */
const HISTORY_TAG = /\n?\[[\w\u4e00-\u9fa5 \t-]+\]/g

/** "" when the result holds nothing to show. */
function renderStructuredAnalysis({ analysis, decisions }: AnalysisResult): string {
  const analysisHtml = renderAnalysisText(exactText(analysis ?? ''))
  const decisionsHtml = renderDecisionsTable(Array.isArray(decisions) ? decisions : [decisions].filter(isRecord))
  return decisionsHtml ? decisionBlock(analysisHtml, decisionsHtml) : analysisHtml
}

/** The final HTML of an analysis: a result object, else prose with decision lists, else whatever text there is. */
export function renderAnalysisHtml(text: string): string {
  const structured = renderStructuredAnalysis(parseAnalysisResult(text) ?? {})
  if (structured) return structured
  const pieces = embedDecisionBlocks(text)
  if (pieces.some(({ kind }) => kind === 'block')) {
    return pieces.map((piece) => (piece.kind === 'block' ? piece.html : escapeHtml(piece.text))).join('')
  }
  return renderAnalysisFieldHtml(text) || withLineBreaks(escapeHtml(text))
}

export function renderHistoryAnalysisHtml(analysis: string, decisions: readonly unknown[]): string {
  return analysisBlock(highlightTags(renderMarkdownFragment(analysis), HISTORY_TAG)) + renderDecisionsTable(decisions)
}
