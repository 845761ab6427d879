/*
 * Sorts prompt cards into groups by type, splits the research types by market as well, and
 * arranges the groups into rows. `cardRows` does the grouping, and the other functions answer
 * questions about its result: the label of a group, the card that starts on top and the number of
 * columns. They share no state and depend on their arguments and the constant tables alone. Cards
 * of type `trading` have a label but appear in neither type list, so `cardRows` leaves them out.
 */
import { MARKET_ORDER, type ResearchMarket } from '@/renderer/research/foundation/markets'
import type { TextTriple } from '@/renderer/research/foundation/messages/locale'
import type { PromptCard } from '@/renderer/research/foundation/records/prompt-card'

export type CardType = PromptCard['type']

export interface CardGroup {
  type: CardType
  market?: ResearchMarket
  cards: PromptCard[]
}

const RESEARCH_TYPES = ['factor', 'strategy'] as const
const TOOL_TYPES = ['data_query', 'websearch', 'fetch', 'schedule', 'llmwiki'] as const

const TYPE_LABELS: Record<CardType, TextTriple> = {
  data_query: ['数据查询', '行情查詢', 'Market data'],
  websearch: ['Web 搜索', '網頁搜尋', 'Web search'],
  factor: ['因子生成', '因子建立', 'Factor building'],
  strategy: ['策略生成', '策略建立', 'Strategy building'],
  fetch: ['网页读取', '網頁擷取', 'Web fetch'],
  schedule: ['定时任务', '排程任務', 'Scheduled tasks'],
  llmwiki: ['LLM Wiki', 'LLM Wiki', 'LLM Wiki'],
  trading: ['交易', '交易', 'Trading'],
}

const MARKET_LABELS: Partial<Record<CardType, Record<ResearchMarket, TextTriple>>> = {
  factor: {
    stock: ['股票因子', '股票因子', 'Stock factors'],
    etf: ['ETF因子', 'ETF因子', 'ETF factors'],
    future: ['期货因子', '期貨因子', 'Futures factors'],
    hk: ['港股因子', '港股因子', 'H.K. stock factors'],
    us: ['美股因子', '美股因子', 'US stock factors'],
  },
  strategy: {
    stock: ['股票策略', '股票策略', 'Stock strategies'],
    etf: ['ETF策略', 'ETF策略', 'ETF strategies'],
    future: ['期货策略', '期貨策略', 'Futures strategies'],
    hk: ['港股策略', '港股策略', 'H.K. stock strategies'],
    us: ['美股策略', '美股策略', 'US stock strategies'],
  },
}

/**
 * Only factors and strategies have labels per market, so `fetch` with `us` falls back to "Web
 * fetch", as does any type without a market.
 */
export const categoryLabel = (type: CardType, market?: ResearchMarket): TextTriple =>
  (market && MARKET_LABELS[type]?.[market]) ?? TYPE_LABELS[type]

/** A research row and a tools row when any card names a market; otherwise one row. */
export function cardRows(cards: readonly PromptCard[]): { rows: CardGroup[][]; hasMarkets: boolean } {
  const ofType = (wanted: CardType) => cards.filter(({ type }) => type === wanted)
  // An empty or null market on a card counts as undefined, so such cards land in the group without
  // a market.
  const ofMarket = (type: CardType, market?: ResearchMarket): CardGroup => ({
    type,
    market,
    cards: ofType(type).filter((card) => (card.market || undefined) === market),
  })
  const filled = (groups: CardGroup[]) => groups.filter((group) => group.cards.length > 0)

  const research = filled([
    ...RESEARCH_TYPES.flatMap((type) => MARKET_ORDER.map((market) => ofMarket(type, market))),
    ...RESEARCH_TYPES.map((type) => ofMarket(type)),
  ])
  const tools = filled(TOOL_TYPES.map((type) => ({ type, cards: ofType(type) })))
  const hasMarkets = research.some(({ market }) => market)
  // Stock factors and a web search give two rows; factors without a market and a web search share
  // one.
  const rows = hasMarkets ? [research, tools] : [[...research, ...tools]]
  return { rows: rows.filter((row) => row.length > 0), hasMarkets }
}

/** Which card lies on top at first: stable for one draft, different between drafts (32-bit FNV-1a). */
export function startIndex(
  draftKey: string,
  { type, market, cards }: Omit<CardGroup, 'cards'> & { cards: readonly unknown[] },
): number {
  const seed = [draftKey, type, ...(market ? [market] : [])].join(':')
  let hash = 2166136261
  // `Math.imul` keeps the exact low 32 bits, which a plain product would round away above 2^53.
  for (let at = 0; at < seed.length; at++) hash = Math.imul(hash ^ seed.charCodeAt(at), 16777619)
  // The hash may be negative as a signed number, and so would its remainder be; `>>> 0` makes it
  // unsigned. An empty `cards` gives NaN.
  return (hash >>> 0) % cards.length
}

/** Columns that spread the stacks evenly over as few lines as possible. */
export const evenColumns = (stacks: number, fitting: number): number =>
  Math.ceil(stacks / Math.ceil(stacks / Math.max(1, fitting)))
