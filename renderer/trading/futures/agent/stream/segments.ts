/*
 * Splits a reply into segments and renders each as HTML. The `ensure` functions return the segment
 * that the next text belongs to: the last one if it fits, otherwise a new one, after sealing the
 * last. They share the caller's array, which is in order of arrival. The caller appends to
 * `buffer`, calls `segmentHtml` to draw it, and sets `messageIndex` and `completed` itself.
 */
import { renderAnalysisStreamHtml } from '../analysis/analysis-field'
import { renderAnalysisHtml } from '../analysis/render-analysis'
import { isSkillCategory, renderLogHtml } from '../markdown/render'
import type { Side } from '../message'

/** The piece of a reply that one message shows. Only the last segment of a reply is ever unsealed. */
export interface AgentStreamSegment {
  kind: 'log' | 'analysis'
  side: Side
  turnIndex: number
  viewEffect?: string
  category?: string
  logPairId?: string
  agentName?: string
  buffer: string
  /** Takes no more text. */
  sealed: boolean
  /** Its final rendering is done. */
  completed: boolean
  messageIndex?: number
  /**
   * Set when an analysis is sealed; logs are rendered from the buffer each time.
   */
  finalHtml?: string
}

type LogOrigin = Pick<AgentStreamSegment, 'side' | 'viewEffect' | 'category' | 'logPairId' | 'agentName'>

function sealAnalysisSegment(segment: AgentStreamSegment): void {
  if (segment.kind !== 'analysis' || segment.sealed) return
  segment.sealed = true
  segment.finalHtml = renderAnalysisHtml(segment.buffer)
}

export function sealSegment(segment: AgentStreamSegment): void {
  // Must come before the flag is set, since it does nothing for a segment that is already sealed.
  sealAnalysisSegment(segment)
  segment.sealed = true
}

function startSegment(
  segments: AgentStreamSegment[],
  kind: AgentStreamSegment['kind'],
  origin: LogOrigin,
  turnIndex: number,
) {
  const last = segments.at(-1)
  if (last) sealSegment(last)
  const segment: AgentStreamSegment = { ...origin, kind, turnIndex, buffer: '', sealed: false, completed: false }
  segments.push(segment)
  return segment
}

function continuesLog(segment: AgentStreamSegment, { side, category, logPairId }: LogOrigin): boolean {
  if (segment.kind !== 'log' || segment.sealed || segment.side !== side) return false
  // An ID on either side decides alone. After a log with ID "p1", one without an ID starts a new
  // segment, whatever its category.
  if (logPairId || segment.logPairId) return logPairId === segment.logPairId
  if (isSkillCategory(category)) return false
  // A missing category on either side counts as a match, so "Risk", none and "risk" share a
  // segment.
  return !category || !segment.category || category.toLowerCase() === segment.category.toLowerCase()
}

/** A step's output grows one segment; a change of side, pair or category and every unpaired skill call start another. */
export function ensureLogSegment(segments: AgentStreamSegment[], origin: LogOrigin, turn = 1): AgentStreamSegment {
  const last = segments.at(-1)
  if (!last || !continuesLog(last, origin)) return startSegment(segments, 'log', origin, turn)
  // The newest view effect and agent name win, while the first known category stays, as it selects
  // how the entire buffer is rendered.
  last.viewEffect = origin.viewEffect ?? last.viewEffect
  last.agentName = origin.agentName ?? last.agentName
  last.category ??= origin.category
  return last
}

export function ensureAnalysisSegment(segments: AgentStreamSegment[], turn = 1): AgentStreamSegment {
  const last = segments.at(-1)
  if (last?.kind === 'analysis' && !last.sealed) return last
  return startSegment(segments, 'analysis', { side: 'left', viewEffect: 'left' }, turn)
}

export function segmentHtml({ kind, buffer, category, sealed, finalHtml }: AgentStreamSegment): string {
  if (kind === 'log') return renderLogHtml(buffer, category, !sealed)
  // The final HTML is used even when it is empty. Before that, a streaming rendering that yields
  // nothing falls back to the full one.
  return finalHtml ?? (renderAnalysisStreamHtml(buffer) || renderAnalysisHtml(buffer))
}
