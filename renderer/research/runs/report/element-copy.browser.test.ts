/*
 * Tests in a real browser that `copyElement` gives a faithful picture of an element, also at
 * fractional screen scales. The first test draws the copy once as a whole and once in slices, and
 * compares the pixels. The second puts the copy's markup back into the page and measures where its
 * items lie. Both zoom the frame that the tests run in, which is therefore reset after each one.
 */
import { afterEach, expect, it, vi } from 'vitest'
import { loadImage } from './capture-checks'
import { copyElement } from './element-copy'

const WIDTH = 400
const row = (cells: string) => `<tr style="height: 30px">${cells}</tr>`
const frame = window.frameElement as HTMLElement

afterEach(() => {
  document.body.replaceChildren()
  frame.style.zoom = ''
  vi.unstubAllGlobals()
})

/**
 * Loads a picture for each slice and stacks them on one canvas. The last slice is cut to what is
 * left: with a height of 400 and a step of 172 they are 172, 172 and 56.
 */
async function pixelsOf(copy: (slice: { top: number; height: number }) => string, height: number, step: number) {
  const canvas = Object.assign(document.createElement('canvas'), { width: WIDTH, height })
  const context = canvas.getContext('2d', { willReadFrequently: true })!
  for (let top = 0; top < height; top += step) {
    context.drawImage(await loadImage(copy({ top, height: Math.min(step, height - top) })), 0, top)
  }
  return context.getImageData(0, 0, WIDTH, height).data
}

it.each([1, 1.25, 1.5])('draws the same picture in parts as at once, on a screen at %s', async (zoom) => {
  frame.style.zoom = String(zoom)
  vi.stubGlobal('devicePixelRatio', zoom)
  const rows = Array.from({ length: 40 }, (_, at) => row(`<td>${at}</td><td>标的 ${'长'.repeat(at % 40)}</td>`))
  // The content is chosen to be hard to copy: a pseudo-element, line breaks in preformatted text,
  // collapsed borders and a canvas. XML allows neither a form feed nor half a surrogate pair, and
  // `encodeURIComponent` throws on the latter.
  document.body.innerHTML = `
    <style>.marked::before { content: '★'; color: red } table { border-collapse: collapse } td { border-bottom: 1px solid }</style>
    <div style="width: ${WIDTH}px; font: 13px/20px sans-serif">
      <pre>${Array.from({ length: 30 }, (_, at) => `<code style="display: block">line <b>${at}</b>\n</code>`).join('')}</pre>
      <p class="marked" style="display: flex; align-items: baseline">form feed \f and half a character \ud800<big>x</big></p>
      <canvas width="50" height="50"></canvas>
      <table style="width: 100%"><thead>${row('<th>A long heading</th><th>B</th>')}</thead>${rows.join('')}</table>
    </div>`
  const root = document.querySelector('div')!
  const canvas = root.querySelector('canvas')!
  canvas.getContext('2d')!.fillRect(10, 10, 30, 30)
  const height = root.offsetHeight
  // The canvas must be drawn on before this, since its picture is taken here.
  const charts = new Map([[canvas, canvas.toDataURL()]])
  const copy = await copyElement(root, { width: WIDTH, height }, charts, async () => undefined)

  // A step of 172 comes to 215 screen pixels at 1.25 and 258 at 1.5.
  const whole = await pixelsOf(copy, height, height)
  // Each part begins at a whole pixel of the screen.
  const parts = await pixelsOf(copy, height, 172)
  // Two blank pictures would also be equal, so first make sure that something was drawn.
  expect(whole.filter((value) => value > 0).length).toBeGreaterThan(10_000)
  // Colour channels may differ by up to 40 of 255, which leaves room for slight differences in
  // smoothing.
  expect(whole.filter((value, at) => Math.abs(value - parts[at]) > 40).length).toBe(0)
})

it('wraps nothing that just fits on the screen', async () => {
  frame.style.zoom = '1.5'
  vi.stubGlobal('devicePixelRatio', 1.5)
  // Each paragraph is exactly as wide as its two items, so a copy that is narrower by a fraction
  // of a pixel would wrap the second one.
  const rows = Array.from({ length: 9 }, (_, at) => `<p><b>A</b><b>${'x'.repeat(at)} 300</b></p>`)
  document.body.innerHTML = `
    <style>p { display: flex; flex-wrap: wrap; width: max-content }</style>
    <div style="width: ${WIDTH}px; font: 13px/20px sans-serif">${rows.join('')}</div>`
  const root = document.querySelector('div')!
  const height = root.offsetHeight
  const copy = await copyElement(root, { width: WIDTH, height }, new Map(), async () => undefined)

  // Drops the head of the data URL, up to its first comma, to leave the plain markup.
  const svg = decodeURIComponent(copy({ top: 0, height })).replace(/^[^,]*,/, '')
  document.body.innerHTML = svg
  const tops = [...document.querySelectorAll('b')].map((item) => Math.round(item.getBoundingClientRect().top))
  // Both items of a row share one top, which makes nine tops for nine rows; a wrapped item would
  // add another.
  expect(new Set(tops).size).toBe(rows.length)
})
