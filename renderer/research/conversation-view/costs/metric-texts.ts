/*
 * Turns run records and cost summaries into the short lines and labelled token rows shown to the
 * user. Run and token texts are picked here per language, while billing statuses and notes arrive
 * in zh-CN and pass through `localize` first. Each line is built as a list of candidate pieces,
 * from which empty ones are dropped before joining, so a missing piece leaves no stray separator.
 */
import { creditsUnit } from '@/renderer/research/foundation/amounts/credits'
import type { Translate, useI18n } from '@/renderer/research/foundation/i18n'
import type { ConversationRun, TokenUsage } from '@/renderer/research/foundation/records/conversation-run'
import { isSafeCount } from '@/renderer/utils/values'
import { localizeCostText } from './cost-texts'
import type { RunCostPart } from './turn-costs'
import type { CostSummaryState } from './use-session-costs'

type I18n = ReturnType<typeof useI18n>
/**
 * The argument list of `t`: simplified Chinese, traditional Chinese, then English. The tables
 * store whole lists so that they can be spread into the call.
 */
type Texts = Parameters<Translate>

const STATUSES = new Map<string, Texts>([
  ['preparing', ['准备中', '準備中', 'Preparing']],
  ['queued', ['排队中', '排隊中', 'Queued']],
  ['running', ['处理中', '處理中', 'Running']],
  ['suspended', ['已挂起', '已暫停', 'Suspended']],
  ['completed', ['已完成', '已完成', 'Completed']],
  ['failed', ['失败', '失敗', 'Failed']],
  ['cancelled', ['已取消', '已取消', 'Cancelled']],
])

const USAGE_SOURCES = new Map<string | undefined, Texts>([
  ['pi_rpc', ['运行环境统计', '執行環境統計', 'Runtime statistics']],
  [
    'combined',
    [
      '运行环境统计与最终答复整理用量',
      '執行環境統計與最終答覆整理用量',
      'Runtime statistics plus final-answer summary usage',
    ],
  ],
  ['assistant_usage', ['模型返回用量', '模型回傳用量', 'Model-reported usage']],
])

const STATISTICS = new Map<string | undefined, Texts>([
  ['partial', ['本轮统计不完整', '本輪統計不完整', 'Run statistics are incomplete']],
  ['unavailable', ['统计暂不可用', '統計暫時無法使用', 'Statistics unavailable']],
  ['legacy', ['历史记录', '歷史記錄', 'Historical record']],
  ['available', ['统计完整', '統計完整', 'Complete statistics']],
])

export const runStatusText = (status: string, t: Translate): string =>
  t(...(STATUSES.get(status) ?? ['状态未知', '狀態未知', 'Status unknown']))

/** Where the token counts come from and how complete they are. */
export function usageSourceText({ usage_source, usage, stats_status }: ConversationRun, isLive: boolean, t: Translate) {
  // Stands in for a source that is not in the table. The request count tells a run that used a
  // model from one that has no usage yet.
  const unknown: Texts =
    usage.request_count > 0
      ? ['统计来源未知', '統計來源未知', 'Statistics source unknown']
      : ['尚无本轮用量', '本輪尚無用量', 'No usage for this run yet']
  // During a live run partial statistics are expected, so they read as updating rather than
  // incomplete. A status outside the table adds no text.
  const state: Texts | undefined =
    isLive && stats_status === 'partial'
      ? ['统计更新中', '統計更新中', 'Statistics updating']
      : STATISTICS.get(stats_status)
  return [USAGE_SOURCES.get(usage_source) ?? unknown, ...(state ? [state] : [])].map((texts) => t(...texts)).join(' · ')
}

