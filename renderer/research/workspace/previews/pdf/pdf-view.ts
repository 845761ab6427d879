import { loadPdfViewer, pdfLibraryAssetDirectory } from '@/renderer/utils/libraries/pdf-library'
import './pdf-pages.css'

export { loadPdfViewer }

type PdfLibrary = Awaited<ReturnType<typeof loadPdfViewer>>
type MatchEvent = { matchesCount: { current: number; total: number } }

const FIT_WIDTH = 'page-width'

export interface PdfViewListeners {
  onScale(scale: number, fitsWidth: boolean): void
  onPage(page: number): void
  onMatches(current: number, total: number): void
}

export type PdfView = ReturnType<typeof createPdfView>

/** One document in the library's viewer, without links, annotations or scripts. */
export function createPdfView(
  library: PdfLibrary,
  container: HTMLDivElement,
  bytes: ArrayBuffer,
  on: PdfViewListeners,
  firstPage = 1,
) {
  const pages = Object.assign(document.createElement('div'), { className: 'pdfViewer' })
  container.replaceChildren(pages)

  const lifetime = new AbortController()
  const eventBus = new library.EventBus()
  const linkService = new library.PDFLinkService({ eventBus, externalLinkTarget: library.LinkTarget.NONE })
  linkService.externalLinkEnabled = false
  const options = {
    container,
    viewer: pages,
    eventBus,
    linkService,
    findController: new library.PDFFindController({ eventBus, linkService }),
    annotationMode: library.AnnotationMode.DISABLE,
    annotationEditorMode: library.AnnotationEditorType.DISABLE,
    enablePermissions: true,
    enableAutoLinking: false,
    // Missing from the library's types; without it the viewer keeps its observer and listeners for good.
    abortSignal: lifetime.signal,
  }
  const viewer = new library.PDFViewer(options)
  linkService.setViewer(viewer)

  let fitsWidth = true
  function fitWidth(): void {
    fitsWidth = true
    // A closed panel has no width; it is fitted when it shows.
    if (container.clientWidth > 0 && viewer.pagesCount > 0) viewer.currentScaleValue = FIT_WIDTH
    on.onScale(viewer.currentScale, true)
  }

  const showMatches = ({ matchesCount }: MatchEvent) => on.onMatches(matchesCount.current, matchesCount.total)
  eventBus.on('pagesinit', () => {
    fitWidth()
    viewer.currentPageNumber = Math.min(firstPage, viewer.pagesCount)
  })
  eventBus.on('scalechanging', ({ scale }: { scale: number }) => on.onScale(scale, fitsWidth))
  eventBus.on('pagechanging', ({ pageNumber }: { pageNumber: number }) => on.onPage(pageNumber))
  eventBus.on('updatefindmatchescount', showMatches)
  // Stepping to the next match, or finding none, is reported only here.
  eventBus.on('updatefindcontrolstate', showMatches)

  const loadingTask = library.getDocument({
    data: new Uint8Array(bytes),
    cMapUrl: pdfLibraryAssetDirectory('cmaps'),
    cMapPacked: true,
    standardFontDataUrl: pdfLibraryAssetDirectory('standard_fonts'),
    wasmUrl: pdfLibraryAssetDirectory('wasm'),
  })

  return {
    /** Resolves with the page count. An encrypted document rejects with a "PasswordException". */
    async open(): Promise<number> {
      const pdf = await loadingTask.promise
      lifetime.signal.throwIfAborted()
      viewer.setDocument(pdf)
      linkService.setDocument(pdf)
      return pdf.numPages
    },
    fitWidth,
    refit: () => fitsWidth && fitWidth(),
    zoomTo(scale: number): void {
      fitsWidth = false
      viewer.currentScale = scale
      on.onScale(scale, false)
    },
    goToPage(page: number): void {
      viewer.currentPageNumber = page
    },
    find(query: string, findPrevious: boolean): void {
      const rules = { caseSensitive: false, entireWord: false, highlightAll: true }
      eventBus.dispatch('find', { source: viewer, type: 'again', query, findPrevious, ...rules })
    },
    closeFind: () => eventBus.dispatch('findbarclose', { source: viewer }),
    destroy(): void {
      // The library's way to let go of a document, though its types do not allow it.
      viewer.setDocument(null as never)
      lifetime.abort()
      // Nobody waits for a document that is being thrown away.
      loadingTask.destroy().catch(() => undefined)
    },
  }
}
