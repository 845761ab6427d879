/*
 * Computes what one turn's timeline shows from its run, the steering messages and the state of a
 * question to the user. projectRunAnswer first splits the run into process blocks and final
 * blocks. projectTimeline then merges the process blocks with the steering messages, works out
 * whether the turn is live, waiting or working, and derives summary, stage and region order from
 * that. elapsedOf stands apart because it alone depends on the current time. No state is kept
 * between calls.
 */
import type { ConversationMessage } from '@/renderer/research/foundation/records/sessions'
import {
  isRunActive,
  isTerminalRunStatus,
  type ConversationRun,
  type TimelineBlock,
} from '@/renderer/research/foundation/records/conversation-run'
import { timeOf } from '@/renderer/research/conversation-engine/runs/values'
import { collectImageSearchResults } from '../images/image-search'
import { projectRunAnswer, type RunAnswerSplit } from './answer-split'
import { buildTimelineGroups, placeOf, type TimelineGroup } from './timeline-groups'

export interface TimelineInput {
  run: ConversationRun
  /** Messages that the user sent during the run. */
  steering: readonly ConversationMessage[]
  /** Whether a question of this turn awaits an answer; absent when the agent asked none. */
  userInputPending?: boolean
  /** The answer is being delivered to a run that ended with its question. */
  userInputResuming?: boolean
}

/**
 * A suspended run is not among these, so isWaitingForUser can still report it as waiting.
 */
const FINISHED = ['completed', 'failed', 'cancelled']

/** The view model of one turn's timeline, apart from the elapsed time. */
export function projectTimeline(input: TimelineInput) {
  const { run, steering } = input
  const split = projectRunAnswer(run)
  const isFinished = FINISHED.includes(run.status)
  // Until the run is finished this list is empty, so the preview images are not hidden and stay
  // among the steps.
  const previewImages = isFinished ? split.imageProjection.previewBlocks : []
  const hidden = new Set([...previewImages, ...split.imageProjection.readImageBlocks])
  const process = split.processBlocks.filter((block) => !hidden.has(block))

  // With steps at 3 and 7, a message at 5 stays inline and one at 9 trails. With no steps the
  // start value of -Infinity makes every numbered message of an ended run trail.
  const lastStep = process.reduce((last, { seq }) => Math.max(last, seq), -Infinity)
  // The null check must come before the comparison: placeOf gives an unnumbered message the
  // largest place, which would otherwise make it trail.
  const isInline = (message: ConversationMessage) =>
    !isTerminalRunStatus(run.status) || message.event_seq == null || placeOf(message, run) <= lastStep
  const processGroups = buildTimelineGroups(run, process, steering.filter(isInline))
  const trailing = steering.filter((message) => !isInline(message))

  const isWaiting = isWaitingForUser(input)
  const isLive = isRunActive(run) || isWaiting || Boolean(input.userInputResuming)
  const isWorking = isLive && !isWaiting && !input.userInputResuming
  const workingStage = isWorking ? shownStage(run, processGroups) : undefined
  // userInputPending is tested besides isWaiting because isWaiting is false for a finished run,
  // whose summary must also be held back while its question is open.
  const isHeld = input.userInputPending || input.userInputResuming || isWaiting
  const summary = isHeld ? '' : (split.finalSummary?.text ?? '')
  const searchResults = collectImageSearchResults(run.timeline)
  const isReplyMissing = !summary && previewImages.length === 0 && hasNoReply(run, split)
  // The reply region leads during a live turn, or when there are no search results, preview
  // images, summary or trailing messages to put before it.
  const isReplyFirst = isLive || searchResults.length + previewImages.length + summary.length + trailing.length === 0

  return {
    regions: isReplyFirst ? ['reply', 'search', 'results'] : ['search', 'results', 'reply'],
    searchResults,
    previewImages,
    needsResearchLinks: isReplyMissing || split.finalSummary?.source === 'fallback',
    isLive,
    isWorking,
    processGroups,
    liveGroups: isWaiting ? withoutOpenQuestion(processGroups) : processGroups,
    finalGroups: buildTimelineGroups(run, split.finalBlocks),
    trailing,
    summary,
    copyText: summary || split.finalBlocks.map(({ content }) => content).join('\n\n'),
    hasPartialContent:
      run.status === 'failed' && process.some(({ kind, content }) => kind === 'text' && content !== ''),
    isReplyMissing,
    stage: isWaiting ? 'waiting_user_input' : workingStage,
  }
}