export function tokenGroups(usage: TokenUsage, t: Translate) {
  const { uncached_input_tokens: uncached, cache_write_tokens: written } = usage
  // The uncached count includes the tokens written to the cache, so these are taken out to keep
  // the three rows from overlapping: 1,500,000 − 500,000 = 1,000,000. Unusable counts, or more
  // written than uncached, give null instead of a negative figure.
  const plainInput = isSafeCount(uncached) && isSafeCount(written) && written <= uncached ? uncached - written : null
  return [
    {
      label: t('输入总量、输出、合计', '輸入總量、輸出、合計', 'Input, output, and total'),
      rows: [
        { label: t('输入（含缓存）', '輸入（含快取）', 'Input (including cache)'), count: usage.input_tokens },
        { label: t('输出', '輸出', 'Output'), count: usage.output_tokens },
        { label: t('合计', '合計', 'Total'), count: usage.total_tokens },
      ],
    },
    {
      label: t('输入缓存拆分', '輸入快取拆分', 'Input cache breakdown'),
      rows: [
        { label: t('非缓存输入', '非快取輸入', 'Uncached input'), count: plainInput },
        { label: t('缓存命中', '快取讀取', 'Cache read'), count: usage.cache_read_tokens },
        { label: t('缓存写入', '快取寫入', 'Cache write'), count: written },
      ],
    },
  ]
}

const localize = (text: string, { t, locale }: I18n) => localizeCostText(text, t, creditsUnit(locale.value))

export function costNoteLine({ loadState, error, turn }: Partial<CostSummaryState>, i18n: I18n): string {
  const { t } = i18n
  // Starts with a space because it is appended straight to the error text; without an error it is
  // not used.
  const retained = turn ? t(' 已保留上次读取的数据。', ' 已保留上次讀取的資料。', ' Previous data is retained.') : ''
  const withoutSummary = {
    loading: t('正在读取算力账单。', '正在讀取算力帳單。', 'Loading Credits billing.'),
    unavailable: t('算力暂不可用。', '算力暫時無法使用。', 'Credits are unavailable.'),
    ready: t('暂无账单记录，算力未知。', '目前沒有帳單記錄，算力未知。', 'No billing records; Credits are unknown.'),
  }
  // A turn's own note wins over the load state, even while loading or after a failure. An empty
  // note, as for a fully charged bill, leaves the line blank.
  const note = turn ? localize(turn.note, i18n) : withoutSummary[loadState ?? 'ready']
  return [error && localize(error, i18n) + retained, note].filter(Boolean).join(' ')
}

const incomplete = (t: Translate) => t('费用不完整', '費用不完整', 'Incomplete')

export function costStatusLine({ loadState, turn }: Partial<CostSummaryState>, i18n: I18n): string {
  const { t } = i18n
  // Translated before it is split: some statuses hold the separator themselves.
  const statuses = localize(turn?.status ?? '', i18n).split(' · ')
  // A plain charge is the normal outcome and is left out. It is compared in its translated form
  // because the statuses have already been translated by then.
  const entries = [
    ...statuses.filter((status) => status !== localize('已扣', i18n)),
    loadState === 'unavailable' ? t('暂不可用', '暫時無法使用', 'Unavailable') : '',
    turn?.estimated ? t('含估算', '含估算', 'Includes estimate') : '',
    turn && !turn.complete ? incomplete(t) : '',
  ]
  // Repeats are matched without regard to case. The map keeps the place of the first one and the
  // spelling of the last.
  return [...new Map(entries.filter(Boolean).map((entry) => [entry.toLowerCase(), entry])).values()].join(' · ')
}

/**
 * The check for '估算' reads the status before translation, so it works in every language: '估算 ·
 * 待结算' gets no second mark, while '试算 · 未扣费' does.
 */
export const partStatusText = ({ status, estimated, complete }: RunCostPart, i18n: I18n): string =>
  [
    localize(status, i18n),
    estimated && !status.includes('估算') && i18n.t('估算', '估算', 'Estimated'),
    !complete && incomplete(i18n.t),
  ]
    .filter(Boolean)
    .join(' · ')
