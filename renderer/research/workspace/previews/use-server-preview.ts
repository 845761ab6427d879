import { shallowRef, watch } from 'vue'
import { workspaceApi } from '@/renderer/research/foundation/endpoints/workspace-api'
import { normalizeWorkspaceError } from '@/renderer/research/foundation/errors/workspace-errors'
import type { WorkspacePreview } from '@/renderer/research/foundation/records/workspace'
import { isSpreadsheet, pageSizeOf, ROWS_PER_PAGE, totalOf } from './preview-rules'
import type { ReadingPlace } from './reading-place'
import type SpreadsheetPreview from './sheet/SpreadsheetPreview.vue'
import { usePreviewLoad } from './use-preview-load'

interface Position {
  offset: number
  sheet: number
  /** Reads the file as it is now, not the revision of the preview in hand. */
  reset?: boolean
}

const START: Position = { offset: 0, sheet: 0, reset: true }

/** A preview that the service makes, a page or a sheet at a time. The old page stays until the new one arrives. */
export function useServerPreview(props: { path: string; revision: number; active: boolean; place: ReadingPlace }) {
  const { loading, error, run } = usePreviewLoad()
  /** The offset changes with the rows, so that a failed load never puts another page's number on them. */
  const shown = shallowRef<{ preview: WorkspacePreview; offset: number }>()
  const spreadsheetView = shallowRef<typeof SpreadsheetPreview>()
  let requested: Position = props.place.part ?? START

  function request({ offset, sheet, reset }: Position, signal: AbortSignal) {
    const { path, place } = props
    const current = shown.value?.preview
    return current && isSpreadsheet(current) && !reset
      ? workspaceApi.sheetPreview({ path, sheet, offset, limit: ROWS_PER_PAGE, revision: current.revision }, signal)
      : workspaceApi.preview(path, offset, pageSizeOf(current ?? place.part), sheet, signal)
  }

  /** A changed file may have lost the page or sheet, and is then shown from its start. */
  const isGone = ({ offset }: Position, preview: WorkspacePreview) => offset > 0 && offset >= totalOf(preview)
  const isSheetGone = (failure: unknown) => normalizeWorkspaceError(failure).code === 'INVALID_SHEET'

  function loadFilePreview(position: Position): void {
    requested = position
    run(async (signal) => {
      const preview = await request(position, signal).catch((failure: unknown) => {
        if (position.sheet === 0 || !isSheetGone(failure)) throw failure
      })
      signal.throwIfAborted()
      if (!preview || isGone(position, preview)) return loadFilePreview(START)
      if (isSpreadsheet(preview)) spreadsheetView.value ??= (await import('./sheet/SpreadsheetPreview.vue')).default
      signal.throwIfAborted()
      const { offset, sheet } = position
      shown.value = { preview, offset }
      props.place.part = { offset, sheet, unit: preview.unit }
    })
  }

  const reload = () => loadFilePreview({ ...requested, reset: true })
  const retry = () => loadFilePreview(requested)

  watch([() => props.path, () => props.revision], reload, { immediate: true })
  watch(
    () => props.active,
    (active) => {
      if (active && !shown.value && !loading.value) retry()
    },
  )

  return {
    loading,
    error,
    shown,
    spreadsheetView,
    reload,
    retry,
    showPage: (offset: number) => loadFilePreview({ offset, sheet: requested.sheet }),
    showSheet: (sheet: number) => loadFilePreview({ offset: 0, sheet }),
  }
}
