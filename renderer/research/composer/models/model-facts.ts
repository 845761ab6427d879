/*
 * Builds the label and value lines that describe a model, limits first and prices after them. A
 * display price is multiplied by an optional factor, then by the model's compute rate, and
 * formatted as Credits for the locale. A time-of-use schedule turns the single price section into
 * peak, off-peak and notes sections, and long-context pricing appends one more. Texts go through
 * the translate function in the order Simplified Chinese, Traditional Chinese, English.
 */
import { formatLocaleCredits } from '@/renderer/research/foundation/amounts/credits'
import { multiplyDecimal } from '@/renderer/research/foundation/amounts/exact-decimal'
import { formatTokenCountLocalized } from '@/renderer/research/foundation/formats'
import type { Translate } from '@/renderer/research/foundation/i18n'
import type {
  ModelInfo,
  ModelPricing,
  TimeOfUsePricing,
  TokenPrices,
} from '@/renderer/research/foundation/records/user'

type FactLine = [label: string, value: string]

export interface FactSection {
  title?: string
  lines: FactLine[]
  notes?: string[]
}

/**
 * Position 0 is Monday, because schedules number the weekdays from 1 to 7 and the lookup subtracts
 * one.
 */
const WEEKDAY_LABELS: Record<string, readonly string[]> = {
  'zh-CN': ['周一', '周二', '周三', '周四', '周五', '周六', '周日'],
  'zh-TW': ['週一', '週二', '週三', '週四', '週五', '週六', '週日'],
  en: ['Mon', 'Tue', 'Wed', 'Thu', 'Fri', 'Sat', 'Sun'],
}

function peakScheduleText(schedule: TimeOfUsePricing | null | undefined, locale: string, t: Translate): string {
  if (!schedule) return ''
  const separator = t('、', '、', ', ')
  const names = WEEKDAY_LABELS[locale] ?? WEEKDAY_LABELS['zh-CN']
  // Filtering the fixed list sorts the days and drops duplicates and numbers out of range. For
  // example, [5, 1, 1, 9] becomes [1, 5]; its key "15" has no entry in the ranges below, so the
  // days are listed as "Mon, Fri". A missing list gives the key "", which reads as no weekdays
  // configured.
  const days = [1, 2, 3, 4, 5, 6, 7].filter((day) => schedule.peak_weekdays?.includes(day))
  const ranges: Record<string, string | undefined> = {
    '': t('未配置日期', '未設定日期', 'No weekdays configured'),
    '12345': t('周一至周五', '週一至週五', 'Mon–Fri'),
    '1234567': t('每天', '每天', 'Every day'),
  }
  // An empty or missing list joins to "", which lets the fallback text below take over.
  const windows = (schedule.peak_windows ?? []).map(({ start, end }) => `${start}–${end}`).join(separator)
  return [
    ranges[days.join('')] ?? days.map((day) => names[day - 1]).join(separator),
    windows || t('未配置时段', '未設定時段', 'No time windows configured'),
  ].join(' ')
}

const tokenText = (count: number | undefined, locale: string, t: Translate) =>
  formatTokenCountLocalized(count, locale, t('未配置', '未設定', 'Not configured'))

/** Formats a display price, optionally multiplied first, as Credits. */
type Credits = (price: unknown, multiplier?: unknown) => string

interface Multipliers {
  input_multiplier?: unknown
  output_multiplier?: unknown
}

/**
 * Neutral factors, so that ordinary prices can go through the same line builders as long-context
 * prices.
 */
const FLAT: Multipliers = { input_multiplier: 1, output_multiplier: 1 }

/**
 * Returns two builders that share the cache-write label and billing rule. One takes the prices of
 * a peak or off-peak period, the other reads the prices on the pricing record itself and applies
 * factors to them.
 */
