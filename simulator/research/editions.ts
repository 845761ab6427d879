/*
 * Holds the fixed data by which the research editions differ: route prefix, reported capabilities,
 * homepage cards, time zone and sample wording. Routes get one edition through a ResearchContext,
 * together with the market and a way to find the requesting user. Card texts are picked by
 * position, so the locale mapping here has to agree with the order of texts in the card plans.
 */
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
  timezone: string
  /** What the demo conversations are about. */
  subjects: string[]
  /**
   * Empty for an edition whose locales lack English.
   */
  englishSubjects: string[]
  questions: string[]
  /** Code and name of the instruments in the sample files. */
  instruments: [code: string, name: string][]
}

/** What the routes of one edition share. */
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
    // The locale is ignored because this edition's cards have a single text each, at index 0.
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
    englishSubjects: [],
    timezone: 'Asia/Shanghai',
    instruments: [
      ['510300', '沪深300ETF'],
      ['510500', '中证500ETF'],
      ['510050', '上证50ETF'],
      ['159915', '创业板ETF'],
      ['588000', '科创50ETF'],
    ],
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
    // Index 1 holds the English texts and index 0 the traditional Chinese ones. A locale other
    // than "en", even an unknown one, gets index 0, which matches default_locale.
    cards: (locale) => homepageCards('zwk', locale === 'en' ? 1 : 0),
    subjects: ['恆生指數', '港股通標的', '美股大型股', '半導體', '公用事業', '能源股', '高股息組合', '中小型股'],
    questions: ['近 20 日走勢', '動量因子表現', '均線策略回測', '財報前後波動', '昨夜行情摘要', '波動率調倉試算'],
    englishSubjects: ['Hang Seng Index', 'S&P 500', 'Nasdaq 100', 'Hong Kong dividend stocks'],
    timezone: 'Asia/Hong_Kong',
    instruments: [
      ['02800', '盈富基金'],
      ['02828', '恆生中國企業'],
      ['03033', '恆生科技 ETF'],
      ['SPY', '標普 500 ETF'],
      ['QQQ', '納指 100 ETF'],
    ],
  },
]
