import { findFirstUnescapedChar } from '../markdown/escapes'
import { findAnalysisField, renderAnalysisText } from './analysis-field'
import { decisionBlock, renderDecisionsTable } from './decisions'
import { parseLooseDecisionArray, parseRelaxedJson } from './loose-json'

/** Agent text and finished HTML stay apart, so that no text can pass for a block. */
export type AnalysisPiece = { kind: 'text'; text: string } | { kind: 'block'; html: string }

const DECISIONS_KEY = /["']?decisions["']?\s*[:=]\s*\[/gi
const ANALYSIS_REACH = 6000
const CLOSING_BRACE_REACH = 80

/** The position just after the "]" that closes the list, passing over quoted text. */
function findListEnd(text: string, start: number): number | undefined {
  let depth = 0
  for (let at = start; at < text.length; at++) {
    const character = text[at]
    if (character === '"' || character === "'") {
      at = findFirstUnescapedChar(text, at + 1, character)
      if (at < 0) return undefined
    } else if (character === '[') depth++
    else if (character === ']' && --depth === 0) return at + 1
  }
  return undefined
}

function readDecisions(listText: string): unknown[] {
  const parsed = parseRelaxedJson(listText)
  return Array.isArray(parsed) && parsed.length > 0 ? parsed : parseLooseDecisionArray(listText)
}

/** Drops the opening of the result object, whose analysis the following block shows. */
function withoutResultOpening(text: string): string {
  const keyAt = findAnalysisField(text)?.keyAt
  if (keyAt === undefined) return text
  const bracketAt = Math.max(text.lastIndexOf('{', keyAt), text.lastIndexOf('[', keyAt))
  return text.slice(0, bracketAt < 0 ? keyAt : bracketAt)
}

/** Splits prose into its text and a decision block for every decisions list in it. */
export function embedDecisionBlocks(text: string): AnalysisPiece[] {
  if (!/analysis/i.test(text)) return [{ kind: 'text', text }]
  const pieces: AnalysisPiece[] = []
  let copied = 0
  for (const { 0: key, index: keyAt } of text.matchAll(DECISIONS_KEY)) {
    const listStart = keyAt + key.length - 1
    const listEnd = keyAt < copied ? undefined : findListEnd(text, listStart)
    if (listEnd === undefined) continue
    const decisionsHtml = renderDecisionsTable(readDecisions(text.slice(listStart, listEnd)))
    if (!decisionsHtml) continue
    const field = findAnalysisField(text.slice(Math.max(0, keyAt - ANALYSIS_REACH), keyAt))
    pieces.push(
      { kind: 'text', text: withoutResultOpening(text.slice(copied, keyAt)) },
      { kind: 'block', html: decisionBlock(field?.isClosed ? renderAnalysisText(field.value) : '', decisionsHtml) },
    )
    copied = listEnd + (/^\s*\}/.exec(text.slice(listEnd, listEnd + CLOSING_BRACE_REACH))?.[0].length ?? 0)
  }
  return [...pieces, { kind: 'text', text: text.slice(copied) }]
}
