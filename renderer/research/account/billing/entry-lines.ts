/*
 * Produces the title and the usage lines of an entry in the billing list. Both functions test the
 * special kinds first and end with the session wording, so an entry that is not recognised is
 * presented as a session. Backtests and sandboxes are described by time and minutes, sessions by
 * model, tokens and tool costs. The formatters match those of the detail drawer.
 */
import {
  hasNoSearchCost,
  inputTokensWithCache,
  isActiveMinutePolicy,
  usageModelLabel,
} from '@/renderer/research/foundation/amounts/billing'
import { plural } from '@/renderer/research/foundation/formats'
import type { ResearchLocale } from '@/renderer/research/foundation/i18n'
import { countText, shown, showsFetchLine } from '../charge-lines'
import { translatorFor } from '@/renderer/research/foundation/messages/locale'
import type { BillingEntry } from './billing-api'
import { billingFormats } from './billing-formats'
import { isMinuteBilledSandbox, isResearchRun, isTuningEntry } from './entry-kinds'

export function billingEntryTitle(entry: BillingEntry, locale: ResearchLocale): string {
  const t = translatorFor(locale)
  const { kind, category, purpose } = entry
  if (isMinuteBilledSandbox(entry) || category === 'sandbox') return t('沙箱运行扣费', '沙箱執行扣費', 'Sandbox charge')
  // Kind and purpose are tested before the category, which is the broader field: a tuning job with
  // the category 'strategy_backtest' would otherwise be titled as a plain backtest.
  if (kind === 'factor_parameter_tuning') return t('因子参数调优', '因子參數調優', 'Factor parameter tuning')
  if (kind === 'strategy_parameter_tuning') return t('策略参数调优', '策略參數調優', 'Strategy parameter tuning')
  if (purpose === 'conversion_verify') return t('公式转换验证', '公式轉換驗證', 'Formula conversion validation')
  if (category === 'strategy_backtest') return t('策略回测运行扣费', '策略回測執行扣費', 'Strategy backtest charge')
  if (category === 'factor_backtest') return t('因子分析运行扣费', '因子分析執行扣費', 'Factor analysis charge')
  return t('会话运行扣费', '工作階段執行扣費', 'Session charge')
}

/** The usage lines of an entry in the list. */
export function entryUsageLines(entry: BillingEntry, locale: ResearchLocale): string[] {
  const { t, credits, tokens, duration, minutes, toolCost, peakMemory } = billingFormats(locale)
  // Starts with the separator because it is appended to a duration, as in "duration · Billed
  // minutes".
  const billed = ` · ${t('计费', '計費', 'Billed')} ${minutes(entry.billed_minutes)}`

  if (isResearchRun(entry.category)) {
    const runtime = duration(entry.runtime_ms ?? entry.online_ms) + billed
    if (!isTuningEntry(entry)) {
      return [
        t('运行时长：', '執行時間：', 'Runtime: ') + runtime,
        t('内存峰值：', '記憶體峰值：', 'Peak memory: ') + peakMemory(entry),
      ]
    }
    // The list does not count `children`, so an unknown total is a dash: "3 / —".
    const progress = `${entry.completed_child_count ?? 0} / ${entry.child_count ?? '—'}`
    return [
      `${t('候选：', '候選：', 'Candidates: ')}${progress} ${t('组已结算', '組已結算', 'settled')}`,
      t('总运行时长：', '總執行時間：', 'Total runtime: ') + runtime,
    ]
  }

  // This test needs the sandbox kind together with a minute policy or strategy; the category alone
  // is not enough here.
  if (isMinuteBilledSandbox(entry)) {
    // Label and clock are chosen together, so active time is never shown under the online label.
    const time = isActiveMinutePolicy(entry.minute_billing_policy)
      ? t('实际使用时长：', '實際使用時間：', 'Actual usage time: ') + duration(entry.active_ms)
      : t('在线时长：', '連線時間：', 'Online time: ') + duration(entry.online_ms)
    return [time + billed]
  }

  const requests = `${countText(entry.request_count)} ${t('轮', '輪', plural(entry.request_count, 'call'))}`
  const input = `${t('输入', '輸入', 'Input')} ${tokens(inputTokensWithCache(entry.usage))}`
  const output = `${t('输出', '輸出', 'Output')} ${tokens(entry.usage?.output)}`
  // Model lines are always present. The search line disappears when `hasNoSearchCost` holds, and
  // the fetch line follows the same `showsFetchLine` test as the drawer.
  return shown([
    `${t('模型：', '模型：', 'Model: ')}${usageModelLabel(entry)} · ${requests}`,
    `${t('模型消耗：', '模型消耗：', 'Model cost: ')}${input} · ${output} · ${credits(entry.model_amount)}`,
    !hasNoSearchCost(entry) &&
      t('联网搜索：', '網路搜尋：', 'Web search: ') + toolCost(entry.search_count, entry.search_amount),
    showsFetchLine(entry) &&
      t('网页读取：', '網頁讀取：', 'Web fetch: ') + toolCost(entry.fetch_count, entry.fetch_amount),
  ])
}
