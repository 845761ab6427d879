import { createApp, nextTick } from 'vue'
import { isOverseasEdition } from '@/renderer/research/foundation/edition'
import { strategiesApi } from '@/renderer/research/foundation/endpoints/strategies-api'
import { abortError, ApiError } from '@/renderer/research/foundation/errors/api-error'
import { errorCodeOf } from '@/renderer/research/foundation/errors/resolve'
import { useI18n } from '@/renderer/research/foundation/i18n'
import type { ResearchRun, StrategyBacktest } from '@/renderer/research/foundation/records/runs'
import { signInIdentityKey } from '@/renderer/research/foundation/sign-in-identity'
import { fetchRunSectionRows } from '@/renderer/research/results/export/fetch-pages'
import { resultTableRows } from '@/renderer/research/results/tables/table-rows'
import { hasCreditedDividends, readDividends, recordedDividends } from '../backtest/dividends'
import { RESULT_SECTION_TITLES } from '@/renderer/research/results/tables/section-texts'
import type { RunKind } from '../run/run-api'
import { createPdfExportHost, exportElementToPdf } from './export-pdf'
import ResearchRunReport from './ResearchRunReport.vue'

const DEFAULT_WIDTH = 1100

export interface ReportRequest {
  kind: RunKind
  runId: string
  /** A copy, so that live updates do not reach the report. */
  run: ResearchRun
  capturedAt: number
  /** The run content on screen; the report takes its width and theme. */
  panel: HTMLElement | null
  identityKey: string
  signal: AbortSignal
}

/** Reads what the panel shows only in part: the whole curve, every symbol and the dividends. */
async function completeBacktest(runId: string, run: StrategyBacktest, signal: AbortSignal) {
  // A failed backtest may have no results, and its report is still worth having.
  const unlessUnavailable = (error: unknown) => {
    const isUnavailable =
      error instanceof ApiError && error.status === 503 && errorCodeOf(error.payload) === 'LIVE_RESULT_UNAVAILABLE'
    if (run.status === 'failed' && isUnavailable) return undefined
    throw error
  }
  const [chart, symbols = [], dividends] = await Promise.all([
    strategiesApi.runChart(runId, { signal }).catch(unlessUnavailable),
    fetchRunSectionRows(runId, 'symbol_performance', signal).catch(unlessUnavailable),
    hasCreditedDividends(run) && !recordedDividends(run) ? readDividends(runId, signal) : [],
  ])
  if (chart && chart.run_id !== runId) throw new Error('回测曲线归属不一致。')
  const rows = resultTableRows('symbol_performance', symbols, run.market, useI18n().locale.value)
  return {
    run:
      dividends.length > 0 ? { ...run, account_summary: { ...run.account_summary, cash_dividends: dividends } } : run,
    chart,
    sections: { [RESULT_SECTION_TITLES.symbol_performance]: rows },
  }
}

function createReportHost(kind: RunKind, panel: HTMLElement | null) {
  const host = createPdfExportHost(panel?.getBoundingClientRect().width || DEFAULT_WIDTH, 'yune-next-root')
  Object.assign(host.style, { display: 'block', height: 'auto', minHeight: '0', overflow: 'visible' })
  const mount = host.appendChild(document.createElement('div'))
  mount.className = kind === 'factor' ? 'factor-run-export-root' : 'strategy-backtest-pdf-host'
  // The edition decides which colour means a gain.
  if (isOverseasEdition()) host.dataset.edition = 'zwk'

  const root = panel?.closest<HTMLElement>('.yune-next-root')
  if (root) {
    const style = getComputedStyle(root)
    host.style.setProperty('--yune-rem', style.getPropertyValue('--yune-rem') || '16px')
    host.style.setProperty('--yune-font-scale', style.getPropertyValue('--yune-font-scale'))
    const { theme } = root.dataset
    if (theme) {
      host.dataset.theme = theme
      mount.dataset.theme = theme
    }
  }
  return { host, mount }
}

/** A table that scrolls sideways in a narrow panel would lose its last columns on paper. */
function widenForTables(host: HTMLElement): void {
  const tableWidths = [...host.querySelectorAll('table')].map((table) => table.getBoundingClientRect().width)
  host.style.width = `${Math.ceil(Math.max(host.offsetWidth, ...tableWidths))}px`
}

/** Renders the printable report off screen and saves it as a PDF. */
export async function exportRunReport({
  kind,
  runId,
  run,
  capturedAt,
  panel,
  identityKey,
  signal,
}: ReportRequest): Promise<void> {
  function checkIdentity(): void {
    signal.throwIfAborted()
    if (signInIdentityKey() !== identityKey) throw abortError('Report identity changed')
  }

  const content = kind === 'strategy' ? await completeBacktest(runId, run, signal) : { run }
  checkIdentity()

  const { host, mount } = createReportHost(kind, panel)
  const report = createApp(ResearchRunReport, { kind, capturedAt, ...content })
  // Vue would log a render error and leave a hole in the report.
  const renderErrors: unknown[] = []
  report.config.errorHandler = (error) => renderErrors.push(error)
  try {
    report.mount(mount)
    widenForTables(host)
    await nextTick()
    checkIdentity()
    if (renderErrors.length > 0) throw renderErrors[0]
    const title = run.title || (kind === 'factor' ? '因子分析' : '策略回测')
    await exportElementToPdf(mount, `${title}-${runId.slice(0, 8)}.pdf`, { signal })
  } finally {
    report.unmount()
    host.remove()
  }
}
