/*
 * Builds the texts and figures of the progress card for a factor analysis or a strategy backtest.
 * The kind decides which stage model is used; its stages then feed the summary line, and their
 * durations are localized for the list. Cancelled statuses are first folded into one, so that the
 * tables of texts need a single entry for them. Texts are looked up by status, stage state or
 * billing note, with a fallback where a table has no entry.
 */
import { billingDisplay } from '@/renderer/research/foundation/amounts/billing'
import { formatGiB, localizeDurationUnits, runDuration } from '@/renderer/research/foundation/formats'
import { t, useI18n } from '@/renderer/research/foundation/i18n'
import type { ResearchRun } from '@/renderer/research/foundation/records/runs'
import { runStatusLabel } from '@/renderer/research/results/records/labels'
import { joinWithDots, type TextTriple } from '@/renderer/research/results/records/text'
import { ownEntry } from '@/renderer/utils/values'
import type { RunKind } from '../run/run-api'
import { isCancelledStatus } from '../run/run-facts'
import { strategyStageModel } from './backtest-stages'
import { factorStages } from './factor-stages'
import { percentOf, type RunStage } from './stage-timing'

const TITLES: Record<RunKind, Record<string, TextTriple>> = {
  factor: {
    queued: ['因子分析排队中', '因子分析排隊中', 'Factor analysis queued'],
    running: ['因子分析进行中', '因子分析進行中', 'Factor analysis in progress'],
    succeeded: ['因子分析完成', '因子分析完成', 'Factor analysis complete'],
    failed: ['因子分析失败', '因子分析失敗', 'Factor analysis failed'],
    cancelled: ['因子分析已停止', '因子分析已停止', 'Factor analysis stopped'],
  },
  strategy: {
    queued: ['策略回测排队中', '策略回測排隊中', 'Strategy backtest queued'],
    running: ['策略回测进行中', '策略回測進行中', 'Strategy backtest in progress'],
    succeeded: ['策略回测完成', '策略回測完成', 'Strategy backtest complete'],
    failed: ['策略回测失败', '策略回測失敗', 'Strategy backtest failed'],
    cancelled: ['策略回测已停止', '策略回測已停止', 'Strategy backtest stopped'],
  },
}

const STAGE_ENDINGS: Record<string, TextTriple> = {
  failed: ['失败', '失敗', 'Failed'],
  cancelled: ['已停止', '已停止', 'Stopped'],
}

/**
 * The keys are the Chinese notes that `billingDisplay` gives and must match them exactly; a note
 * without an entry is shown as it came.
 */
const BILLING_NOTES: Record<string, TextTriple> = {
  计费关闭: ['计费关闭', '計費已關閉', 'Billing disabled'],
  '影子计费，不扣费': ['影子计费，不扣费', '影子計費，不扣費', 'Shadow billing · no charge'],
  未结算: ['未结算', '未結算', 'Pending settlement'],
  '未结算 · 待复核': ['未结算 · 待复核', '未結算 · 待覆核', 'Pending settlement · review required'],
  结算状态未知: ['结算状态未知', '結算狀態未知', 'Settlement status unknown'],
}

/**
 * Gives undefined for a key without an entry, so that callers can fall back with `??` or leave the
 * part out of a joined text.
 */
function translated(table: Record<string, TextTriple>, key: unknown): string | undefined {
  const texts = ownEntry(table, key)
  return texts && t(...texts)
}

/**
 * A factor analysis adds how the current stage ended, as in 清洗标准化 · 失败; a backtest gives the label
 * alone. A failed backtest without a reported stage has no current stage, even if one is marked as
 * failed, and so reads as information unavailable.
 */
function whereItStands(kind: RunKind, stages: RunStage[], unknownStage?: string): string {
  const current = stages.find(({ isCurrent }) => isCurrent)
  if (kind === 'factor') {
    if (current) return joinWithDots([current.label, translated(STAGE_ENDINGS, current.state)])
    return t('阶段未知 · 状态未知', '階段未知 · 狀態未知', 'Unknown stage · Unknown status')
  }
  if (unknownStage) return t('未知阶段：', '未知階段：', 'Unknown stage: ') + unknownStage
  return current?.label ?? t('阶段信息暂不可用', '階段資訊暫不可用', 'Stage information unavailable')
}

/** Every text and state of the progress card, in the current locale. */
export function progressView(kind: RunKind, run: ResearchRun, now: number) {
  const { locale } = useI18n()
  // The factor model does not pass on an unlisted stage name, so such a run gets the general text
  // for an unknown stage.
  const { stages, unknownStage } =
    kind === 'factor' ? { stages: factorStages(run, now), unknownStage: undefined } : strategyStageModel(run, now)
  const status = isCancelledStatus(run.status) ? 'cancelled' : run.status
  // The stage models format durations with Chinese units, so they must pass through here before
  // they are shown.
  const localized = (duration: string) => localizeDurationUnits(duration, locale.value)

  const totalLabel = t('总耗时', '總耗時', 'Total time')
  const totalTime = localized(runDuration(status, run.created_at, run.finished_at, now))
  // Eight or nine for a backtest, depending on whether it has the factor stage.
  const count = stages.length
  const standing =
    status === 'succeeded'
      ? t(`${count} 个阶段全部完成`, `${count} 個階段全部完成`, `All ${count} stages complete`)
      : whereItStands(kind, stages, unknownStage)
  const billing = billingDisplay(run, locale.value)

  // Without a usable percentage a factor analysis shows 0, while a backtest leaves it undefined. A
  // stage's `time` puts its ending, if it has one, before the duration.
  return {
    status,
    title: translated(TITLES[kind], status) ?? runStatusLabel(status, locale.value),
    summary: `${standing} · ${totalLabel} ${totalTime}`,
    percent: percentOf(run) ?? (kind === 'factor' ? 0 : undefined),
    resources: [
      { label: totalLabel, value: totalTime },
      { label: t('内存峰值', '記憶體峰值', 'Peak memory'), value: formatGiB(run.peak_rss_bytes) },
      {
        label: t('消耗算力', '消耗算力', 'Credits used'),
        value: billing.value,
        note: translated(BILLING_NOTES, billing.note) ?? billing.note,
      },
    ],
    stages: stages.map((stage) => ({
      ...stage,
      time: joinWithDots([translated(STAGE_ENDINGS, stage.state), localized(stage.duration)]),
    })),
  }
}
