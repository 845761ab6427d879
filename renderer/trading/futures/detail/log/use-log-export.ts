/*
 * Runs one export at a time: it reads the period, saves whatever lines came and tells the outcome
 * in a toast. The isExporting flag is shared with the view and guards against a second start.
 */
import { ref } from 'vue'
import type { ProductStrategy } from '@/renderer/trading/api/futures-records'
import { toast } from '@/renderer/ui/overlays/toast'
import { downloadInBrowser } from '@/renderer/utils/browser-download'
import { useLatest } from '@/renderer/utils/use-latest'
import { logFileName, logFileText, readPeriod, type ExportRange } from './log-export'

const FAILURE = '日志下载失败，请重试'

/** Saves a period of a strategy's log as a text file. Leaving the view cancels it. */
export function useLogExport() {
  const isExporting = ref(false)
  const latest = useLatest()

  async function save(strategy: ProductStrategy, range: ExportRange) {
    // One moment serves as the period's end and as the stamp in the file name.
    const now = new Date()
    const period = await latest((signal) => readPeriod(strategy.id, range, now, signal))
    // No period means there is nothing to report, so neither a file nor a toast follows.
    if (!period) return
    const { lines, isComplete } = period
    // No lines can mean an empty period or a refused first page; isComplete tells them apart.
    if (lines.length === 0) return isComplete ? toast.info('该时间范围内没有日志') : toast.error(FAILURE)
    downloadInBrowser(
      new Blob([logFileText(lines)], { type: 'text/plain;charset=utf-8' }),
      logFileName(strategy, range, now),
    )
    if (isComplete) toast.success(`已导出 ${lines.length} 条日志`)
    else toast.warning(`日志不完整：仅导出最近 ${lines.length} 条，更早的日志未能读取`)
  }

  async function exportLog(strategy: ProductStrategy | undefined, range: ExportRange) {
    if (isExporting.value) return
    if (!strategy?.id) return toast.warning('未选择实盘，无法下载日志')
    isExporting.value = true
    try {
      await save(strategy, range)
    } catch (error) {
      console.error(FAILURE, error)
      toast.error(FAILURE)
    }
    // Reached after a failure too, since the catch above swallows the error; otherwise no further
    // export could start.
    isExporting.value = false
  }

  return { isExporting, exportLog }
}