function priceLines(pricing: ModelPricing, credits: Credits, t: Translate) {
  const cacheWrite = t('缓存写：', '快取寫入：', 'Cache write: ')
  // Either the text to show in place of a price or false, so that "included || price" picks the
  // right one.
  const included = pricing.cache_write_billing === 'included' && t('不单独计费', '不另行計費', 'Included')

  // The input factor also scales cache reads; only output has a factor of its own.
  const tokens = (prices: TokenPrices | undefined, factors: Multipliers): FactLine[] => [
    [t('输入：', '輸入：', 'Input: '), credits(prices?.input, factors.input_multiplier)],
    [t('输出：', '輸出：', 'Output: '), credits(prices?.output, factors.output_multiplier)],
    [t('缓存命中：', '快取讀取：', 'Cache read: '), credits(prices?.cache_read, factors.input_multiplier)],
  ]

  return {
    // A period's cache write is shown at that period's input price, and the label says so.
    period: (prices: TokenPrices | undefined): FactLine[] => [
      ...tokens(prices, FLAT),
      [cacheWrite, included || credits(prices?.input, 1) + t('（同输入价）', '（同輸入價）', ' (same as input)')],
    ],
    flat(factors: Multipliers): FactLine[] {
      const write = credits(pricing.cache_write, factors.input_multiplier)
      // The loose comparison catches both null and undefined, while a one-hour price of 0 still
      // gets its own line. With a one-hour price present, the ordinary write price is labelled as
      // the five-minute one.
      if (pricing.cache_write_1h == null) return [...tokens(pricing, factors), [cacheWrite, included || write]]
      return [
        ...tokens(pricing, factors),
        [t('缓存写（5 分钟）：', '快取寫入（5 分鐘）：', 'Cache write (5 min): '), write],
        [
          t('缓存写（1 小时）：', '快取寫入（1 小時）：', 'Cache write (1 hour): '),
          credits(pricing.cache_write_1h, factors.input_multiplier),
        ],
      ]
    },
  }
}

function scheduleNotes(schedule: TimeOfUsePricing, locale: string, t: Translate): string[] {
  const { timezone = '', basis } = schedule
  // Only Simplified Chinese readers get the everyday name of this zone; other combinations show
  // the zone identifier as it came.
  const zone = locale === 'zh-CN' && timezone === 'Asia/Shanghai' ? '北京时间' : timezone
  return [
    `${t('高峰时段：', '尖峰時段：', 'Peak hours: ')}${zone} ${peakScheduleText(schedule, locale, t)}${t('；', '；', '; ')}` +
      t('其余时段为低峰', '其餘時段為離峰', 'all other times are off-peak'),
    basis === 'request_completed'
      ? t(
          '价格档位以每次请求完成时间为准',
          '價格級別以每次請求完成時間為準',
          'Tier is based on when each request completes',
        )
      : `${t('价格档位依据', '價格級別依據', 'Tier basis')}: ${basis ?? '—'}`,
  ]
}

function thresholdRelation(isInclusive: boolean | null | undefined, t: Translate): string {
  // Without knowing whether the threshold itself counts, the text uses a plain word instead of
  // claiming "≥" or ">".
  if (isInclusive == null) return t('阈值', '門檻', 'Threshold')
  return isInclusive ? '≥' : '>'
}

function longContextTexts(pricing: ModelPricing, locale: string, t: Translate): { title: string; note: string } {
  // The caller must have checked that long-context pricing exists, as the assertion does not test
  // it.
  const { input_threshold, threshold_inclusive, input_multiplier, output_multiplier } = pricing.long_context!
  const threshold = `${thresholdRelation(threshold_inclusive, t)} ${tokenText(input_threshold, locale, t)}`
  // Cache writes that are not billed separately have no multiplier to announce, so the note then
  // mentions reads only.
  const cache =
    pricing.cache_write_billing === 'included' ? t('读取', '讀取', 'read') : t('读取/写入', '讀取/寫入', 'read/write')
  return {
    title: t(
      `长上下文算力单价 / 100 万 tokens（输入 ${threshold} tokens，已含平台服务费）`,
      `長上下文算力單價 / 100 萬 tokens（輸入 ${threshold} tokens，已含平台服務費）`,
      `Long-context Credits / 1M tokens (input ${threshold} tokens, platform fee included)`,
    ),
    note:
      `${t('倍率：', '倍率：', 'Multipliers: ')}${t('输入与缓存', '輸入與快取', 'Input and cache ')}${cache}` +
      ` ×${input_multiplier ?? '—'}${t('；', '；', '; ')}${t('输出', '輸出', 'output')} ×${output_multiplier ?? '—'}`,
  }
}

