/*
 * Turns one notification record into localized display strings: a heading, detail lines and the
 * charged amount. The category decides the detail lines: conversation and sandbox charges are
 * itemized from the record's own numbers, the categories in the settled table get one fixed
 * sentence, and an unlisted category gets none. Nothing is kept between calls, so the texts depend
 * on the record and the locale alone.
 */
import {
  hasNoSearchCost,
  inputTokensWithCache,
  isActiveMinutePolicy,
  nonNegativeInteger,
  usageModelLabel,
} from '@/renderer/research/foundation/amounts/billing'
import { formatLocaleCredits } from '@/renderer/research/foundation/amounts/credits'
import { formatDurationText, formatTokenCountLocalized, plural } from '@/renderer/research/foundation/formats'
import type { ResearchLocale } from '@/renderer/research/foundation/i18n'
import type { TextTriple } from '@/renderer/research/foundation/messages/locale'
import { ownEntry } from '@/renderer/utils/values'
import { countText, shown, showsFetchLine } from '../charge-lines'
import { translatorFor } from '@/renderer/research/foundation/messages/locale'
import type { NotificationItem } from './notifications-api'

const TITLES: Record<string, TextTriple> = {
  conversation: ['会话运行扣费', '對話執行扣費', 'Conversation usage charge'],
  sandbox: ['沙箱运行扣费', '沙箱執行扣費', 'Sandbox usage charge'],
  factor_analysis: ['因子分析', '因子分析', 'Factor analysis'],
  strategy_backtest: ['策略回测', '策略回測', 'Strategy backtest'],
  factor_tuning: ['因子参数调优', '因子參數調優', 'Factor parameter tuning'],
  strategy_tuning: ['策略参数调优', '策略參數調優', 'Strategy parameter tuning'],
  factor_conversion_verify: ['公式转换验证', '公式轉換驗證', 'Formula conversion validation'],
}

const TUNING_SETTLED: TextTriple = ['本批调优任务已结算', '本批調優任務已結算', 'Tuning batch settled']
const SETTLED: Record<string, TextTriple> = {
  strategy_backtest: ['策略回测任务已结算', '策略回測任務已結算', 'Strategy backtest settled'],
  factor_conversion_verify: [
    '公式与代码因子对比任务已结算',
    '公式與程式碼因子比較任務已結算',
    'Formula comparison settled',
  ],
  factor_tuning: TUNING_SETTLED,
  strategy_tuning: TUNING_SETTLED,
  factor_analysis: ['因子分析任务已结算', '因子分析任務已結算', 'Factor analysis settled'],
}

export function notificationTitle(item: NotificationItem, locale: ResearchLocale): string {
  // The lookup has to ignore inherited object members: a category named `constructor` falls
  // through to the record's own title. An empty or missing title ends as a dash.
  const title = ownEntry(TITLES, item.category)
  return title ? translatorFor(locale)(...title) : item.title || '—'
}

export function notificationLines(item: NotificationItem, locale: ResearchLocale): string[] {
  if (item.category === 'conversation') return conversationLines(item, locale)
  if (item.category === 'sandbox') return [sandboxLine(item, locale)]
  const settled = ownEntry(SETTLED, item.category)
  return settled ? [translatorFor(locale)(...settled)] : []
}

/**
 * The compute amount wins whenever it is present: with `amount_compute` 1.75 and `amount` 9 the
 * charge reads 1.75. If both are missing, the formatter gives a dash.
 */
export const notificationCharge = (item: NotificationItem, locale: ResearchLocale): string =>
  formatLocaleCredits(item.amount_compute ?? item.amount, locale)

function conversationLines(item: NotificationItem, locale: ResearchLocale): string[] {
  const t = translatorFor(locale)
  const credits = (amount: unknown) => formatLocaleCredits(amount, locale)
  const tokens = (count: number | undefined) => formatTokenCountLocalized(count, locale)
  const requests = `${countText(item.request_count)} ${t('轮', '輪', plural(item.request_count, 'request'))}`
  // Cached tokens count as input: 10,000 fresh plus 20,000 read from the cache show as 3 万 in
  // Chinese.
  const input = `${t('输入', '輸入', 'Input')} ${tokens(inputTokensWithCache(item.usage))}`
  const output = `${t('输出', '輸出', 'Output')} ${tokens(nonNegativeInteger(item.usage?.output))}`
  // The two model lines always appear. The search and fetch conditions leave `false` behind when
  // there is no cost to show, and `shown` drops it, so a search count of 0 with amount 0.000
  // yields no line.
  return shown([
    `${t('模型：', '模型：', 'Model: ')}${usageModelLabel(item)} · ${requests}`,
    `${t('模型消耗：', '模型消耗：', 'Model usage: ')}${input} · ${output} · ${credits(item.model_amount)}`,
    !hasNoSearchCost(item) &&
      `${t('联网搜索：', '網路搜尋：', 'Web search: ')}${countText(item.search_count)} · ${credits(item.search_amount)}`,
    showsFetchLine(item) &&
      `${t('网页读取：', '網頁讀取：', 'Web fetch: ')}${countText(item.fetch_count)} · ${credits(item.fetch_amount)}`,
  ])
}

function sandboxLine(item: NotificationItem, locale: ResearchLocale): string {
  const t = translatorFor(locale)
  // The billing policy decides which clock is shown. With 60,000 ms active and 9,000 ms online, an
  // active-minute policy shows 1 minute and a record without a policy shows 9 seconds.
  const time = isActiveMinutePolicy(item.minute_billing_policy)
    ? t('实际使用时长：', '實際使用時間：', 'Actual usage time: ') + formatDurationText(item.active_ms, locale)
    : t('在线时长：', '上線時長：', 'Online duration: ') + formatDurationText(item.online_ms, locale)
  const minutes = t('分钟', '分鐘', plural(item.billed_minutes, 'minute'))
  // Billed minutes are printed as received and not worked out from the duration, so 9 seconds
  // online can stand beside 3 billed minutes.
  return `${time} · ${t('计费', '計費', 'Billed')} ${countText(item.billed_minutes)} ${minutes}`
}
