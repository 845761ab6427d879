/*
 * Condenses consecutive timeline steps into one line of text with an icon and a title. Each block
 * is first reduced to a step kind, which selects its texts and icon. A question at the end of the
 * group decides the whole line; otherwise a live group is described by its current step and a
 * finished one by the kinds of step it held. Statuses that the chosen text does not convey are
 * appended as suffixes.
 */
import type { BlockKind, TimelineBlock } from '@/renderer/research/foundation/records/conversation-run'
import type { Translate } from '@/renderer/research/foundation/i18n'
import {
  COMMAND_ENDS,
  COMPACTION,
  COMPLETED,
  phrase,
  QUESTION,
  RUNNING,
  say,
  STEP_KINDS,
  SUFFIXES,
  THINKING,
  type StepKind,
} from './step-texts'

export type StepIcon = 'book' | 'brain' | 'pen' | 'terminal' | 'search' | 'wrench' | 'compaction'

/** What a step is called; a tool call is called after its tool. The others have texts of their own. */
const KIND_OF_BLOCK: Record<Exclude<BlockKind, 'tool'>, StepKind | undefined> = {
  compaction: 'compaction',
  thinking: undefined,
  text: undefined,
  image: undefined,
}

/**
 * A tool missing here is classified by the kind of its detail instead.
 */
const KIND_OF_TOOL: Record<string, StepKind> = {
  read: 'read',
  write: 'write',
  edit: 'edit',
  bash: 'command',
  yune_web_search: 'web_search',
  yune_web_fetch: 'web_fetch',
}

/**
 * Kinds without an entry get the wrench.
 */
const ICONS: Partial<Record<StepKind, StepIcon>> = {
  compaction: 'compaction',
  read: 'book',
  file: 'book',
  web_fetch: 'book',
  write: 'pen',
  edit: 'pen',
  command: 'terminal',
  search: 'search',
  web_search: 'search',
}

/**
 * The default translator: it returns its first argument, the simplified Chinese text.
 */
const inChinese: Translate = (text) => text

/**
 * Gives undefined for thinking, text and image blocks; a tool block gets a kind in every case,
 * "other" at worst.
 */
function stepKindOf({ kind, name, detail }: TimelineBlock): StepKind | undefined {
  if (kind !== 'tool') return KIND_OF_BLOCK[kind]
  // The own-property check keeps a tool named like an Object.prototype member, such as
  // "constructor", from matching.
  if (name && Object.hasOwn(KIND_OF_TOOL, name)) return KIND_OF_TOOL[name]
  const reported = detail?.kind
  return reported === 'file' || reported === 'command' || reported === 'search' ? reported : 'other'
}

export function toolIcon(block: TimelineBlock): StepIcon {
  if (block.kind === 'thinking') return 'brain'
  return ICONS[stepKindOf(block) ?? 'other'] ?? 'wrench'
}

/**
 * An unknown status reads as interrupted. Callers that want a neutral label for it have to test
 * the status first.
 */
export function compactionStatusText(status: string, t: Translate = inChinese): string {
  const known = Object.hasOwn(COMPACTION, status) ? COMPACTION[status as keyof typeof COMPACTION] : undefined
  return say(t, known ?? ['压缩已中断', '壓縮已中斷', 'Compaction interrupted'])
}

/**
 * A blank command becomes undefined, so the label falls back to its bare form.
 */
const commandOf = ({ detail }: TimelineBlock) => detail?.command?.trim() || undefined
/**
 * Splits at both kinds of slash: "a/load.py" gives "load.py", and a path ending in a slash gives
 * undefined.
 */
const fileOf = ({ detail }: TimelineBlock) => detail?.path?.split(/[/\\]/).at(-1) || undefined

/** One step, with the file or command that it is about. */
function timelineBlockLabel(block: TimelineBlock, status: string, t: Translate = inChinese): string {
  if (block.kind === 'compaction') {
    return Object.hasOwn(COMPACTION, status) ? compactionStatusText(status, t) : say(t, STEP_KINDS.compaction.name)
  }
  if (block.kind === 'thinking') {
    return say(t, status === 'running' || status === 'completed' ? THINKING[status] : THINKING.other)
  }
  // Comes before the kind lookup, so an observed tool call reads the same whatever the tool.
  if (status === 'observed') return t('调用完成', '呼叫完成', 'Call complete')
  // The cast holds because compaction blocks have returned above, and no other block yields that
  // kind.
  const kind = (stepKindOf(block) ?? 'other') as Exclude<StepKind, 'compaction'>
  const name = kind === 'command' ? commandOf(block) : fileOf(block)
  if (status === 'running') return phrase(t, RUNNING[kind], name)
  if (status === 'completed') return phrase(t, COMPLETED[kind], name)
  if (kind === 'command' && Object.hasOwn(COMMAND_ENDS, status)) return phrase(t, COMMAND_ENDS[status], name)
  // Only commands have texts for other outcomes. A failed read gets the neutral "File read".
  return say(t, STEP_KINDS[kind].name)
}

export interface ActionSummary {
  text: string
  icon: StepIcon
  title: string
}

interface SummaryOptions {
  /** These steps are running now. */
  live?: boolean
  waitingModel?: boolean
  compactionActive?: boolean
  translate?: Translate
}

