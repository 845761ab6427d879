import { abortError } from '@/renderer/research/foundation/errors/api-error'
import { isCanvasNonBlank } from './pdf-layout'

const CHART_WAIT_MS = 15_000
const CHART_POLL_MS = 100
/** Longer than a frame. A hidden window gets no frames, and an export must finish there too. */
const FRAME_FALLBACK_MS = 100
const SAMPLE_SIZE = 128
const CHART_FAILED = '图表渲染失败，无法导出 PDF。'
const CHART_LOADING = '图表仍在加载，暂时无法导出 PDF。'

export function throwIfCancelled(signal?: AbortSignal): void {
  if (signal?.aborted) throw abortError('PDF export was cancelled.')
}

/** Waits for the work, but no longer than the signal allows. */
export async function cancellable<Result>(work: Promise<Result>, signal?: AbortSignal): Promise<Result> {
  const waiting = new AbortController()
  const aborted = new Promise<void>((resolve) => {
    if (signal?.aborted) resolve()
    signal?.addEventListener('abort', () => resolve(), { signal: waiting.signal })
  })
  try {
    await Promise.race([work, aborted])
  } finally {
    waiting.abort()
  }
  throwIfCancelled(signal)
  return work
}

const delay = (ms: number) => new Promise((resolve) => setTimeout(resolve, ms))

export const nextFrame = (signal?: AbortSignal) =>
  cancellable(Promise.race([new Promise(requestAnimationFrame), delay(FRAME_FALLBACK_MS)]), signal)

async function decodeImages(element: HTMLElement): Promise<void> {
  try {
    const pending = [...element.querySelectorAll('img')].filter((image) => !image.complete || !image.naturalWidth)
    await Promise.all(pending.map((image) => image.decode()))
  } catch (cause) {
    throw new Error('分析图像未能加载，无法导出 PDF。', { cause })
  }
}

async function waitForCharts(element: HTMLElement, signal?: AbortSignal): Promise<void> {
  const deadline = performance.now() + CHART_WAIT_MS
  const hasChartIn = (state: string) => element.querySelector(`[data-pdf-chart-state="${state}"]`) !== null
  while (!hasChartIn('error')) {
    if (!hasChartIn('loading')) return
    if (performance.now() > deadline) throw new Error(CHART_LOADING)
    await cancellable(delay(CHART_POLL_MS), signal)
    await nextFrame(signal)
  }
  throw new Error(CHART_FAILED)
}

export const isImageData = (dataUrl: string, type: string): boolean =>
  dataUrl.startsWith(`data:${type}`) && dataUrl.length >= 128

export function releaseCanvas(canvas: HTMLCanvasElement): void {
  canvas.width = 0
  canvas.height = 0
}

/** Decodes the image and looks at a small copy of it. */
export async function showsSomething(dataUrl: string, page: Document): Promise<boolean> {
  if (!page.defaultView) throw new Error('无法读取图表画布。')
  const sample = Object.assign(page.createElement('canvas'), { width: SAMPLE_SIZE, height: SAMPLE_SIZE })
  try {
    const image = page.createElement('img')
    await new Promise((onload, onerror) => Object.assign(image, { onload, onerror, src: dataUrl }))
    const context = sample.getContext('2d', { willReadFrequently: true })!
    context.drawImage(image, 0, 0, SAMPLE_SIZE, SAMPLE_SIZE)
    return isCanvasNonBlank(context.getImageData(0, 0, SAMPLE_SIZE, SAMPLE_SIZE).data)
  } catch (cause) {
    throw new Error('图表画布为空或无法读取，请重试后再导出。', { cause })
  } finally {
    releaseCanvas(sample)
  }
}

function pngOf(canvas: HTMLCanvasElement): string {
  const unreadable = '图表画布无法读取，请重试后再导出。'
  let png: string
  try {
    png = canvas.toDataURL('image/png')
  } catch (cause) {
    throw new Error(unreadable, { cause })
  }
  if (!isImageData(png, 'image/png')) throw new Error(unreadable)
  return png
}

/** A chart may have several layers; at least one of them must show something. */
async function checkCanvases(element: HTMLElement, signal?: AbortSignal): Promise<void> {
  const isDrawn = new Map<Element, boolean>()
  for (const canvas of element.querySelectorAll('canvas')) {
    const chart = canvas.closest<HTMLElement>('[data-pdf-chart-state]') ?? canvas
    if (chart.dataset.pdfChartState === 'error') throw new Error(CHART_FAILED)
    if (chart.dataset.pdfChartState === 'loading') throw new Error(CHART_LOADING)
    if (!canvas.width || !canvas.height) throw new Error('图表画布尺寸为空，无法导出 PDF。')
    const hasContent = await cancellable(showsSomething(pngOf(canvas), element.ownerDocument), signal)
    isDrawn.set(chart, hasContent || isDrawn.get(chart) === true)
  }
  if ([...isDrawn.values()].includes(false)) throw new Error('图表画布为空，请重试后再导出。')
}

/** Resolves once fonts, images and charts are there, and throws rather than let a report go out with a blank chart. */
export async function waitUntilCapturable(element: HTMLElement, signal?: AbortSignal): Promise<void> {
  await cancellable(element.ownerDocument.fonts.ready, signal)
  await cancellable(decodeImages(element), signal)
  await waitForCharts(element, signal)
  await nextFrame(signal)
  await nextFrame(signal)
  await checkCanvases(element, signal)
}
