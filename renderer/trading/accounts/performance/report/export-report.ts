/*
 * Runs one report export at a time: it opens the preview window, downloads the HTML, then writes
 * it there or closes the window when nothing came.
 */
import { readonly, ref } from 'vue'
import type { CurvePeriod } from '@/renderer/trading/api/live-trading/records'
import type { RealAccount } from '@/renderer/trading/api/real-account'
import { reportFailure } from '@/renderer/trading/shared/report-failure'
import { toast } from '@/renderer/ui/overlays/toast'
import { downloadReportHtml, EXPORT_FAILED } from './download-report'
import { openReportWindow, showReport } from './report-window'

// An export outlives the tab that started it, as its window does.
const exporting = ref(false)
export const isExporting = readonly(exporting)

export async function exportPerformanceReport(
  account: RealAccount,
  period: CurvePeriod,
  keyword: string,
): Promise<void> {
  if (exporting.value) return
  // Opened before the first await, while the user's action still counts: after the download a
  // popup blocker could refuse it.
  const preview = openReportWindow()
  if (!preview) return void toast.warning('报告预览窗口被拦截，请允许打开新窗口后重试')
  exporting.value = true
  try {
    const html = await downloadReportHtml(account.realAccountId, period, keyword)
    // Empty HTML means there is no report. A window closed during the download is skipped without
    // a message.
    if (!html) {
      preview.close()
      toast.warning('暂无可导出的账户绩效数据')
    } else if (!preview.closed)
      showReport(preview, html, `账户绩效报告_${account.accountCode || account.realAccountId}`)
  } catch (error) {
    preview.close()
    reportFailure(error, EXPORT_FAILED)
  } finally {
    exporting.value = false
  }
}
