/**
 * Turns a CSS colour into rgb() or rgba() text with whole channels. `parseCssColor` picks a reader
 * by the notation; each reader splits its values into numbers and hands channels of 0 to 255 to
 * `colorText`. A part that cannot be read travels on as NaN, and `colorText` turns it into an
 * empty result, so the helpers need no error path of their own.
 */
type Channels = [red: number, green: number, blue: number]

const NUMBER = /^[+-]?(\d+\.?\d*|\.\d+)(e[+-]?\d+)?$/
const DEGREES_PER_UNIT = { deg: 1, turn: 360, grad: 0.9, rad: 180 / Math.PI }

/**
 * NaN passes through both bounds, so clamping never hides an unreadable part.
 */
const clamp = (value: number, max: number) => Math.min(max, Math.max(0, value))
/**
 * `Number` alone would read an empty text as 0 and accept hexadecimal.
 */
const plainNumber = (text: string) => (NUMBER.test(text) ? Number(text) : NaN)

/** A number, or a percentage of `full`; NaN when unreadable. */
function component(text: string, full: number): number {
  if (text === 'none') return 0
  return text.endsWith('%') ? (plainNumber(text.slice(0, -1)) * full) / 100 : plainNumber(text)
}

function degrees(text: string): number {
  // The lazy amount leaves the longest unit to the second group: 100grad is split at "grad", not
  // "rad", and gives 90 degrees.
  const [, amount, unit = 'deg'] = /^(.*?)(deg|turn|grad|rad)?$/.exec(text)!
  return plainNumber(amount) * DEGREES_PER_UNIT[unit as keyof typeof DEGREES_PER_UNIT]
}

function colorText(channels: number[], alpha: number): string {
  if ([...channels, alpha].some(Number.isNaN)) return ''
  const rgb = channels.map((channel) => Math.round(clamp(channel, 255))).join(', ')
  return alpha >= 1 ? `rgb(${rgb})` : `rgba(${rgb}, ${Number(clamp(alpha, 1).toFixed(6))})`
}

function fromHex(digits: string): string {
  if (!/^([\da-f]{3,4}|[\da-f]{6}|[\da-f]{8})$/.test(digits)) return ''
  const full = digits.length <= 4 ? digits.replace(/./g, '$&$&') : digits
  const [red, green, blue, alpha = 255] = full.match(/../g)!.map((byte) => Number.parseInt(byte, 16))
  return colorText([red, green, blue], alpha / 255)
}

function fromRgb(values: string, slashAlpha?: string): string {
  const hasCommas = values.includes(',')
  const items = values.split(hasCommas ? /\s*,\s*/ : /\s+/)
  // A fourth item is an alpha only in the comma form, and not beside a slash alpha.
  if (items.length !== 3 && !(items.length === 4 && hasCommas && slashAlpha === undefined)) return ''
  const channels = items.slice(0, 3).map((item) => component(item, 255))
  return colorText(channels, component(items[3] ?? slashAlpha ?? '1', 1))
}

/** sRGB channels, which lie outside 0–1 for a colour that sRGB cannot show. */
function oklchToSrgb(lightness: number, chroma: number, hue: number): Channels {
  const a = chroma * Math.cos((hue * Math.PI) / 180)
  const b = chroma * Math.sin((hue * Math.PI) / 180)
  const long = (lightness + 0.3963377774 * a + 0.2158037573 * b) ** 3
  const medium = (lightness - 0.1055613458 * a - 0.0638541728 * b) ** 3
  const short = (lightness - 0.0894841775 * a - 1.291485548 * b) ** 3
  // Negative channels must take the linear branch: a fractional power would make them NaN, while
  // `fits` and the clamp need a plain number below 0.
  const encode = (linear: number) => (linear <= 0.0031308 ? 12.92 * linear : 1.055 * linear ** (1 / 2.4) - 0.055)
  return [
    encode(4.0767416621 * long - 3.3077115913 * medium + 0.2309699292 * short),
    encode(-1.2684380046 * long + 2.6097574011 * medium - 0.3413193965 * short),
    encode(-0.0041960863 * long - 0.7034186147 * medium + 1.707614701 * short),
  ]
}

function fromOklch(values: string, alpha = '1'): string {
  const items = values.split(/\s+/)
  if (items.length !== 3) return ''
  const lightness = clamp(component(items[0], 1), 1)
  const hue = degrees(items[2])
  const fits = (chroma: number) => oklchToSrgb(lightness, chroma, hue).every((value) => value >= 0 && value <= 1)
  // A percentage counts against 0.4, so 50% is 0.2. NaN survives `Math.max` and is caught next.
  let chroma = Math.max(0, component(items[1], 0.4))
  if (Number.isNaN(chroma)) return ''
  if (!fits(chroma)) {
    let tooHigh = chroma
    chroma = 0
    // Halves the gap between a chroma that fits and one that does not, keeping lightness and hue.
    // From 0.4 it tries 0.2 first, and 24 rounds leave a gap far too small to see.
    for (let halving = 0; halving < 24; halving++) {
      const middle = (chroma + tooHigh) / 2
      if (fits(middle)) chroma = middle
      else tooHigh = middle
    }
  }
  const channels = oklchToSrgb(lightness, chroma, hue).map((value) => value * 255)
  return colorText(channels, component(alpha, 1))
}

/** A CSS colour in the rgb() or rgba() form that ECharts can parse; empty when unreadable. */
export function parseCssColor(color: string): string {
  const text = color.trim().toLowerCase()
  if (text === 'transparent') return 'rgba(0, 0, 0, 0)'
  if (text.startsWith('#')) return fromHex(text.slice(1))
  // Neither group admits a slash, so a second one makes the colour unreadable.
  const match = /^(rgba?|oklch)\(([^/]*)(?:\/([^/]*))?\)$/.exec(text)
  if (!match) return ''
  // Without a slash the alpha stays undefined, which lets the readers fall back to 1.
  return (match[1] === 'oklch' ? fromOklch : fromRgb)(match[2].trim(), match[3]?.trim())
}
