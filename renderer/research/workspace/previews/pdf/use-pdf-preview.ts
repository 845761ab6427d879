/*
 * Loads the bytes of a PDF together with the viewer code, keeps at most one open view, and mirrors
 * its page, scale and match count into reactive state. A new path or revision starts a load, which
 * replaces the old view through close. The commands do nothing while there is no view.
 */
import { clamp, useResizeObserver } from '@vueuse/core'
import { onScopeDispose, reactive, watch, type Ref } from 'vue'
import { workspaceApi } from '@/renderer/research/foundation/endpoints/workspace-api'
import { useI18n } from '@/renderer/research/foundation/i18n'
import type { ReadingPlace } from '../reading-place'
import { DisplayError, usePreviewLoad } from '../use-preview-load'
import type { PdfView, PdfViewListeners } from './pdf-view'

const ZOOM_STEP = 0.1
const MIN_SCALE = 0.2
const MAX_SCALE = 4

const unopened = () => ({ pageCount: 0, page: 1, scale: 1, fitsWidth: true, matches: '' })

export function usePdfPreview(
  props: { path: string; revision: number; place: ReadingPlace },
  area: Readonly<Ref<HTMLDivElement | null>>,
) {
  const { t } = useI18n()
  const { loading, error, run } = usePreviewLoad()
  const state = reactive(unopened())
  let view: PdfView | undefined

  function close(): void {
    view?.destroy()
    view = undefined
    Object.assign(state, unopened())
  }

  const displayMessage = (failure: unknown) =>
    failure instanceof Error && failure.name === 'PasswordException'
      ? t(
          '此 PDF 已加密，暂不支持输入密码预览。',
          '此 PDF 已加密，目前不支援輸入密碼預覽。',
          'This PDF is encrypted. Password-protected previews are not supported.',
        )
      : t(
          '无法显示此 PDF 文件，请重试预览。',
          '無法顯示此 PDF 檔案，請重試預覽。',
          'This PDF could not be displayed. Retry the preview.',
        )

  const load = () =>
    run(async (signal) => {
      // Outside the try, so that a failed download keeps its own error and is not reported as a
      // PDF that cannot be displayed.
      const [code, bytes] = await Promise.all([import('./pdf-view'), workspaceApi.pdf(props.path, signal)])
      try {
        const library = await code.loadPdfViewer()
        if (signal.aborted || !area.value) return
        const { place } = props
        // Read before the new view exists, because its onPage overwrites the stored page.
        const page = place.pdfPage
        close()
        const listeners: PdfViewListeners = {
          onScale: (scale, fitsWidth) => Object.assign(state, { scale, fitsWidth }),
          onPage(shown) {
            state.page = shown
            place.pdfPage = shown
          },
          onMatches: (current, total) => (state.matches = `${current}/${total}`),
        }
        // Assigned before open is awaited, so that close can also destroy a view that is still
        // opening.
        view = code.createPdfView(library, area.value, bytes, listeners, page)
        state.pageCount = await view.open()
      } catch (cause) {
        // After an abort, the current view may already belong to a newer load.
        if (!signal.aborted) close()
        throw new DisplayError(displayMessage(cause), { cause })
      }
    })

  watch([() => props.path, () => props.revision], load, { immediate: true })
  useResizeObserver(area, () => view?.refit())
  onScopeDispose(close)

  return {
    loading,
    error,
    state,
    load,
    goToPage(page: number): void {
      // In a document of 12 pages, 2.7 goes to page 2, 99 to page 12 and 0 to page 1; NaN is
      // ignored.
      if (Number.isFinite(page)) view?.goToPage(clamp(Math.trunc(page), 1, state.pageCount))
    },
    zoom: (direction: 1 | -1) => view?.zoomTo(clamp(state.scale + direction * ZOOM_STEP, MIN_SCALE, MAX_SCALE)),
    fitWidth: () => view?.fitWidth(),
    find: (query: string, backwards: boolean) => view?.find(query, backwards),
    closeFind(): void {
      view?.closeFind()
      state.matches = ''
    },
  }
}
