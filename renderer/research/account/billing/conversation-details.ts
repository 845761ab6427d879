/*
 * Turns an entry billed by model usage into the blocks of the detail drawer: a usage summary, unit
 * prices where they apply, and one record for each request item. `conversationDetails` assembles
 * the blocks; optional rows and blocks are written as `condition && value` and handed to `shown`.
 * The records come from one pass over the request items in their given order, because the number
 * of a model call depends on the calls before it. Nothing is kept between calls: the result
 * follows from the entry and the locale.
 */
import { inputTokensWithCache, type BillingUsage } from '@/renderer/research/foundation/amounts/billing'
import { formatYuanDecimal } from '@/renderer/research/foundation/amounts/credits'
import { compareDecimalText } from '@/renderer/research/foundation/amounts/exact-decimal'
import type { ResearchLocale } from '@/renderer/research/foundation/i18n'
import { shown, showsFetchLine } from '../charge-lines'
import { translatorFor } from '@/renderer/research/foundation/messages/locale'
import type { BillingEntry, BillingRequestItem } from './billing-api'
import { billingFormats, type BillingFormats } from './billing-formats'
import type { DetailFigure, DetailRecord, DetailSection } from './detail-sections'

/**
 * An item kind that is neither listed here nor 'search' is numbered as a model call, so a new
 * spelling of the fetch kind has to be added here.
 */
const FETCH_KINDS = ['fetch', 'web_fetch', 'yune_web_fetch']

export function conversationDetails(entry: BillingEntry, locale: ResearchLocale): DetailSection[] {
  const { t, credits, tokens, toolCost } = billingFormats(locale)
  const { usage } = entry
  // The price labels exist in one language, so other locales get an empty list, and the length
  // check below then leaves the whole block out.
  const prices = locale === 'zh-CN' ? toolPrices(entry) : []
  const records = requestRecords(entry.request_items ?? [], locale)
  return shown<DetailSection>([
    {
      heading: t('用量汇总', '用量彙總', 'Usage summary'),
      figures: shown<DetailFigure>([
        [t('输入（含缓存）', '輸入（含快取）', 'Input (including cache)'), tokens(inputTokensWithCache(usage))],
        [t('非缓存输入', '非快取輸入', 'Uncached input'), tokens(usage?.input)],
        [t('缓存读取', '快取讀取', 'Cache read'), tokens(usage?.cacheRead)],
        [t('缓存写入', '快取寫入', 'Cache write'), tokens(usage?.cacheWrite)],
        [t('输出', '輸出', 'Output'), tokens(usage?.output)],
        [t('模型消耗', '模型消耗', 'Model cost'), credits(entry.model_amount)],
        [t('联网搜索', '網路搜尋', 'Web search'), toolCost(entry.search_count, entry.search_amount)],
        showsFetchLine(entry) && [
          t('网页读取', '網頁讀取', 'Web fetch'),
          toolCost(entry.fetch_count, entry.fetch_amount),
        ],
      ]),
    },
    prices.length > 0 && { figures: prices },
    {
      heading: t('逐次明细', '逐次明細', 'Per-request details'),
      label: t('逐次运行明细', '逐次執行明細', 'Per-request details'),
      records,
      note: records.length > 0 ? undefined : t('暂无逐次记录', '目前沒有逐次記錄', 'No per-request records'),
    },
  ])
}

/** The prices are in yuan, so they are not shown beside another currency. */
function toolPrices({ display }: BillingEntry): DetailFigure[] {
  // Without `display` there are no prices to read, and the destructuring below would throw.
  if (!display || display.currency === 'USD') return []
  const { web_search_unit_cny: search, web_fetch_unit_cny: fetch } = display
  // A price of zero is formatted, since its comparison gives 0. A comparison that yields null or
  // undefined counts as -1 and ends as a dash.
  const each = (price: unknown) =>
    `${(compareDecimalText(price, '0') ?? -1) >= 0 ? formatYuanDecimal(price) : '—'} / 次`
  // A row is left out for an undefined price; a null price still goes through `each`.
  return shown<DetailFigure>([
    search !== undefined && ['联网搜索单价', each(search)],
    fetch !== undefined && ['网页读取单价', each(fetch)],
  ])
}

function requestRecords(items: BillingRequestItem[], locale: ResearchLocale): DetailRecord[] {
  const formats = billingFormats(locale)
  const { t, calls, credits } = formats
  // Counts model calls alone, so other items take no number: model, search, model becomes "Model
  // call 1", "Web search", "Model call 2".
  let modelCalls = 0
  return items.map((item) => {
    const record = (title: string, usage: string) => {
      // The waiver is undefined for an ordinary item; filtering it out avoids a trailing
      // separator.
      const parts = [usage, credits(item.compute), describeWaiver(item, locale)]
      return { title, lines: [parts.filter(Boolean).join(' · ')] }
    }
    if (item.kind === 'search') return record(t('联网搜索', '網路搜尋', 'Web search'), calls(item.quantity))
    // A missing kind becomes the empty text, which matches no fetch kind, and the item falls
    // through to the model calls.
    if (FETCH_KINDS.includes(item.kind ?? ''))
      return record(t('网页读取', '網頁讀取', 'Web fetch'), calls(item.quantity))
    const n = ++modelCalls
    return record(t(`第 ${n} 轮模型调用`, `第 ${n} 輪模型呼叫`, `Model call ${n}`), modelUsage(item.usage, formats))
  })
}

function modelUsage(usage: BillingUsage | null | undefined, { t, tokens, inBrackets }: BillingFormats): string {
  const shares = [
    `${t('非缓存', '非快取', 'uncached')} ${tokens(usage?.input)}`,
    `${t('缓存读取', '快取讀取', 'cache read')} ${tokens(usage?.cacheRead)}`,
    `${t('缓存写入', '快取寫入', 'cache write')} ${tokens(usage?.cacheWrite)}`,
  ]
  // The total already contains the three shares, which is why they follow it in brackets and not
  // as further amounts.
  const input = `${t('输入', '輸入', 'Input')} ${tokens(inputTokensWithCache(usage))}`
  return `${input}${inBrackets(shares.join(' · '))} · ${t('输出', '輸出', 'Output')} ${tokens(usage?.output)}`
}

/**
 * The reason is tested before the state because it gives the more precise text. An unknown reason
 * still reads as "No charge" if the state is waived or released; otherwise the result is undefined
 * and the record shows no waiver.
 */
function describeWaiver({ reason, state }: BillingRequestItem, locale: ResearchLocale): string | undefined {
  const t = translatorFor(locale)
  if (reason === 'usage_missing_waived') {
    return t(
      '请求中断，用量不完整，本次免收',
      '請求中斷，用量不完整，本次免收',
      'Request interrupted; usage incomplete, no charge',
    )
  }
  if (reason === 'search_failed_waived')
    return t('搜索失败，本次免收', '搜尋失敗，本次免收', 'Search failed; no charge')
  if (reason === 'fetch_failed_waived') {
    return t('网页读取失败，本次免收', '網頁讀取失敗，本次免收', 'Fetch failed; no charge')
  }
  return state === 'waived' || state === 'released' ? t('本次免收', '本次免收', 'No charge') : undefined
}
