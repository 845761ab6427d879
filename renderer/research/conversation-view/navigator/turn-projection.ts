/*
 * Turns messages and runs into the rounds a navigator lists, keeping object identity where nothing
 * readable changed. A new message array is regrouped first; then each group's runs are merged,
 * something is chosen to stand for the answer, and the outcome is compared with the cached round.
 * The cache, the groups, the last list and the revision counter live in the closure, so successive
 * calls must go to the same projector for identity to hold.
 */
import { isStoredImage } from '@/renderer/research/conversation-engine/runs/images/tool-images'
import { mergeTurnRuns, type Runs } from '@/renderer/research/conversation-engine/runs/logical-turns'
import { t } from '@/renderer/research/foundation/i18n'
import type {
  ConversationRun,
  FinalSummary,
  TimelineBlock,
} from '@/renderer/research/foundation/records/conversation-run'
import type { ConversationMessage } from '@/renderer/research/foundation/records/sessions'
import { emptyAnswerText, projectRunAnswer } from '../timeline/answer-split'
import { groupConversationTurns, type TurnGroup } from './turn-groups'

/** Names a text on the page; the revision changes with the text. */
export interface AnswerKey {
  key: string
  revision: string
}

/** One round as the navigator shows it. */
export interface TurnProjection {
  id: string
  ordinal: number
  anchor: string
  questions: readonly AnswerKey[]
  answers: readonly AnswerKey[]
  answerLabel: string
  answerSource?: FinalSummary['source']
  emptyAnswer: string
}

interface CachedTurn {
  group: TurnGroup
  runs: readonly (ConversationRun | undefined)[]
  item: TurnProjection
  /** What the final answer's revision stands for. */
  answerContent: readonly string[]
}

/**
 * With the default comparison, two equal but separately built objects count as different.
 */
const sameItems = <T>(a: readonly T[], b: readonly T[], equal: (a: T, b: T) => boolean = Object.is) =>
  a.length === b.length && a.every((item, at) => equal(item, b[at]))

const sameGroup = (a: TurnGroup, b: TurnGroup) =>
  a.ordinal === b.ordinal &&
  sameItems(a.questions, b.questions) &&
  sameItems(a.legacyAnswers, b.legacyAnswers) &&
  sameItems(a.runIds, b.runIds)

const sameKey = (a: AnswerKey, b: AnswerKey) => a.key === b.key && a.revision === b.revision

const sameProjection = (a: TurnProjection, b: TurnProjection) =>
  (['anchor', 'ordinal', 'answerLabel', 'answerSource', 'emptyAnswer'] as const).every(
    (field) => a[field] === b[field],
  ) &&
  sameItems(a.questions, b.questions, sameKey) &&
  sameItems(a.answers, b.answers, sameKey)

const messageKey = ({ id, content }: ConversationMessage): AnswerKey => ({ key: `message:${id}`, revision: content })

function describeImages(blocks: readonly TimelineBlock[], run: ConversationRun) {
  const stored = blocks.filter(({ image }) => isStoredImage(image)).length
  // With three blocks of which two are stored, one is lost; a last_seq of 7 then gives the
  // revision images:2:3:7.
  const lost = blocks.length - stored
  const missing = lost > 0 ? t(` · ${lost} 张未能展示`, ` · ${lost} 張未能顯示`, ` · ${lost} not shown`) : ''
  const shown = t(`图片预览 · ${stored} 张`, `圖片預覽 · ${stored} 張`, `Images · ${stored}`) + missing
  return {
    label: stored === 0 ? t('图片预览未能展示', '圖片預覽未能顯示', 'Images could not be shown') : shown,
    revision: `images:${stored}:${blocks.length}:${run.last_seq ?? 0}`,
  }
}

