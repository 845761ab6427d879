/*
 * Supplies the prompt cards of the guest screen from constants, picked by edition and, for one
 * edition, by language. The default list is already in its final form, while the other list holds
 * both languages and is flattened to one on request.
 */
import type { PromptCard } from '@/renderer/research/foundation/records/prompt-card'
import { ZWK_GUEST_PROMPT_CARDS } from './zwk-guest-cards'

/**
 * Simplified Chinese only. Some ids also occur in the zwk list with other content:
 * strategy-trend-risk-rules is a stock card here and a Hong Kong card there, so an id alone does
 * not identify the text.
 */
const DEFAULT_PROMPT_CARDS: readonly PromptCard[] = [
  {
    id: 'market-maotai-20d',
    type: 'data_query',
    title: '茅台近 20 日行情',
    description: '查看贵州茅台近期价格、成交量与涨跌幅。',
  },
  {
    id: 'search-finance-news-24h',
    type: 'websearch',
    title: '过去 24 小时财经新闻',
    description: '汇总值得关注的市场与宏观财经动态。',
  },
  {
    id: 'factor-moving-average-5-20',
    type: 'factor',
    market: 'stock',
    title: 'A 股 5 / 20 日均线差',
    description: '用收盘价的 5 日简单均线减去 20 日简单均线。',
  },
  {
    id: 'factor-futures-term-spread',
    type: 'factor',
    market: 'future',
    title: '期货近远月价差',
    description: '计算同一合约品种近月与远月合约的价格差。',
  },
  {
    id: 'strategy-trend-risk-rules',
    type: 'strategy',
    market: 'stock',
    title: '贵州茅台趋势跟踪回测',
    description: '用双均线跟踪趋势，按 20 日波动率调仓。',
  },
  {
    id: 'strategy-futures-trend-risk-rules',
    type: 'strategy',
    market: 'future',
    title: '股指期货趋势跟踪回测',
    description: '用双均线跟踪趋势，并按波动率控制期货仓位。',
  },
  {
    id: 'fetch-sse-overview',
    type: 'fetch',
    title: '读取上交所官网简介',
    description: '提取上交所的主要职责和面向投资者的服务入口。',
  },
  {
    id: 'schedule-a-share-morning-recap',
    type: 'schedule',
    title: '开盘前市场小结',
    description: '工作日早上在 Yune 查看 A 股前一交易日的表现。',
  },
  {
    id: 'llmwiki-save-backtest-checklist',
    type: 'llmwiki',
    title: '把回测检查清单存进 Wiki',
    description: '在个人 Yune Wiki 留下一份可复用的回测检查清单。',
  },
]

/** Built-in cards, because a guest cannot ask the service. They carry no prompt. */
export function guestPromptCards(edition: string, locale: string): readonly PromptCard[] {
  // The locale has no effect on this branch, and callers share the same array.
  if (edition !== 'zwk') return DEFAULT_PROMPT_CARDS
  // Lifts the chosen title and description to the top level and leaves copy out. Any locale but
  // en, zh-CN included, gets the zh-TW text.
  return ZWK_GUEST_PROMPT_CARDS.map(({ copy, ...card }) => ({ ...card, ...copy[locale === 'en' ? 'en' : 'zh-TW'] }))
}
