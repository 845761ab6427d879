import { cleanHtml } from '@/renderer/utils/clean-html'
import toolbarStyles from './report-window.css?raw'

/**
 * The window keeps this when the report is written into it. The pages of an installed client are files, so "//host/x.png"
 * would name another computer's shared folder, where Windows signs in by itself; markup and styles have many places for it.
 */
const NO_FILES = `<meta http-equiv="Content-Security-Policy" content="default-src http: https: data: blob: 'unsafe-inline'">`

const PLACEHOLDER = `<html lang="zh-CN"><head><meta charset="UTF-8">${NO_FILES}<title>正在生成账户绩效报告</title></head>
<body style="display:grid;place-items:center;height:100vh;margin:0;font:14px sans-serif">正在生成账户绩效报告…</body></html>`

/** The sanitiser already removes scripts, frames, redirects and linked styles; these could navigate the window. */
const INTERACTIVE_TAGS = ['a', 'area', 'button', 'form', 'input', 'select', 'textarea']

function write({ document }: Window, html: string): void {
  document.open()
  document.write(`<!doctype html>${html}`)
  document.close()
}

/**
 * An empty window gets no bridge, and its inherited content policy runs no inline script. Its URL is written out because
 * Electron reports a window without one as "about:blank#blocked". Null when it was refused.
 */
export function openReportWindow(): Window | null {
  const preview = window.open('about:blank', '_blank', 'width=1280,height=900')
  if (!preview) return null
  preview.opener = null
  write(preview, PLACEHOLDER)
  return preview
}

/** Shows the backend's HTML under a toolbar whose print button is wired from this page. */
export function showReport(preview: Window, html: string, title: string): void {
  write(preview, cleanHtml(html, { WHOLE_DOCUMENT: true, FORBID_TAGS: INTERACTIVE_TAGS }))
  const { document } = preview
  const button = Object.assign(document.createElement('button'), {
    type: 'button',
    className: 'velko-report-print-button',
    textContent: '打印 / 另存为 PDF',
  })
  button.addEventListener('click', () => preview.print())
  const toolbar = Object.assign(document.createElement('div'), { className: 'velko-report-preview-toolbar' })
  toolbar.append(button)
  document.head.append(Object.assign(document.createElement('style'), { textContent: toolbarStyles }))
  document.body.prepend(toolbar)
  document.title = title
}
