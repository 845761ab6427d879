/*
 * Passes the name and content that a page supplies to the file functions, which get the shell or
 * its downloads folder as well.
 */
import type { DesktopShell } from '../desktop/shell'
import { saveDownload, saveReportFile } from '../files/downloads'
import type { BridgeHandlers } from './handlers'

export function savedFileHandlers(shell: DesktopShell) {
  return {
    'save-yune-download': (_caller, name, content) => saveDownload(shell, name, content),
    'save-report-file': (_caller, name, content) => saveReportFile(shell.app.path('downloads'), name, content),
  } satisfies BridgeHandlers
}