function priceSections(model: ModelInfo, locale: string, t: Translate): FactSection[] {
  const { display_pricing: pricing, display_price_to_compute: rate } = model
  // Kept apart from the prices because it is shown even when they are unavailable. It goes at the
  // end of the ordinary price section, or beside the schedule notes when there are two periods.
  const ttl: FactLine[] =
    pricing?.cache_write_ttl === '30m'
      ? [[t('缓存写有效期：', '快取寫入有效期：', 'Cache write TTL: '), `30 ${t('分钟', '分鐘', 'minutes')}`]]
      : []
  // A missing or blank rate makes every price impossible to convert. A rate of 0 is not blank and
  // passes.
  if (!pricing || String(rate ?? '').trim() === '') {
    return [{ title: t('算力单价暂不可用', '算力單價暫不可用', 'Credits rate unavailable'), lines: ttl }]
  }

  // The factor comes before the rate: a price of 2 with a multiplier of 1.5 and a rate of 10
  // becomes 3, then 30.
  const credits: Credits = (price, multiplier) =>
    formatLocaleCredits(multiplyDecimal(multiplyDecimal(price, multiplier), rate), locale)
  const lines = priceLines(pricing, credits, t)
  const { time_of_use: schedule, long_context: long } = pricing
  const sections: FactSection[] = schedule
    ? [
        {
          title: t(
            '高峰算力单价 / 100 万 tokens（已含平台服务费）',
            '尖峰算力單價 / 100 萬 tokens（已含平台服務費）',
            'Peak Credits / 1M tokens (platform fee included)',
          ),
          lines: lines.period(schedule.peak),
        },
        {
          title: t(
            '低峰算力单价 / 100 万 tokens（已含平台服务费）',
            '離峰算力單價 / 100 萬 tokens（已含平台服務費）',
            'Off-peak Credits / 1M tokens (platform fee included)',
          ),
          lines: lines.period(schedule.off_peak),
        },
        { notes: scheduleNotes(schedule, locale, t), lines: ttl },
      ]
    : [
        {
          title: t(
            '算力单价 / 100 万 tokens（已含平台服务费）',
            '算力單價 / 100 萬 tokens（已含平台服務費）',
            'Credits / 1M tokens (platform fee included)',
          ),
          lines: [...lines.flat(FLAT), ...ttl],
        },
      ]
  // This section multiplies the base prices on the pricing record, not the peak or off-peak ones,
  // even when a schedule exists.
  if (!long) return sections
  const { title, note } = longContextTexts(pricing, locale, t)
  return [...sections, { title, notes: [note], lines: lines.flat(long) }]
}

/** A model's limits and prices, top to bottom. */
export function modelFacts(model: ModelInfo, locale: string, t: Translate): FactSection[] {
  const output =
    model.output_limit_kind === 'context_budget'
      ? t('最大输出（上下文预算上限）：', '最大輸出（上下文預算上限）：', 'Maximum output (context budget limit): ')
      : t('最大输出：', '最大輸出：', 'Maximum output: ')
  // Only "image" makes a model multimodal here; a missing list or one with other entries reads as
  // text.
  const modality = model.input_modalities?.includes('image')
    ? t('多模态', '多模態', 'Multimodal')
    : t('文本', '文字', 'Text')
  const limits: FactLine[] = [
    [t('上下文：', '上下文：', 'Context: '), `${tokenText(model.context_window, locale, t)} tokens`],
    [output, `${tokenText(model.max_output_tokens, locale, t)} tokens`],
    [t('能力：', '能力：', 'Modality: '), modality],
  ]
  return [{ lines: limits }, ...priceSections(model, locale, t)]
}
