/**
 * Makes a random candle chart and paints it on a canvas. A series is fitted to the width, then
 * advanced as time passes, and its visible candles go to the drawing function, which clears and
 * repaints the whole area. `fit` has to come before `advance`, which changes the last candle and
 * fails on an empty series. The price scale is worked out anew from the candles of each drawing.
 */
export interface Candle {
  open: number
  close: number
  high: number
  low: number
}

export interface CandleColours {
  rise: string
  fall: string
  lastPrice: string
}

const BODY = 7
const STEP = 12
const NEW_CANDLE_MS = 850

const within = (reach: number) => (Math.random() * 2 - 1) * reach

/**
 * Opens at the previous close, so there are no gaps. The close moves by -3.2 to 4.8, which lets
 * the market drift upwards.
 */
function candleAfter(price: number): Candle {
  const close = price + within(4) + 0.8
  return {
    open: price,
    close,
    high: Math.max(price, close) + Math.random() * 2.6,
    low: Math.min(price, close) - Math.random() * 2.6,
  }
}

/** An endless random market, wide enough for the area it is drawn on. */
export class CandleSeries {
  private candles: Candle[] = []
  private lastAdded = 0

  fit(width: number): void {
    // A width of 600 needs 54 candles. If there are fewer, the whole series is made anew.
    const wanted = Math.ceil(width / STEP) + 4
    if (this.candles.length >= wanted) return
    this.candles = []
    while (this.candles.length < wanted) this.add()
  }

  advance(width: number, now: number): void {
    const last = this.candles[this.candles.length - 1]
    last.close += within(0.9)
    last.high = Math.max(last.high, last.close)
    last.low = Math.min(last.low, last.close)

    if (now - this.lastAdded <= NEW_CANDLE_MS) return
    this.lastAdded = now
    this.add()
    // At a width of 600 the latest 56 stay. With fewer, the count is negative and `splice` removes
    // nothing.
    this.candles.splice(0, this.candles.length - Math.ceil(width / STEP) - 6)
  }

  visible(width: number): Candle[] {
    return this.candles.slice(-(Math.ceil(width / STEP) + 1))
  }

  private add(): void {
    this.candles.push(candleAfter(this.candles.at(-1)?.close ?? 100))
  }
}

/** Maps prices into the lower two thirds of the area. */
function priceScale(candles: Candle[], height: number): (price: number) => number {
  const lowest = Math.min(...candles.map(({ low }) => low))
  const highest = Math.max(...candles.map(({ high }) => high))
  // Equal prices would give a span of zero and a division by it, hence the 1.
  const margin = (highest - lowest) * 0.18 || 1
  const span = highest - lowest + 2 * margin
  const used = 0.66 * height
  // At a height of 100 the highest price lands near 45 and the lowest near 89.
  return (price) => height - used + 0.96 * used - ((price - lowest + margin) / span) * 0.92 * used
}

export function drawCandles(
  context: CanvasRenderingContext2D,
  area: { width: number; height: number },
  candles: Candle[],
  colours: CandleColours,
): void {
  const yOf = priceScale(candles, area.height)
  context.clearRect(0, 0, area.width, area.height)

  candles.forEach(({ open, close, high, low }, at) => {
    const x = area.width - (candles.length - at) * STEP + 2.5
    context.globalAlpha = at === candles.length - 1 ? 0.98 : 0.6
    context.fillStyle = close >= open ? colours.rise : colours.fall
    const top = yOf(Math.max(open, close))
    // A candle that closes where it opened still gets a body one pixel high.
    const bottom = Math.max(top + 1, yOf(Math.min(open, close)))
    context.fillRect(x, top, BODY, bottom - top)
    // The wick is drawn in two pieces, or it would show through the translucent body.
    const middle = Math.round(x + BODY / 2)
    context.fillRect(middle, yOf(high), 1, top - yOf(high))
    context.fillRect(middle, bottom, 1, Math.max(0, yOf(low) - bottom))
  })

  const lastPrice = yOf(candles[candles.length - 1].close)
  context.globalAlpha = 1
  context.strokeStyle = colours.lastPrice
  context.setLineDash([4, 5])
  context.beginPath()
  context.moveTo(0, lastPrice)
  context.lineTo(area.width, lastPrice)
  context.stroke()
  // The context keeps its dash pattern between drawings, so it is reset.
  context.setLineDash([])
}
