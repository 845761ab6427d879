import workerUrl from 'pdfjs-dist/build/pdf.worker.min.mjs?url'

/** The bundled version, which also names its asset folder. */
export const PDF_LIBRARY_VERSION = '6.4.299'

/** Where the page's build puts an asset folder of the library ("cmaps", "standard_fonts", "wasm"). */
export const pdfLibraryAssetDirectory = (name: string) =>
  new URL(`pdf-library/${PDF_LIBRARY_VERSION}/${name}/`, document.baseURI).href

const pdfLibraryWorkerUrl = () => new URL(workerUrl, document.baseURI).href

async function loadPdfLibrary() {
  const library = await import('pdfjs-dist')
  library.GlobalWorkerOptions.workerSrc = pdfLibraryWorkerUrl()
  return library
}

export async function loadPdfViewer() {
  const library = await loadPdfLibrary()
  // The viewer reads the core from here while it loads.
  Object.assign(globalThis, { pdfjsLib: library })
  const viewer = await import('pdfjs-dist/web/pdf_viewer.mjs')
  return { ...library, ...viewer }
}
