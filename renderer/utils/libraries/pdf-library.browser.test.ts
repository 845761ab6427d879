/*
 * Loads the real PDF library in a browser, reads a tiny document through it and checks where its
 * asset folders are looked for.
 */
import { expect, test } from 'vitest'
import { loadPdfViewer, PDF_LIBRARY_VERSION, pdfLibraryAssetDirectory } from './pdf-library'

const ONE_PAGE = `%PDF-1.4
1 0 obj<</Type/Catalog/Pages 2 0 R>>endobj
2 0 obj<</Type/Pages/Kids[3 0 R]/Count 1>>endobj
3 0 obj<</Type/Page/Parent 2 0 R/MediaBox[0 0 200 100]>>endobj
trailer<</Root 1 0 R>>`

test('the library reads a document through its worker and loads its viewer', async () => {
  const library = await loadPdfViewer()
  expect(library.version).toBe(PDF_LIBRARY_VERSION)
  const pdf = await library.getDocument({ data: new TextEncoder().encode(ONE_PAGE) }).promise
  expect(pdf.numPages).toBe(1)
  // Loading again builds a new object, but the imported modules are cached, so the class in it
  // must be the same one.
  expect((await loadPdfViewer()).PDFViewer).toBe(library.PDFViewer)
  // Several megabytes of code reach the page unbundled here.
}, 60_000)

test('asset folders resolve against the page, not the script', () => {
  const base = document.head.appendChild(document.createElement('base'))
  base.href = 'file:///opt/client/pages/index.html'
  const folder = pdfLibraryAssetDirectory('cmaps')
  // Goes before the assertion, so that a failure leaves no changed base address to later tests.
  base.remove()
  expect(folder).toBe('file:///opt/client/pages/pdf-library/6.4.299/cmaps/')
})
