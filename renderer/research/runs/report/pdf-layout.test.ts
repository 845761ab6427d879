/*
 * Checks the page and slice arithmetic, the file names and the colour test on plain values,
 * without a layout or a canvas.
 */
import { expect, it } from 'vitest'
import { fitsCanvasLimits, isTransparentColor, pdfFileName, pdfPageGeometry, planSlices } from './pdf-layout'

it.each([
  [1100, 5000, 210, 883.64, 'portrait'],
  [320, 100, 210, 79.375, 'landscape'],
  [1100, 40_000, 153.95, 5079.65, 'portrait'],
])('puts %i × %i px on a page of %f × %f mm', (width, height, pageWidth, pageHeight, orientation) => {
  expect(pdfPageGeometry(width, height)).toMatchObject({
    pageWidth: expect.closeTo(pageWidth, 1),
    pageHeight: expect.closeTo(pageHeight, 1),
    orientation,
  })
})

it('cuts slices that fit on a canvas', () => {
  expect(planSlices({ width: 1100, height: 5000 })).toEqual({
    pixelRatio: 2,
    slices: [
      { top: 0, height: 3632 },
      { top: 3632, height: 1368 },
    ],
  })
  // At 320 px the canvas height sets the limit, 8192 px at ratio 2 is exactly the greatest width,
  // and 20,000 px needs a ratio below 1.
  for (const width of [320, 8192, 20_000]) {
    const { pixelRatio, slices } = planSlices({ width, height: 30_000 })
    expect(
      fitsCanvasLimits({ width: Math.ceil(width * pixelRatio), height: Math.ceil(slices[0].height * pixelRatio) }),
    ).toBe(true)
  }
})

it('makes a safe file name of a title', () => {
  expect(['a/b:c-kq7mzt9w.PDF', '..\\ x\n  y ', 'a/'].map(pdfFileName)).toEqual([
    'b-c-kq7mzt9w.pdf',
    'x- y.pdf',
    '因子分析.pdf',
  ])
})

it('tells a transparent colour from one without blue', () => {
  const colors = ['rgba(0, 0, 0, 0)', 'color(srgb 1 1 1 / 0)', 'rgb(255, 255, 0)', 'rgba(0, 0, 0, 0.5)']
  expect(colors.map(isTransparentColor)).toEqual([true, true, false, false])
})
