import { dispose, init, registerLocale, type Chart, type Options } from 'klinecharts'
import type { ResearchLocale } from '../i18n'

// This module pulls in the chart library: import it only from lazily loaded code.

/** The chart of an element. An element that already has one keeps it, with its first options. */
export const initCandleChart = (host: HTMLElement | string, options?: Options): Chart | null =>
  init(host, { ...options, decimalFold: { format: String }, thousandsSeparator: { sign: '' } })

/** Does nothing when the element has no chart. */
export const disposeCandleChart = (target: Chart | HTMLElement | string): void => dispose(target)

export const candleChartLocale = (locale: ResearchLocale): string => (locale === 'en' ? 'en-US' : locale)

let hasZhTwTexts = false

/** The library only ships zh-CN and en-US. */
export function registerChartTextsZhTw(): void {
  if (hasZhTwTexts) return
  hasZhTwTexts = true
  registerLocale('zh-TW', {
    time: '時間',
    open: '開',
    high: '高',
    low: '低',
    close: '收',
    volume: '成交量',
    change: '漲跌幅',
    turnover: '成交額',
    second: '秒',
    minute: '分',
    hour: '時',
    day: '日',
    week: '週',
    month: '月',
    year: '年',
  })
}