/** What stands for a round's answer: final text, a summary, images or old assistant messages. */
function answerOf({ legacyAnswers }: TurnGroup, run: ConversationRun | undefined) {
  // An inherited partial run never counts as ended, so it gets no split and no final text,
  // whatever its status.
  const hasEnded = run && !run.inherited_partial && ['completed', 'failed', 'unknown'].includes(run.status)
  const split = hasEnded ? projectRunAnswer(run) : undefined
  const hasSucceeded = hasEnded && run.status !== 'failed'
  // A run that did not fail but has neither message boundaries nor a text entry in its timeline
  // takes its answer from the assistant messages.
  const isLegacyRun = hasSucceeded && !run.message_boundaries && !run.timeline.some(({ kind }) => kind === 'text')
  const legacy = !run || isLegacyRun ? legacyAnswers.map(messageKey) : []
  const finalBlocks = split?.finalBlocks ?? []
  const summary = split?.finalSummary
  const previews = hasSucceeded && finalBlocks.length + legacy.length === 0 ? split?.imageProjection.previewBlocks : []
  const images = run && previews?.length ? describeImages(previews, run) : undefined

  function label(): string {
    if (run?.inherited_partial) return t('继承上下文', '繼承上下文', 'Inherited context')
    if (images) return images.label
    if (summary?.source === 'model')
      return t('最终答复（模型整理）', '最終答覆（模型整理）', 'Final answer (model summary)')
    if (summary) return t('最终答复（系统整理）', '最終答覆（系統整理）', 'Final answer (system summary)')
    if (legacy.length > 0 || split?.legacy || !run) return t('历史回复', '歷史回覆', 'Earlier answer')
    return t('最终回答', '最終回答', 'Final answer')
  }
  return { finalBlocks, summary, images, legacy, label: label() }
}

/** Projects a session into rounds. Unchanged rounds, and an unchanged list, keep their identity. */
export function projectConversationTurns() {
  let cache = new Map<string, CachedTurn>()
  let grouped: readonly ConversationMessage[] | undefined
  let groups: TurnGroup[] = []
  let result: readonly TurnProjection[] = []
  let revision = 0

  function projectGroup(group: TurnGroup, allRuns: Runs): CachedTurn {
    const cached = cache.get(group.id)
    const runs = group.runIds.map((id) => allRuns.get(id))
    // Comparing the group by identity suffices because project hands back the known group when its
    // contents match. A changed run must arrive as a new object, or the old round is returned.
    if (cached?.group === group && sameItems(cached.runs, runs)) return cached

    const run = mergeTurnRuns(new Map(runs.flatMap((run) => (run ? [[run.id, run]] : [])))).get(group.root ?? '')
    const { finalBlocks, summary, images, legacy, label } = answerOf(group, run)
    const key = `answer:${run?.id}`
    // Final text wins over a summary, a summary over images, and images over old messages; the
    // assignment further down overrides this one.
    let answers: readonly AnswerKey[] = images ? [{ key, revision: images.revision }] : legacy
    let answerContent: string[] = []
    if (finalBlocks.length > 0 || summary) {
      const kind = finalBlocks.length > 0 ? 'final' : 'summary'
      const texts =
        kind === 'final' ? finalBlocks.flatMap(({ id, content }) => [id, content]) : [summary!.source, summary!.text]
      answerContent = [key, kind, ...texts]
      // The counter moves only for changed content: in a fresh projector the first answer gets
      // final:1, keeps it when the same blocks come again and gets final:2 when the text differs.
      const isUnchanged = cached && sameItems(cached.answerContent, answerContent)
      answers = isUnchanged ? cached.item.answers : [{ key, revision: `${kind}:${++revision}` }]
    }

    // Never empty, since a round is opened only to receive a question; the anchor relies on that.
    const questions = group.questions.map(messageKey)
    const item: TurnProjection = {
      id: group.id,
      ordinal: group.ordinal,
      anchor: questions[0].key,
      questions,
      answers,
      answerLabel: label,
      answerSource: summary?.source,
      emptyAnswer: summary ? '' : (images?.label ?? emptyAnswerText(run)),
    }
    // The new group and runs are stored even when the old item is kept, so the next call can
    // return early.
    return { group, runs, answerContent, item: cached && sameProjection(cached.item, item) ? cached.item : item }
  }

  return {
    project(messages: readonly ConversationMessage[], runs: Runs): readonly TurnProjection[] {
      // A new array is the only sign of changed messages, so callers must replace the array and
      // not push to it.
      if (messages !== grouped) {
        grouped = messages
        groups = groupConversationTurns(messages, runs).map((group) => {
          const known = cache.get(group.id)?.group
          return known && sameGroup(known, group) ? known : group
        })
      }
      // While the new map is built, projectGroup still reads the old cache; rounds that are gone
      // drop out with it.
      cache = new Map(groups.map((group) => [group.id, projectGroup(group, runs)]))
      const items = [...cache.values()].map(({ item }) => item)
      if (!sameItems(items, result)) result = items
      return result
    },

    // The revision counter runs on, so an answer projected after a clear does not repeat an
    // earlier revision.
    clear(): void {
      cache = new Map()
      grouped = undefined
      groups = []
      result = []
    },
  }
}