const isOpenQuestion = ({ status, detail }: TimelineBlock): boolean =>
  status === 'waiting_user_input' || (detail?.kind === 'user_input' && detail.status === 'pending')

/** The stage line already says that the run waits for the user, so the question's own step would repeat it. */
const withoutOpenQuestion = (groups: readonly TimelineGroup[]): TimelineGroup[] =>
  groups.flatMap((group): TimelineGroup[] => {
    // Only the live view is filtered; processGroups keeps the question. A group left without
    // blocks is dropped, and the others are copied so that the groups in processGroups stay
    // unchanged.
    if (group.kind !== 'actions') return [group]
    const blocks = group.blocks.filter((block) => !isOpenQuestion(block))
    return blocks.length > 0 ? [{ ...group, blocks }] : []
  })

function isWaitingForUser({ run, userInputPending, userInputResuming }: TimelineInput): boolean {
  if (userInputResuming || FINISHED.includes(run.status)) return false
  const hasOpenQuestion = () => run.stage?.code === 'waiting_user_input' || run.timeline.some(isOpenQuestion)
  // An explicit false wins over what the run records; only an absent value leads to a look at the
  // stage and the timeline.
  return userInputPending ?? hasOpenQuestion()
}

/**
 * All conditions must hold. A cancelled run is never reported as lacking a reply, nor is one that
 * ran a command or session operation or was inherited in part.
 */
const hasNoReply = (run: ConversationRun, { finalBlocks }: RunAnswerSplit): boolean =>
  ['completed', 'failed'].includes(run.status) &&
  run.message_boundaries === true &&
  !run.final_message_id &&
  finalBlocks.length === 0 &&
  !run.command &&
  !run.session_operation &&
  !run.inherited_partial

const STAGES = [
  'queued',
  'preparing_sandbox',
  'creating_sandbox',
  'starting_runtime',
  'starting_pi',
  'waiting_model',
  'summarizing',
]

/** The run's stage, unless its steps already convey it. */
function shownStage({ stage }: ConversationRun, groups: readonly TimelineGroup[]): string | undefined {
  const last = groups.at(-1)
  if (stage?.code === 'compacting') return groups.some(isCompacting) ? undefined : stage.code
  if (!stage || !STAGES.includes(stage.code)) return undefined
  // The summarizing stage is shown after any step, waiting_model only when the last group is not
  // actions, and the rest only while there are no groups. So "queued" disappears with the first
  // step.
  const isNews = stage.code === 'summarizing' || !last || (stage.code === 'waiting_model' && last.kind !== 'actions')
  return isNews ? stage.code : undefined
}

const isCompacting = (group: TimelineGroup): boolean =>
  group.kind === 'actions' && group.blocks.some(({ kind, status }) => kind === 'compaction' && status === 'running')

/** The turn's duration so far, in milliseconds. */
export function elapsedOf(run: ConversationRun, isLive: boolean, now: number): number | null {
  // The start of the active segment takes precedence, so a live turn that has one counts from
  // there and not from its creation. The lower bound of 0 covers a start that lies ahead of the
  // local clock.
  const start = timeOf(run.active_segment_created_at ?? run.created_at)
  if (isLive && start !== undefined) return Math.max(0, now - start)
  const end = timeOf(run.finished_at)
  // A recorded duration of 0 is kept. Without a recorded duration both ends must be known,
  // otherwise the result is null.
  return run.duration_ms ?? (start === undefined || end === undefined ? null : Math.max(0, end - start))
}
