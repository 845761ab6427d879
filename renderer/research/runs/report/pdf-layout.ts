/**
 * Works out how a report of a given size in px becomes one PDF page, and in which strips it is
 * drawn. The page geometry and the slices are computed separately from the same size, and meet
 * when a slice's `top` and `height` are multiplied by `scale` to place it on the page. The helpers
 * below them name the file and judge colours and pixels.
 */
const PAGE_WIDTH_MM = 210
const MARGIN_MM = 10
/** The PDF format allows 14400 pt. */
const MAX_PAGE_SIDE_MM = (14399 * 25.4) / 72

const MAX_CANVAS_WIDTH = 16384
const MAX_CANVAS_HEIGHT = 12000
const MAX_CANVAS_AREA = 16_000_000
const TARGET_PIXEL_RATIO = 2
/** Keeps rounding from pushing a canvas over a limit. */
const HEADROOM = 0.999

export interface Size {
  width: number
  height: number
}

/** One tall page. Lengths are in mm, `scale` in mm per px. */
export function pdfPageGeometry(width: number, height: number) {
  const fullScale = (PAGE_WIDTH_MM - 2 * MARGIN_MM) / width
  // One factor shrinks content and margins alike, so the page keeps its proportions.
  const shrink = Math.min(1, MAX_PAGE_SIDE_MM / Math.max(PAGE_WIDTH_MM, height * fullScale + 2 * MARGIN_MM))
  const scale = fullScale * shrink
  const margin = MARGIN_MM * shrink
  const contentWidth = width * scale
  const pageWidth = contentWidth + 2 * margin
  const pageHeight = height * scale + 2 * margin
  const orientation: 'landscape' | 'portrait' = pageWidth > pageHeight ? 'landscape' : 'portrait'
  return { scale, margin, contentWidth, pageWidth, pageHeight, orientation }
}

export interface Slice {
  top: number
  height: number
}

/** Cuts the content into strips that each fit on a canvas. */
export function planSlices({ width, height }: Size): { pixelRatio: number; slices: Slice[] } {
  const fittingRatio = MAX_CANVAS_WIDTH / width
  const pixelRatio = fittingRatio < TARGET_PIXEL_RATIO ? fittingRatio * HEADROOM : TARGET_PIXEL_RATIO
  const tallest = Math.min(MAX_CANVAS_HEIGHT, MAX_CANVAS_AREA / Math.ceil(width * pixelRatio)) / pixelRatio
  // For 1100 px at ratio 2, the area allows 16,000,000 / 2200 = 7272 canvas px, which is 3636 px
  // of the report, and the headroom leaves 3632.
  const step = Math.max(1, Math.floor(HEADROOM * tallest))
  const slices = Array.from({ length: Math.ceil(height / step) }, (_, at) => ({
    top: at * step,
    height: Math.min(step, height - at * step),
  }))
  return { pixelRatio, slices }
}

export const fitsCanvasLimits = ({ width, height }: Size): boolean =>
  width <= MAX_CANVAS_WIDTH && height <= MAX_CANVAS_HEIGHT && width * height <= MAX_CANVAS_AREA

export function pdfFileName(title: string): string {
  // Keeps what follows the last slash, and drops an extension that the title already has, so that
  // it is not doubled.
  const name = (title.split(/[/\\]/).at(-1) ?? '')
    .replace(/\.pdf$/i, '')
    .replace(/[<>:"|?*\u0000-\u001f\u007f]/g, '-')
    .replace(/\s+/g, ' ')
    .trim()
  // Spreading cuts by code points, so no surrogate pair is split.
  return `${[...name].slice(0, 120).join('') || '因子分析'}.pdf`
}

/** Whether RGBA pixels show anything but one colour. */
export function isCanvasNonBlank(pixels: ArrayLike<number>): boolean {
  if (pixels.length < 8 || pixels.length % 4 !== 0) return false
  let visible = 0
  let different = 0
  for (let at = 0; at < pixels.length; at += 4) {
    let distance = 0
    // Measured against the first pixel, so a canvas filled with one colour is blank whatever that
    // colour is.
    for (let channel = 0; channel < 4; channel++) distance += Math.abs(pixels[at + channel] - pixels[channel])
    if (pixels[at + 3] > 8) visible++
    if (distance > 28) different++
  }
  return visible > 2 && different > 2
}

/**
 * The zero must be the fourth value of `rgba(` or follow a slash. Otherwise the blue of `rgb(255,
 * 255, 0)` would count as alpha.
 */
export const isTransparentColor = (color: string): boolean =>
  color === '' || color === 'transparent' || /(?:^rgba\((?:[^,]+,){3}|\/)\s*0(?:\.0*)?%?\s*\)$/.test(color)
