import type { FastifyRequest } from 'fastify'
import type { User } from '../users'
import { homepageCards, type PromptCard } from './homepage-cards'
import type { Market } from './market/market'

export interface Edition {
  prefix: string
  capabilities: {
    edition: string
    markets: string[]
    locales: string[]
    default_market: string
    default_locale: string
    currency: string
  }
  cards(locale: string): PromptCard[]
  /** What the conversations of a new account are about. */
  subjects: string[]
  questions: string[]
  /** What the agent says to a question that it has no script for. */
  answer(question: string): string
}

/** What the routes of one edition know of their caller. */
export interface ResearchContext {
  edition: Edition
  market: Market
  userOf(request: FastifyRequest): User
}

export const EDITIONS: Edition[] = [
  {
    prefix: '/velkoApi',
    capabilities: {
      edition: 'corvane',
      markets: ['stock', 'etf', 'future'],
      locales: ['zh-CN'],
      default_market: 'stock',
      default_locale: 'zh-CN',
      currency: 'CNY',
    },
    cards: () => homepageCards('corvane', 0),
    subjects: ['螺纹钢', '沪铜', '豆粕', '铁矿石', '原油', '沪金', '玻璃', '沪深 300 股指'],
    questions: [
      '近月基差怎么走',
      '20 日动量因子表现',
      '双均线策略回测',
      '持仓量与价格背离',
      '昨夜行情小结',
      '波动率调仓试算',
    ],
    answer: (question) => `关于“${question}”，先把范围定下来，结论才有用：

- **标的**：具体的品种、合约或股票
- **区间**：看最近几天，还是几年的规律
- **用途**：了解行情，还是要形成可以回测的规则

补充其中任意一项，我就可以取数并给出表格。`,
  },
  {
    prefix: '/zwkApi',
    capabilities: {
      edition: 'zwk',
      markets: ['hk', 'us'],
      locales: ['zh-TW', 'en'],
      default_market: 'hk',
      default_locale: 'zh-TW',
      currency: 'USD',
    },
    cards: (locale) => homepageCards('zwk', locale === 'en' ? 1 : 0),
    subjects: ['恆生指數', '港股通標的', '美股大型股', '半導體', '公用事業', '能源股', '高股息組合', '中小型股'],
    questions: ['近 20 日走勢', '動量因子表現', '均線策略回測', '財報前後波動', '昨夜行情摘要', '波動率調倉試算'],
    answer: (question) => `關於「${question}」，請先補充標的與時間範圍，我會取得資料並以表格列出結果。`,
  },
]
