/*
 * Saves one section of a backtest's results as a file. Both entry points first read every page,
 * one by run id and the other by share token, and pass the rows to the same saving step. That step
 * writes logs as plain text and the other fields as CSV. The cancel signal is handed on to the
 * reading and to the saving.
 */
import { strategiesApi } from '@/renderer/research/foundation/endpoints/strategies-api'
import type { RunBase } from '@/renderer/research/foundation/records/runs'
import { saveDownload } from '@/renderer/research/foundation/save-download'
import { runIdOf } from '../records/readers'
import type { ResultField } from '../records/rows'
import { CSV_TYPE } from './csv'
import { fetchAllPages, fetchRunSectionRows, throwIfCancelled } from './fetch-pages'
import { exportFileName, logsText, symbolPerformanceCsv, tradesCsv } from './section-files'

interface SectionExport {
  run: RunBase
  field: ResultField
  title: string
  locale?: string
  signal?: AbortSignal
}

/**
 * Both spellings of "cancelled" count. The element type is unknown so that includes accepts a
 * status of whatever type the run carries.
 */
const EXPORTABLE_STATUSES: unknown[] = ['succeeded', 'failed', 'cancelled', 'canceled']

export const isExportableRun = (run: RunBase | null | undefined): boolean =>
  runIdOf(run) !== undefined && EXPORTABLE_STATUSES.includes(run?.status)

async function saveSection(rows: unknown[], { run, field, title, locale, signal }: SectionExport): Promise<boolean> {
  // Checked before the row count, so a cancelled export throws instead of reporting an empty
  // section.
  throwIfCancelled(signal)
  if (rows.length === 0) return false
  const blob =
    field === 'logs'
      ? new Blob([logsText(rows)], { type: 'text/plain;charset=utf-8' })
      : new Blob([(field === 'trades' ? tradesCsv : symbolPerformanceCsv)(run, rows, locale)], { type: CSV_TYPE })
  await saveDownload(blob, exportFileName(title, runIdOf(run) ?? '', field === 'logs' ? 'txt' : 'csv'), { signal })
  return true
}

/** Resolves to false when the section has no rows. */
export async function exportRunSection(request: SectionExport): Promise<boolean> {
  // Refused before the first request, because a run that is still going can add rows between two
  // pages.
  if (!isExportableRun(request.run)) throw new Error('回测结束后才可导出结果。')
  return saveSection(await fetchRunSectionRows(runIdOf(request.run), request.field, request.signal), request)
}

/**
 * The token selects the data here. The run only supplies the market, which decides some columns
 * and labels, and the id in the file name.
 */
export async function exportSharedSection(request: SectionExport & { token: string }): Promise<boolean> {
  const { token, field, signal } = request
  const rows = await fetchAllPages(field, signal, (offset, limit) =>
    strategiesApi.publicShareSection(token, field, offset, limit, '', signal),
  )
  return saveSection(rows, request)
}
