/*
 * Chooses the layout of the detail drawer by the type of entry and builds the blocks for
 * sandboxes, tuning jobs and backtest runs; other entries go to `conversationDetails`.
 * `entryDetails` makes the formatters for the locale once and passes them down, so the helpers
 * need no locale of their own. `billedMinutes` and `amounts` are shared so that the same figures
 * read alike across layouts. Values that are absent are either left out or shown as a dash or a
 * "not recorded" text, depending on the row.
 */
import { isActiveMinutePolicy } from '@/renderer/research/foundation/amounts/billing'
import { plural } from '@/renderer/research/foundation/formats'
import type { ResearchLocale, Translate } from '@/renderer/research/foundation/i18n'
import { isRecord } from '@/renderer/utils/values'
import { shown } from '../charge-lines'
import type { BillingEntry, BillingEntryChild } from './billing-api'
import { billingFormats, type BillingFormats } from './billing-formats'
import { conversationDetails } from './conversation-details'
import type { DetailFigure, DetailRecord, DetailSection } from './detail-sections'
import { isResearchRun, isTuningEntry } from './entry-kinds'

export function entryDetails(entry: BillingEntry, locale: ResearchLocale): DetailSection[] {
  const formats = billingFormats(locale)
  // The order matters. Sandboxes are recognised by either field, and tuning is tested before the
  // runs because a tuning entry can also carry a backtest category, which would give it the layout
  // of a single run.
  if (entry.category === 'sandbox' || entry.kind === 'sandbox') return sandboxDetails(entry, formats)
  if (isTuningEntry(entry)) return tuningDetails(entry, formats)
  if (isResearchRun(entry.category) || isResearchRun(entry.kind)) return runDetails(entry, formats)
  return conversationDetails(entry, locale)
}

/**
 * A missing count shows a dash, while 0 stays "0".
 */
const billedMinutes = ({ billed_minutes }: BillingEntry, t: Translate): DetailFigure => [
  t('计费分钟', '計費分鐘', 'Billed minutes'),
  String(billed_minutes ?? '—'),
]

/**
 * Each row depends on its own field: null and undefined drop it, whereas an amount of zero is
 * still listed. The caller supplies the label of the charged row because tuning shows a net
 * figure.
 */
function amounts(entry: BillingEntry, chargedLabel: string, { t, credits }: BillingFormats): DetailFigure[] {
  return shown<DetailFigure>([
    entry.amount != null && [t('应扣算力', '應扣算力', 'Credits due'), credits(entry.amount)],
    entry.settled_amount != null && [chargedLabel, credits(entry.settled_amount)],
    entry.refunded_amount != null && [t('已退算力', '已退算力', 'Credits refunded'), credits(entry.refunded_amount)],
  ])
}

function sandboxDetails(entry: BillingEntry, { t, notRecorded, memory, duration }: BillingFormats): DetailSection[] {
  // The empty object stands in for a missing configuration, so both values become undefined and
  // not an exception.
  const { cpu_cores, memory_bytes } = entry.sandbox_configuration ?? {}
  const cores = cpu_cores == null ? notRecorded : `${cpu_cores} ${t('核', '核心', plural(cpu_cores, 'core'))}`
  // The set merges equal texts: when cores and memory both read "not recorded", the text appears
  // once. The policy then selects the clock, active time or online time, and the label changes
  // with it.
  const figures: DetailFigure[] = [
    [t('沙箱配置', '沙箱設定', 'Sandbox configuration'), [...new Set([cores, memory(memory_bytes)])].join(' · ')],
    isActiveMinutePolicy(entry.minute_billing_policy)
      ? [t('实际使用时长', '實際使用時間', 'Actual usage time'), duration(entry.active_ms)]
      : [t('在线时长', '連線時間', 'Online time'), duration(entry.online_ms)],
    billedMinutes(entry, t),
  ]
  return [{ figures }]
}

function runDetails(entry: BillingEntry, formats: BillingFormats): DetailSection[] {
  const { t, credits, duration, peakMemory, minuteUnit } = formats
  const rate = entry.rate_per_minute
  // The runtime falls back to the online time when it is null or undefined; a runtime of 0 is
  // kept. The rate and the end reason appear only when the entry has them.
  const figures = shown<DetailFigure>([
    [t('实际运行时长', '實際執行時間', 'Actual runtime'), duration(entry.runtime_ms ?? entry.online_ms)],
    billedMinutes(entry, t),
    [t('内存峰值', '記憶體峰值', 'Peak memory'), peakMemory(entry)],
    ...amounts(entry, t('实际扣费', '實際扣費', 'Charged'), formats),
    rate != null && [t('计费标准', '計費標準', 'Billing rate'), `${credits(rate)} / ${minuteUnit}`],
    !!entry.failure_category && [t('结束原因', '結束原因', 'End reason'), endReason(entry, t)],
  ])
  const incomplete = t(
    'consumer 异常退出，运行时长或资源峰值可能不完整。',
    'consumer 異常結束，執行時間或資源峰值可能不完整。',
    'The consumer exited unexpectedly; runtime or peak resource metrics may be incomplete.',
  )
  // The note needs an explicit false; an entry without the flag is not called incomplete.
  return [{ figures, note: entry.usage_complete === false ? incomplete : undefined }]
}