/** Summarizes consecutive steps in one line, in the present tense while live and the past tense afterwards. */
export function summarizeActionGroup(blocks: readonly TimelineBlock[], options: SummaryOptions = {}): ActionSummary {
  const { live = false, translate: t = inChinese } = options
  // Checked before anything else, so a waiting question is not hidden behind earlier steps, even
  // in a live group.
  const question = questionText(blocks.at(-1), t)
  if (question) return { text: question, icon: 'wrench', title: question }

  // Thinking does not set the icon unless the group holds nothing else.
  const first = blocks.find(({ kind }) => kind !== 'thinking')
  const icon = first ? toolIcon(first) : 'brain'
  const { text, shown, command, ...now } = live ? liveText(blocks, options, t) : pastText(blocks, t)
  // Drops the status that the text already names, so that "cancelled" is not said twice.
  const rest = suffixesOf(blocks).filter((status) => status !== shown)
  const separator = t('、', '、', ', ')
  const suffix = rest.length > 0 ? ` · ${rest.map((status) => say(t, SUFFIXES[status])).join(separator)}` : ''
  // For a live command the title is the bare command, such as "ls"; otherwise it repeats the whole
  // line.
  return { text: text + suffix, icon: now.icon ?? icon, title: command || text + suffix }
}

/**
 * Distinct statuses in order of first appearance. Those without a suffix text, such as "failed",
 * are skipped.
 */
const suffixesOf = (blocks: readonly TimelineBlock[]) => [
  ...new Set(
    blocks.flatMap(({ status }) => (Object.hasOwn(SUFFIXES, status) ? [status as keyof typeof SUFFIXES] : [])),
  ),
]

/**
 * Returns undefined when the last step is not a question, which lets the normal summary proceed.
 */
function questionText(last: TimelineBlock | undefined, t: Translate): string | undefined {
  if (last?.kind !== 'tool') return undefined
  const isQuestion = last.detail?.kind === 'user_input'
  if (!isQuestion && last.status !== 'waiting_user_input' && last.status !== 'answered') return undefined
  // A question's own status outranks that of its block: a completed block with a pending question
  // still reads as waiting.
  const status = (isQuestion && last.detail?.status) || last.status
  if (['answered', 'resumed', 'completed'].includes(status)) return say(t, QUESTION.answered)
  return say(t, status === 'cancelled' || status === 'stale' ? QUESTION[status] : QUESTION.waiting)
}

interface GroupText {
  text: string
  icon?: StepIcon
  command?: string
  /** A status that the text already conveys. */
  shown?: string
}

/**
 * Picks one step to describe, in order of precedence: active compaction, a last step that is
 * compaction, the latest tool still at work, waiting for the model, then the last step.
 */
function liveText(
  blocks: readonly TimelineBlock[],
  { waitingModel, compactionActive }: SummaryOptions,
  t: Translate,
): GroupText {
  const last = blocks.at(-1)
  // An empty group gets the general label, even while compaction is active.
  if (!last) return pastText(blocks, t)
  if (compactionActive) return { text: compactionStatusText('running', t), icon: 'compaction' }
  const textOf = (block: TimelineBlock): GroupText => ({
    text: timelineBlockLabel(block, block.status, t),
    icon: toolIcon(block),
    ...(stepKindOf(block) === 'command' && { command: commandOf(block) }),
  })
  if (last.kind === 'compaction') return { ...textOf(last), shown: last.status }
  // Searches from the end, so a tool still running is described even when later steps have
  // finished. "observed" counts as at work too.
  const working = blocks.findLast(({ kind, status }) => kind === 'tool' && ['running', 'observed'].includes(status))
  if (working) return textOf(working)
  if (waitingModel) return { text: t('等待模型', '等待模型', 'Waiting for model'), icon: 'brain' }
  // A cancelled command's label states its outcome, so the suffix is suppressed; a cancelled read
  // has a neutral label and keeps it.
  return { ...textOf(last), ...(stepKindOf(last) === 'command' && { shown: last.status }) }
}

/**
 * Names each kind of step once, in order of first appearance, however many steps it had.
 */
function pastText(blocks: readonly TimelineBlock[], t: Translate): GroupText {
  // Returning an empty array drops blocks without a kind, such as thinking.
  const kinds = [...new Set(blocks.flatMap((block) => stepKindOf(block) ?? []))]
  const hasEnded = (kind: StepKind, status: string) =>
    blocks.some((block) => stepKindOf(block) === kind && block.status === status)
  if (kinds.length === 1 && kinds[0] === 'compaction') return compactionText(blocks, t)
  if (kinds.length > 0) {
    // One completed step is enough for the past-tense form. A completed read and a failed command
    // give "读取了文件、命令操作".
    const labels = kinds.map((kind) => say(t, STEP_KINDS[kind][hasEnded(kind, 'completed') ? 'done' : 'name']))
    return { text: labels.join(t('、', '、', ', ')) }
  }
  if (blocks.length === 0) return { text: t('操作过程', '操作過程', 'Activity') }
  // Reached only when no block has a kind, as in a group of thinking alone.
  const hasThought = blocks.some(({ status }) => status === 'completed')
  return { text: say(t, hasThought ? THINKING.completed : THINKING.other) }
}

/**
 * Success outranks the rest: a failed compaction followed by a completed one reads as completed. A
 * skipped one comes next, then the latest failure or cancellation.
 */
function compactionText(blocks: readonly TimelineBlock[], t: Translate): GroupText {
  const compactions = blocks.filter(({ kind }) => kind === 'compaction')
  // The engine's list of block states has no "skipped"; the service may send it all the same.
  const statuses = compactions.map(({ status }): string => status)
  if (statuses.includes('completed')) return { text: compactionStatusText('completed', t) }
  if (statuses.includes('skipped')) return { text: compactionStatusText('skipped', t) }
  const ended = statuses.findLast((status) => status === 'failed' || status === 'cancelled')
  if (ended) return { text: compactionStatusText(ended, t), shown: ended }
  return { text: say(t, STEP_KINDS.compaction.name) }
}
