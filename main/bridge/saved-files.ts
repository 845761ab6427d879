import type { DesktopShell } from '../desktop/shell'
import { notifyDownloadSaved, saveDownloadExclusive, saveReportFile } from '../files/downloads'
import type { BridgeHandlers } from './handlers'

export function savedFileHandlers(shell: DesktopShell) {
  const downloads = () => shell.app.path('downloads')
  return {
    async 'save-yune-download'(_caller, name, content) {
      const saved = await saveDownloadExclusive(downloads(), name, content)
      notifyDownloadSaved(shell, saved.filePath)
      return saved
    },
    'save-report-file': (_caller, name, content) => saveReportFile(downloads(), name, content),
  } satisfies BridgeHandlers
}