function endReason({ failure_category, kind, category }: BillingEntry, t: Translate): string {
  switch (failure_category) {
    case 'platform':
      return t('平台故障', '平台故障', 'Platform error')
    case 'user':
      // Either field can mark a strategy run; anything else with a user failure is worded as a
      // factor run.
      return kind === 'strategy_backtest' || category === 'strategy_backtest'
        ? t('策略运行错误', '策略執行錯誤', 'Strategy run error')
        : t('因子运行错误', '因子執行錯誤', 'Factor run error')
    case 'billing':
      return t('计费授权失败', '計費授權失敗', 'Billing authorization failed')
    case 'cancelled':
      return t('用户取消', '使用者取消', 'Cancelled by user')
    // Reached by categories without a text of their own. An entry without a failure never gets
    // here, as `runDetails` omits the row.
    default:
      return t('任务未正常完成', '任務未正常完成', 'Task did not complete successfully')
  }
}

function tuningDetails(entry: BillingEntry, formats: BillingFormats): DetailSection[] {
  const { t, duration } = formats
  const children = entry.children ?? []
  // Without a stated total the children at hand are counted: 3 completed and 8 children give "3 /
  // 8".
  const progress = `${entry.completed_child_count ?? 0} / ${entry.child_count ?? children.length}`
  return [
    {
      figures: [
        [t('候选子任务', '候選子任務', 'Candidate tasks'), `${progress} ${t('已结算', '已結算', 'settled')}`],
        [t('总运行时长', '總執行時間', 'Total runtime'), duration(entry.runtime_ms ?? entry.online_ms)],
        billedMinutes(entry, t),
        ...amounts(entry, t('实际净扣费', '實際淨扣費', 'Net charged'), formats),
      ],
    },
    {
      heading: t('调优子账单', '調優子帳單', 'Tuning subtasks'),
      records: children.map((child, position) => childRecord(child, position, formats)),
      note: children.length > 0 ? undefined : t('暂无子账单', '目前沒有子帳單', 'No subtasks'),
    },
  ]
}

/**
 * The index counts from zero and the title from one, so index 0 becomes "Candidate 1". A child
 * without an index uses its position in the list. The sub-run and transaction lines are left out
 * when their value is empty or zero.
 */
function childRecord(child: BillingEntryChild, position: number, formats: BillingFormats): DetailRecord {
  const { t, credits, minutes } = formats
  return {
    title:
      child.tuning_phase === 'validation'
        ? t('样本外验证', '樣本外驗證', 'Out-of-sample validation')
        : `${t('候选', '候選', 'Candidate')} ${(child.candidate_index ?? position) + 1}`,
    lines: shown([
      `${childState(child, t)} · ${credits(child.settled_amount)} · ${minutes(child.billed_minutes)}`,
      !!child.run_id && `${t('子运行', '子執行', 'Sub-run')}: ${child.run_id}`,
      !!child.transaction_count && transactionsLine(child, formats),
    ]),
  }
}

/**
 * States other than these three read as settled, so a new unfinished state needs a case here.
 */
function childState({ state }: BillingEntryChild, t: Translate): string {
  if (state === 'needs_review') return t('待复核', '待覆核', 'Needs review')
  if (state === 'processing' || state === 'pending') return t('待结算', '待結算', 'Pending settlement')
  return t('已结算', '已結算', 'Settled')
}

function transactionsLine(
  { transactions_tail, transaction_count }: BillingEntryChild,
  { t, minutes, inBrackets }: BillingFormats,
) {
  // Entries that are not records are dropped before the destructuring below, which would throw on
  // null.
  const tail = Array.isArray(transactions_tail) ? transactions_tail.filter((item) => isRecord(item)) : []
  const texts = tail.map(({ type, minute, transaction_id }) => {
    // Only 'refund' is told apart; other types read as a charge.
    const direction = type === 'refund' ? t('退款', '退款', 'Refund') : t('扣款', '扣款', 'Charge')
    return `${direction} ${minutes(minute)} ${transaction_id ?? '—'}`
  })
  const unit = t('笔', '筆', plural(transaction_count, 'transaction'))
  // The total is the stated count, not the length of the tail: 5 listed transactions out of 12
  // still end in "total 12".
  const total = `${t('共', '共', 'total')} ${transaction_count} ${unit}`
  return `${t('钱包流水', '錢包流水', 'Wallet transactions')}: ${texts.join(t('；', '；', '; '))}${inBrackets(total)}`
}
