import { isAbortError } from '@/renderer/research/foundation/errors/api-error'
import { saveDownload } from '@/renderer/research/foundation/save-download'
import {
  cancellable,
  createPause,
  loadImage,
  releaseCanvas,
  showsSomething,
  throwIfCancelled,
  pictureLoadedCharts,
  type ChartPictures,
} from './capture-checks'
import { copyElement } from './element-copy'
import {
  fitsCanvasLimits,
  isTransparentColor,
  pdfFileName,
  pdfPageGeometry,
  planSlices,
  type Size,
  type Slice,
} from './pdf-layout'

const JPEG_QUALITY = 0.94
/** In px of the report. A slice is drawn in parts of this height, and other work goes on between them. */
const PART_HEIGHT = 800
const MIN_HOST_WIDTH = 320
/** A last slice below this height may hold nothing but the report's bottom margin. */
const MIN_CHECKED_SLICE = 200
const BLANK_PAGE = 'PDF 页面截图为空，无法下载。'
/** Messages that already tell the user what went wrong. */
const EXPLAINED_FAILURE = /^(?:图表|PDF|分析内容|分析图像|文件保存|请重启客户端)/

/** An off-screen element in which content is laid out as on screen. The caller removes it. */
export function createPdfExportHost(width: number, extraClass = ''): HTMLElement {
  const host = document.createElement('div')
  host.className = `research-pdf-export-host ${extraClass}`.trim()
  host.setAttribute('aria-hidden', 'true')
  host.inert = true
  host.dataset.captured = ''
  Object.assign(host.style, {
    position: 'fixed',
    top: '0',
    left: '-100000px',
    zIndex: '-1',
    width: `${Math.max(MIN_HOST_WIDTH, Number.isFinite(width) ? Math.ceil(width) : 0)}px`,
    maxWidth: 'none',
    pointerEvents: 'none',
  })
  document.body.append(host)
  return host
}

function measure(element: HTMLElement): Size {
  const box = element.getBoundingClientRect()
  const width = Math.ceil(Math.max(box.width, element.scrollWidth, element.clientWidth))
  const height = Math.ceil(Math.max(box.height, element.scrollHeight, element.clientHeight))
  if (!width || !height) throw new Error('分析内容尚未完成布局，无法导出 PDF。')
  return { width, height }
}

function backgroundOf(element: HTMLElement | null): string {
  if (!element) return '#ffffff'
  const color = getComputedStyle(element).backgroundColor
  return isTransparentColor(color) ? backgroundOf(element.parentElement) : color
}

async function toJpeg(canvas: HTMLCanvasElement, slice: Slice): Promise<Uint8Array> {
  if (!fitsCanvasLimits(canvas)) throw new Error('PDF 页面截图超过浏览器画布上限，无法导出。')
  const mayBeBlank = slice.top > 0 && slice.height < MIN_CHECKED_SLICE
  if (!canvas.width || !canvas.height || !(mayBeBlank || showsSomething(canvas))) throw new Error(BLANK_PAGE)
  // Unlike `toDataURL`, this encodes beside other work.
  const jpeg = await new Promise<Blob | null>((resolve) => canvas.toBlob(resolve, 'image/jpeg', JPEG_QUALITY))
  if (jpeg?.type !== 'image/jpeg') throw new Error(BLANK_PAGE)
  return new Uint8Array(await jpeg.arrayBuffer())
}

async function renderPdf(element: HTMLElement, size: Size, charts: ChartPictures, signal?: AbortSignal): Promise<Blob> {
  const { pixelRatio, slices } = planSlices(size)
  if (slices.length === 0) throw new Error('分析内容为空，无法导出 PDF。')
  const { scale, margin, contentWidth, pageWidth, pageHeight, orientation } = pdfPageGeometry(size.width, size.height)
  const backgroundColor = backgroundOf(element)

  const { jsPDF } = await cancellable(import('jspdf'), signal)
  const pause = createPause(signal)
  const copy = await copyElement(element, size, charts, pause)
  const pdf = new jsPDF({
    orientation,
    unit: 'mm',
    format: [pageWidth, pageHeight],
    compress: true,
    putOnlyUsedFonts: true,
  })
  // The margins are part of the sheet: a dark report would otherwise stand in a white frame.
  const [red = 255, green = 255, blue = 255] = /^rgb/.test(backgroundColor)
    ? (backgroundColor.match(/\d+/g) ?? []).map(Number)
    : []
  pdf.setFillColor(red, green, blue).rect(0, 0, pageWidth, pageHeight, 'F')

  for (const slice of slices) {
    const { top, height } = slice
    const canvas = document.createElement('canvas')
    try {
      canvas.width = size.width * pixelRatio
      canvas.height = height * pixelRatio
      // Kept in memory, each part is drawn when it is added, and not all of them when the slice is read.
      const context = canvas.getContext('2d', { willReadFrequently: true })!
      context.fillStyle = backgroundColor
      context.fillRect(0, 0, canvas.width, canvas.height)
      context.scale(pixelRatio, pixelRatio)
      for (let drawn = 0; drawn < height; drawn += PART_HEIGHT) {
        const part = { top: top + drawn, height: Math.min(PART_HEIGHT, height - drawn) }
        context.drawImage(await cancellable(loadImage(copy(part)), signal), 0, drawn)
        await pause()
      }
      const jpeg = await cancellable(toJpeg(canvas, slice), signal)
      pdf.addImage(jpeg, 'JPEG', margin, margin + top * scale, contentWidth, height * scale, undefined, 'FAST')
    } finally {
      releaseCanvas(canvas)
    }
    await pause()
  }

  const file = pdf.output('blob')
  if (!(file instanceof Blob) || file.type !== 'application/pdf' || file.size < 100)
    throw new Error('PDF 生成失败，请稍后重试。')
  return file
}

/** Captures the element onto one tall page and saves it in the Downloads folder. */
export async function exportElementToPdf(
  element: HTMLElement | null | undefined,
  title: string,
  { signal }: { signal?: AbortSignal } = {},
): Promise<void> {
  if (!element?.ownerDocument.defaultView || !element.isConnected) throw new Error('分析内容已关闭，无法导出 PDF。')
  throwIfCancelled(signal)
  const charts = await pictureLoadedCharts(element, signal)
  try {
    const file = await renderPdf(element, measure(element), charts, signal)
    await saveDownload(file, pdfFileName(title), { document: element.ownerDocument, signal })
  } catch (cause) {
    if (isAbortError(cause) || (cause instanceof Error && EXPLAINED_FAILURE.test(cause.message))) throw cause
    throw new Error('PDF 截图或生成失败，请稍后重试。', { cause })
  }
}
