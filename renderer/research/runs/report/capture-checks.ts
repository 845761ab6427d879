import { abortError } from '@/renderer/research/foundation/errors/api-error'
import { isCanvasNonBlank } from './pdf-layout'

const CHART_WAIT_MS = 15_000
const CHART_POLL_MS = 100
/** Longer than a frame. A hidden window gets no frames, and an export must finish there too. */
const FRAME_FALLBACK_MS = 100
const LONGEST_STRETCH_MS = 10
const SAMPLE_SIZE = 128
const CHART_FAILED = '图表渲染失败，无法导出 PDF。'
export const CHART_LOADING = '图表仍在加载，暂时无法导出 PDF。'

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

const nextFrame = (signal?: AbortSignal) =>
  cancellable(Promise.race([new Promise(requestAnimationFrame), delay(FRAME_FALLBACK_MS)]), signal)

/** Within long work, lets everything else that waits go first, as soon as the work has held it up for a moment. */
export function createPause(signal?: AbortSignal): () => Promise<void> {
  let resumedAt = performance.now()
  return async () => {
    if (performance.now() - resumedAt < LONGEST_STRETCH_MS) return
    await cancellable(
      scheduler.postTask(() => undefined, { priority: 'background' }),
      signal,
    )
    resumedAt = performance.now()
  }
}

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

export function releaseCanvas(canvas: HTMLCanvasElement): void {
  canvas.width = 0
  canvas.height = 0
}

export function loadImage(url: string): Promise<HTMLImageElement> {
  const image = new Image()
  return new Promise((resolve, onerror) => Object.assign(image, { onload: () => resolve(image), onerror, src: url }))
}

/** Looks at a small copy of the picture. */
export function showsSomething(picture: HTMLCanvasElement): boolean {
  const sample = Object.assign(document.createElement('canvas'), { width: SAMPLE_SIZE, height: SAMPLE_SIZE })
  const context = sample.getContext('2d', { willReadFrequently: true })!
  context.drawImage(picture, 0, 0, SAMPLE_SIZE, SAMPLE_SIZE)
  return isCanvasNonBlank(context.getImageData(0, 0, SAMPLE_SIZE, SAMPLE_SIZE).data)
}

function pngOf(canvas: HTMLCanvasElement): string {
  const unreadable = '图表画布无法读取，请重试后再导出。'
  let png: string
  try {
    png = canvas.toDataURL('image/png')
  } catch (cause) {
    throw new Error(unreadable, { cause })
  }
  if (!png.startsWith('data:image/png') || png.length < 128) throw new Error(unreadable)
  return png
}

/** Pictures of the charts, as PNG data URLs. */
export type ChartPictures = ReadonlyMap<Element, string>

/** A chart may have several layers; at least one of them must show something. */
async function pictureCharts(element: HTMLElement, signal?: AbortSignal): Promise<ChartPictures> {
  const pause = createPause(signal)
  const isDrawn = new Map<Element, boolean>()
  const pictures = new Map<Element, string>()
  for (const canvas of element.querySelectorAll('canvas')) {
    await pause()
    const chart = canvas.closest<HTMLElement>('[data-pdf-chart-state]') ?? canvas
    if (chart.dataset.pdfChartState === 'error') throw new Error(CHART_FAILED)
    if (chart.dataset.pdfChartState === 'loading') throw new Error(CHART_LOADING)
    if (!canvas.width || !canvas.height) throw new Error('图表画布尺寸为空，无法导出 PDF。')
    // Each canvas is read only here: a 3D chart goes on refining its picture, and reading waits for that.
    pictures.set(canvas, pngOf(canvas))
    isDrawn.set(chart, showsSomething(canvas) || isDrawn.get(chart) === true)
  }
  if ([...isDrawn.values()].includes(false)) throw new Error('图表画布为空，请重试后再导出。')
  return pictures
}

/** Resolves once fonts, images and charts are there, and throws rather than let a report go out with a blank chart. */
export async function pictureLoadedCharts(element: HTMLElement, signal?: AbortSignal): Promise<ChartPictures> {
  await cancellable(element.ownerDocument.fonts.ready, signal)
  await cancellable(decodeImages(element), signal)
  await waitForCharts(element, signal)
  await nextFrame(signal)
  await nextFrame(signal)
  return pictureCharts(element, signal)
}
