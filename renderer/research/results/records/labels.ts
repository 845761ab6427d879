/*
 * Puts run statuses, position sides and trade directions into words for a locale, and gives trades
 * a tone. Statuses and sides are looked up in tables of three texts. Trades are reduced to compact
 * tokens and matched by futures or cash rules, depending on the market. What matches nothing keeps
 * its own wording, though a trade may still get a tone from the wider direction patterns.
 */
import { ownEntry, scalarText } from '@/renderer/utils/values'
import { asRecord, firstPresent, isBlank } from './readers'
import { displayText, MISSING, textForLocale, type TextTriple, type Tone } from './text'

const RUN_STATUS_LABELS: Record<string, TextTriple> = {
  queued: ['排队中', '排隊中', 'Queued'],
  pending: ['等待中', '等待中', 'Pending'],
  running: ['执行中', '執行中', 'Running'],
  authorizing: ['授权中', '授權中', 'Authorizing'],
  succeeded: ['已完成', '已完成', 'Completed'],
  failed: ['失败', '失敗', 'Failed'],
  cancelled: ['已取消', '已取消', 'Cancelled'],
  canceled: ['已取消', '已取消', 'Cancelled'],
  cancelling: ['正在取消', '正在取消', 'Cancelling'],
  validating: ['验证中', '驗證中', 'Validating'],
}

export function runStatusLabel(status: unknown, locale = 'zh-CN'): string {
  // This text is the same in every locale.
  if (isBlank(status)) return '未知'
  // Names that objects inherit, such as 'constructor', find no label and are shown as they came.
  const label = ownEntry(RUN_STATUS_LABELS, String(status).toLowerCase())
  return label ? textForLocale(label, locale) : String(status)
}

const POSITION_SIDES: [words: string[], label: TextTriple][] = [
  [
    ['long', '多', '多头', 'long_position'],
    ['多头', '多頭', 'Long'],
  ],
  [
    ['short', '空', '空头', 'short_position'],
    ['空头', '空頭', 'Short'],
  ],
  [
    ['mixed', '多空'],
    ['多空', '多空', 'Mixed'],
  ],
]

export function positionSideLabel(value: unknown, locale = 'zh-CN'): string {
  // Null becomes the word 'null', which is in no list, so `displayText` still sees the original
  // value and shows the dash.
  const word = String(value).trim().toLowerCase()
  const side = POSITION_SIDES.find(([words]) => words.includes(word))
  return side ? textForLocale(side[1], locale) : displayText(value)
}

/**
 * Case and separators go, so 'Sell_Close' becomes 'sellclose' and 'long_position' becomes
 * 'longposition'. The patterns below must be written in that form.
 */
const sideToken = (value: unknown) => (typeof value === 'string' ? value.toLowerCase().replace(/[\s_-]+/g, '') : '')

const DIRECTION_KEYS = ['direction', 'side', 'action', 'offset']
/**
 * Anchored to the whole token, unlike the looser patterns in `futuresSide` and `cashSide`.
 * Traditional characters count here, so '賣出' gets a negative tone even though `cashSide` does not
 * know it.
 */
const BUYING_DIRECTION = /^(buy|purchase|long|longposition|[买買][入进進开開平]?|多[头頭]?)$/
const SELLING_DIRECTION = /^(sell|sale|short|shortposition|[卖賣][出开開平]?|空[头頭]?)$/

function tradeDirectionTone(trade: unknown): Tone | undefined {
  const direction = sideToken(firstPresent(trade, DIRECTION_KEYS))
  if (BUYING_DIRECTION.test(direction)) return 'positive'
  return SELLING_DIRECTION.test(direction) ? 'negative' : undefined
}

const rawTradeSide = (trade: unknown): string => scalarText(firstPresent(trade, DIRECTION_KEYS)) || MISSING

export const BUY_LABEL: TextTriple = ['买入', '買入', 'Buy']
export const SELL_LABEL: TextTriple = ['卖出', '賣出', 'Sell']

type Side = [label: TextTriple, tone: Tone]

function futuresSide(trade: unknown): Side | undefined {
  // The two lookups try different keys first, because the effect and the verb may sit in separate
  // fields or share one. With only side 'Sell_Close', the effect is empty and the verb supplies
  // both selling and closing.
  const effect = sideToken(firstPresent(trade, ['offset', 'position_effect', 'open_close']))
  const verb = sideToken(firstPresent(trade, ['side', 'action', 'direction']))
  const opening = /^open|^开仓?$/.test(effect) || /open|开仓|开$/.test(verb)
  const closing = /^close|^closing$|^平[仓今昨]?$/.test(effect) || /close|平仓|平$/.test(verb)
  const buying = /buy|买|^long$/.test(verb)
  const selling = /sell|卖|^short$/.test(verb)
  // Opening is tested before closing, so it wins when the fields disagree. A bare 'sell' is
  // neither, and the caller falls back to the raw text.
  if (buying && opening) return [['买开', '買開', 'Buy to open'], 'positive']
  if (selling && opening) return [['卖开', '賣開', 'Sell to open'], 'negative']
  if (selling && closing) return [['卖平', '賣平', 'Sell to close'], 'negative']
  if (buying && closing) return [['买平', '買平', 'Buy to close'], 'positive']
  return undefined
}

function cashSide(trade: unknown): Side | undefined {
  // `offset` comes last, so a stock trade with side 'BUY' and offset 'close' is still a buy.
  const side = sideToken(firstPresent(trade, ['side', 'action', 'direction', 'offset']))
  if (/buy|买|^(long|purchase)$/.test(side)) return [BUY_LABEL, 'positive']
  return /sell|卖|^(short|sale)$/.test(side) ? [SELL_LABEL, 'negative'] : undefined
}

export function tradeSideLabel(trade: unknown, market?: string, locale = 'zh-CN'): { label: string; tone?: Tone } {
  // The trade's own market counts only when the caller passes none.
  const isFutures = ['future', 'futures', '期货'].includes(sideToken(market ?? asRecord(trade).market))
  const side = isFutures ? futuresSide(trade) : cashSide(trade)
  if (side) return { label: textForLocale(side[0], locale), tone: side[1] }
  const tone = tradeDirectionTone(trade)
  return { label: rawTradeSide(trade), ...(tone && { tone }) }
}

export const tradeSideText = (trade: unknown, market?: string, locale?: string): string =>
  tradeSideLabel(trade, market, locale).label
