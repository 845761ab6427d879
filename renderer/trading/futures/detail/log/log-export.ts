/*
 * Reads a period of a strategy's log from the backend and turns it into the text and the name of a
 * file. The period runs from a local midnight to a given moment, and pages are fetched one after
 * another, each continuing from the last id of the one before. The same moment should go to
 * readPeriod and logFileName, so that the stamp in the name matches the period's end.
 */
import { numberOf } from '@/renderer/trading/api/fields'
import { firmofferApi } from '@/renderer/trading/api/futures-api'
import type { LogLine, ProductStrategy, StrategyId } from '@/renderer/trading/api/futures-records'
import { logLevel } from '@/renderer/trading/shared/log/log-level'
import { formatDateTime } from '@/renderer/ui/format'
import { LINE_END, htmlToText } from './html-to-text'

export const EXPORT_RANGES = [
  { id: 'today', text: '今天' },
  { id: '3d', text: '近三天' },
  { id: '7d', text: '近七天' },
  { id: '1m', text: '近一个月' },
] as const

export type ExportRange = (typeof EXPORT_RANGES)[number]

/**
 * Today counts as a day: on 31 March, three days start at midnight on the 29th.
 */
const DAYS_BACK = { today: 0, '3d': 2, '7d': 6 }
const PAGE_SIZE = 1000
/**
 * Caps a read at a million lines; a period that reaches the cap is reported as incomplete.
 */
const MOST_PAGES = 1000

function periodStart({ id }: ExportRange, now: Date): Date {
  const [year, month, day] = [now.getFullYear(), now.getMonth(), now.getDate()]
  // A day below 1 rolls back into the previous month: 2 March less 6 days is 24 February in 2025.
  if (id !== '1m') return new Date(year, month, day - DAYS_BACK[id])
  const lastDayOfPreviousMonth = new Date(year, month, 0).getDate()
  // Without the limit, 31 March would become 31 February and roll over into March.
  return new Date(year, month - 1, Math.min(day, lastDayOfPreviousMonth))
}

/** The period's lines, newest first. After a refused page they are incomplete. */
export async function readPeriod(productStrategyId: StrategyId, range: ExportRange, now: Date, signal: AbortSignal) {
  const query = {
    productStrategyId,
    count: PAGE_SIZE,
    startTime: formatDateTime(periodStart(range, now)),
    endTime: formatDateTime(now),
  }
  const lines: LogLine[] = []
  let lastId: number | undefined
  for (let page = 0; page < MOST_PAGES; page++) {
    const response = await firmofferApi.getFirmofferLogInfo({ ...query, lastId }, { signal })
    if (response?.code !== 0) break
    const logs = response.data?.logs ?? []
    lines.push(...logs)
    // A short page is the last. A log of exactly 1000 lines therefore takes a second, empty page
    // to be complete.
    if (logs.length < PAGE_SIZE) return { lines, isComplete: true }
    lastId = numberOf(logs.at(-1)?.id)
    // Without an id to continue from, the next request would start again at the newest lines.
    if (lastId === undefined) break
  }
  return { lines, isComplete: false }
}

function lineText({ createdAt, level, name, message, contentType }: LogLine): string {
  return `[ ${createdAt} ] -${logLevel(level).name}- ${name ?? ''} ${contentType === 1 ? htmlToText(message) : message}`
}

export const logFileText = (lines: LogLine[]) => lines.map(lineText).join(LINE_END)

export function logFileName({ strategyName, name, id }: ProductStrategy, range: ExportRange, now: Date): string {
  const stamp = formatDateTime(now).replace(/[-:]/g, '').replace(' ', '_')
  return `${strategyName || name || `strategy_${id}`}_日志_${range.text}_${stamp}.txt`
}
