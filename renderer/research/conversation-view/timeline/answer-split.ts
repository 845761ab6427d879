/*
 * Decides which text blocks of a run are its answer and which blocks are steps towards it, and
 * supplies a replacement when there is no answer. Message ids mark the answer where a run has
 * them; older runs count all their text. A summary from the service is attached only if the answer
 * is blank and no stored image preview exists. A separate function words the reason for a missing
 * answer.
 */
import {
  projectRunImages,
  type ImageProjection,
} from '@/renderer/research/conversation-engine/runs/images/image-projection'
import type {
  ConversationRun,
  FinalSummary,
  TimelineBlock,
} from '@/renderer/research/foundation/records/conversation-run'
import { isStoredImage } from '@/renderer/research/conversation-engine/runs/images/tool-images'
import { parseAssetLink } from '../markdown/links/asset-link'

export interface RunAnswerSplit {
  /** The text blocks that make up the answer. */
  finalBlocks: readonly TimelineBlock[]
  /** The steps leading to it. */
  processBlocks: readonly TimelineBlock[]
  /** A legacy run, whose text blocks do not mark the answer. */
  legacy: boolean
  /**
   * Computed from the whole run, independently of the split into answer and steps.
   */
  imageProjection: ImageProjection
  /** Shown when the model wrote no answer. */
  finalSummary?: FinalSummary
}

/**
 * Captures the link target without angle brackets or a title: "[a](<b.png>)" gives "b.png". The
 * global flag is required by matchAll.
 */
const MARKDOWN_LINK = /\[[^\]]*\]\(\s*<?([^\s)>]+)/g

function splitFinalBlocks(run: ConversationRun): Omit<RunAnswerSplit, 'imageProjection' | 'finalSummary'> {
  const hasMessageIds = run.message_boundaries || run.timeline.some(({ message_id }) => message_id)
  const mayBeComplete = ['completed', 'unknown'].includes(run.status)
  // A run without message ids that is still going is not legacy; its text stays among the steps
  // until it completes.
  const legacy = !hasMessageIds && mayBeComplete
  const isFinal = ({ kind, message_id, stop_reason }: TimelineBlock) => {
    if (kind !== 'text' || legacy) return kind === 'text'
    // Without a final message id no text counts as the answer, even in a completed run.
    if (!hasMessageIds || !run.final_message_id || message_id !== run.final_message_id) return false
    // A failed run keeps its answer only if the model ended that text itself or reached its length
    // limit.
    return mayBeComplete || (run.status === 'failed' && ['stop', 'length'].includes(stop_reason ?? ''))
  }
  const finalBlocks = run.timeline.filter(isFinal)
  // With no answer, the whole timeline is process.
  if (finalBlocks.length === 0) return { finalBlocks, processBlocks: run.timeline, legacy }
  const finalIds = new Set(finalBlocks.map(({ id }) => id))
  return { finalBlocks, processBlocks: run.timeline.filter(({ id }) => !finalIds.has(id)), legacy }
}

/** Splits a run into answer and steps; all views use this rule. */
export function projectRunAnswer(run: ConversationRun): RunAnswerSplit {
  const split = splitFinalBlocks(run)
  const imageProjection = projectRunImages(run)
  const summary = run.final_summary
  const hasStoredPreview = imageProjection.previewBlocks.some(({ image }) => isStoredImage(image))
  // "every" is true for an empty list, so a run without answer blocks qualifies as well as one
  // with blank text.
  const isWanted =
    summary !== undefined &&
    split.finalBlocks.every(({ content }) => content.trim() === '') &&
    !hasStoredPreview &&
    !run.command &&
    !run.session_operation &&
    !run.inherited_partial &&
    ['completed', 'failed'].includes(run.status)
  // Spreading false adds nothing, so the finalSummary key is absent rather than undefined when no
  // summary is wanted.
  return { ...split, imageProjection, ...(isWanted && isUsable(summary, run) && { finalSummary: summary }) }
}

const EMPTY_ANSWERS = new Map([
  ['failed', '本轮已停止，暂无最终答复'],
  ['cancelled', '本轮已取消，暂无最终答复'],
  ['suspended', '本轮已挂起，尚无最终答复'],
  ['completed', '本轮已完成，未提供最终正文'],
])

/**
 * Either status is enough: pending in the detail or waiting on the block.
 */
const awaitsChoice = ({ kind, status, detail }: TimelineBlock): boolean =>
  kind === 'tool' && detail?.kind === 'user_input' && (detail.status === 'pending' || status === 'waiting_user_input')

/** Says why a turn has no answer. */
export function emptyAnswerText(run: ConversationRun | undefined): string {
  // Tested before the status, so an inherited partial run gets this text whatever its status.
  if (run?.inherited_partial) return '只读继承上下文，暂无完整答复'
  if (!run || run.status === 'unknown') return '暂无历史回复'
  // A suspended run without an open question falls through to the general text for suspended runs.
  if (run.status === 'suspended' && run.timeline.some(awaitsChoice)) return '等待你的选择，尚无最终答复'
  // A status missing from the map, such as running, is taken to mean that the run is still going.
  return EMPTY_ANSWERS.get(run.status) ?? '正在执行，尚无最终答复'
}

/** The service's automatic summary of a failed run is only worth showing when it links results. */
function isUsable({ text, source }: FinalSummary, { status }: ConversationRun): boolean {
  if (text.trim() === '') return false
  // Only a fallback summary of a failed run has to contain a link; other non-blank summaries pass.
  if (status !== 'failed' || source !== 'fallback') return true
  // One target that parses as an asset link is enough; ordinary web links do not have to be
  // present.
  return [...text.matchAll(MARKDOWN_LINK)].some(([, target]) => parseAssetLink(target) !== null)
}
