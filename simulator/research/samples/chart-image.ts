/*
 * Draws line charts into a raw RGB pixel buffer and packs it as a PNG without an image library.
 * The grid is painted first and the curves over it, then encode() adds a filter byte to each row,
 * compresses the rows and wraps them in chunks.
 */
import { crc32, deflateSync } from 'node:zlib'

const WIDTH = 960
const HEIGHT = 480
const MARGIN = 32
const GROUND = [24, 24, 27]
const GRID = [46, 46, 51]
const LINES = [
  [230, 230, 234],
  [85, 151, 230],
]

/** A PNG with the given curves over a grid, all on one scale. */
export function drawChart(curves: number[][]): Buffer {
  const pixels = Buffer.alloc(WIDTH * HEIGHT * 3, Buffer.from(GROUND))
  const paint = (x: number, y: number, colour: number[]) => {
    const at = (Math.round(y) * WIDTH + Math.round(x)) * 3
    pixels.set(colour, at)
  }
  for (let line = 0; line <= 4; line++) {
    const y = MARGIN + (line / 4) * (HEIGHT - 2 * MARGIN)
    for (let x = MARGIN; x < WIDTH - MARGIN; x++) paint(x, y, GRID)
  }
  const [low, high] = [Math.min(...curves.flat()), Math.max(...curves.flat())]
  // Rows count downwards, so the lowest value lands at y = 448 and the highest at 32. When all
  // values are equal the divisor becomes 1 and the curve lies on the bottom grid line.
  const yOf = (value: number) => HEIGHT - MARGIN - ((value - low) / (high - low || 1)) * (HEIGHT - 2 * MARGIN)
  curves.forEach((curve, at) => {
    const step = (WIDTH - 2 * MARGIN) / (curve.length - 1)
    curve.slice(1).forEach((value, from) => {
      const [y0, y1] = [yOf(curve[from]), yOf(value)]
      // Two dots for each pixel of the longer direction leave no gaps in steep parts.
      const dots = Math.ceil(Math.max(step, Math.abs(y1 - y0)) * 2)
      for (let dot = 0; dot <= dots; dot++) {
        const [x, y] = [MARGIN + (from + dot / dots) * step, y0 + ((y1 - y0) * dot) / dots]
        // Painting the neighbours below and to the right thickens the line; the margin keeps them
        // inside the picture.
        for (const [dx, dy] of [
          [0, 0],
          [0, 1],
          [1, 0],
        ])
          paint(x + dx, y + dy, LINES[at % LINES.length])
      }
    })
  })
  return encode(pixels)
}

function encode(pixels: Buffer): Buffer {
  // Each row begins with the number of its filter: none.
  const rows = Array.from({ length: HEIGHT }, (_, row) =>
    Buffer.concat([Buffer.from([0]), pixels.subarray(row * WIDTH * 3, (row + 1) * WIDTH * 3)]),
  )
  // The last three bytes stay 0: standard compression, standard filtering and no interlacing.
  const header = Buffer.alloc(13)
  header.writeUInt32BE(WIDTH, 0)
  header.writeUInt32BE(HEIGHT, 4)
  // Eight bits a channel, in colour.
  header.set([8, 2], 8)
  const signature = Buffer.from([0x89, 0x50, 0x4e, 0x47, 0x0d, 0x0a, 0x1a, 0x0a])
  return Buffer.concat([
    signature,
    chunk('IHDR', header),
    chunk('IDAT', deflateSync(Buffer.concat(rows))),
    chunk('IEND', Buffer.alloc(0)),
  ])
}

function chunk(type: string, data: Buffer): Buffer {
  const body = Buffer.concat([Buffer.from(type, 'latin1'), data])
  const [length, check] = [Buffer.alloc(4), Buffer.alloc(4)]
  length.writeUInt32BE(data.length)
  // The checksum covers the type and the data, but not the length.
  check.writeUInt32BE(crc32(body))
  return Buffer.concat([length, body, check])
}
