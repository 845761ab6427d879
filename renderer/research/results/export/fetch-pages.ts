/*
 * Reads a complete result section in pages of up to 500 rows, or fails. Each request starts at the
 * number of rows already held, and a page is added only after it has been checked against that
 * offset and against the total given by the first page. Reading by run id uses the same loop and
 * also checks that each page belongs to the requested run and field.
 */
import { strategiesApi } from '@/renderer/research/foundation/endpoints/strategies-api'
import { abortError } from '@/renderer/research/foundation/errors/api-error'
import type { BacktestResultPage, ResultRow } from '@/renderer/research/foundation/records/backtest-results'
import { toFiniteNumber } from '../records/readers'
import { pageRows, type ResultField } from '../records/rows'

const EXPORT_PAGE_SIZE = 500

const RESULT_SECTION_LABELS: Record<ResultField, string> = {
  symbol_performance: '标的收益',
  trades: '交易时间线',
  logs: '策略日志',
}

/**
 * A reason that is an Error is thrown as it is; another one, such as a string, is replaced so that
 * callers catch a proper abort error.
 */
export function throwIfCancelled(signal?: AbortSignal): void {
  if (signal?.aborted) throw signal.reason instanceof Error ? signal.reason : abortError('结果导出已取消。')
}

const wrongPageError = (field: ResultField) =>
  new Error(`${RESULT_SECTION_LABELS[field]}分页归属或位置不匹配，请重试导出。`)

/** Reads a whole section, and throws unless its pages fit together exactly: an export must not lack rows silently. */
export async function fetchAllPages(
  field: ResultField,
  signal: AbortSignal | undefined,
  readPage: (offset: number, limit: number) => Promise<BacktestResultPage>,
): Promise<ResultRow[]> {
  const label = RESULT_SECTION_LABELS[field]
  const rows: ResultRow[] = []
  let knownTotal: number | undefined
  // The first pass runs because the total is still unknown. A section with a total of 0 ends after
  // that one page.
  while (knownTotal === undefined || rows.length < knownTotal) {
    throwIfCancelled(signal)
    const offset = rows.length
    // Infinity leaves the first request at 500. With a total of 1,234 the third asks for 234, so
    // the limit never reaches past the end.
    const limit = Math.min(EXPORT_PAGE_SIZE, (knownTotal ?? Infinity) - offset)
    const page = await readPage(offset, limit)
    // Checked again because the signal may have fired while the page was loading.
    throwIfCancelled(signal)

    // A page may omit its offset, but one that it states must match the request.
    if (page.offset != null && page.offset !== offset) throw wrongPageError(field)
    const total = toFiniteNumber(page.total)
    if (total === null || !Number.isSafeInteger(total) || total < 0) throw new Error(`${label}总数无效，请重试导出。`)
    // On the first page the total is compared with itself and passes; afterwards a change means
    // that rows may have shifted between pages.
    if (total !== (knownTotal ?? total)) throw new Error(`导出期间${label}数量发生变化，请稍后重试。`)
    const mayLackStart = (page.partial === true && field !== 'symbol_performance') || page.available_from != null
    // An available_from of 0 proves that the start is there, even for a partial page. A partial
    // page that does not give it is refused, except for symbol performance.
    if (mayLackStart && page.available_from !== 0) throw new Error(`${label}结果缺少前序数据，请重试导出。`)
    const items = pageRows(page)
    // An empty page before the end would leave the offset unchanged and make the loop ask for the
    // same page endlessly.
    if (!items || (items.length === 0 && offset < total)) throw new Error(`${label}分页缺少数据，请重试导出。`)
    const end = offset + items.length
    // The comparison with the total is evaluated first, so has_more must be exactly true or false
    // as the row count demands. A missing has_more fails even on the last page.
    if (items.length > limit || end > total || page.has_more !== end < total) {
      throw new Error(`${label}分页不完整，请重试导出。`)
    }
    knownTotal = total
    rows.push(...items)
  }
  if (rows.length !== knownTotal) throw new Error(`${label}结果条数不符，请重试导出。`)
  return rows
}

export async function fetchRunSectionRows(
  runId: string | undefined,
  field: ResultField,
  signal?: AbortSignal,
): Promise<ResultRow[]> {
  if (!runId) throw new Error('回测结果尚未加载，无法读取。')
  return fetchAllPages(field, signal, async (offset, limit) => {
    const page = await strategiesApi.runResult(runId, field, offset, limit, { signal })
    // A page that does not name its run or field is refused as well, since undefined matches
    // neither.
    if (page.run_id !== runId || page.field !== field) throw wrongPageError(field)
    return page
  })
}
