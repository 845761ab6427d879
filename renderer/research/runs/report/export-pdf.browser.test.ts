/*
 * Runs the export in a real browser on small hand-written reports, with the desktop save call
 * replaced by a mock. Each test fills a fresh off-screen host, and the mock's calls show whether a
 * PDF was saved and with which bytes.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { createPdfExportHost, exportElementToPdf } from './export-pdf'

const saveYuneDownload = vi.fn(async (_name: string, _bytes: Uint8Array) => ({}))
let host: HTMLElement
let report: HTMLElement

beforeEach(() => {
  vi.stubGlobal('desktopApi', { saveYuneDownload })
  host = createPdfExportHost(1100)
  report = host.appendChild(document.createElement('div'))
})
afterEach(() => {
  host.remove()
  saveYuneDownload.mockClear()
})

// At a width of 1100 px a slice is 3632 px high, so with the border counted in the 3640 px the
// second one holds 8 px. Being lower than 200 px, it may be blank, while the first needs the red
// border to pass.
it('saves one image per slice, also when the last one holds only margin', async () => {
  report.innerHTML = '<div style="height: 3640px; border-top: 400px solid red"></div>'
  await exportElementToPdf(report, '报告')
  const [name, bytes] = saveYuneDownload.mock.calls[0]
  expect({ name, matchLength: new TextDecoder('latin1').decode(bytes).match(/\/Subtype \/Image/g)?.length }).toEqual({
    name: '报告.pdf',
    matchLength: 2,
  })
})

it.each([
  ['<div data-pdf-chart-state="error">x</div>', '图表渲染失败，无法导出 PDF。'],
  ['<div data-pdf-chart-state="ready"><canvas></canvas></div>', '图表画布为空，请重试后再导出。'],
  ['<img src="data:image/png;base64,AAAA">', '分析图像未能加载，无法导出 PDF。'],
  ['<div style="height: 300px"></div>', 'PDF 页面截图为空，无法下载。'],
])('refuses to save %s', async (html, message) => {
  report.innerHTML = html
  await expect(exportElementToPdf(report, '报告')).rejects.toThrow(message)
  expect(saveYuneDownload).not.toHaveBeenCalled()
})

// The signal's own reason is a `TimeoutError`, so this also checks that callers get an
// `AbortError` instead.
it('stops waiting for a chart when it is cancelled', async () => {
  report.innerHTML = '<div data-pdf-chart-state="loading">x</div>'
  await expect(exportElementToPdf(report, '报告', { signal: AbortSignal.timeout(150) })).rejects.toMatchObject({
    name: 'AbortError',
  })
})
