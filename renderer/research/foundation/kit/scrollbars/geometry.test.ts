/*
 * Checks the scrollbar arithmetic with plain objects in place of elements, and the choice of the
 * wheel's delta. `box` gives both axes the same numbers, so one table serves x and y.
 */
import { afterEach, expect, test, vi } from 'vitest'
import { makeRect, thumbGeometry } from './geometry'
import { wheelDelta } from './track'

afterEach(() => vi.unstubAllGlobals())

const box = (client: number, scroll: number, position: number) =>
  ({
    clientHeight: client,
    scrollHeight: scroll,
    scrollTop: position,
    clientWidth: client,
    scrollWidth: scroll,
    scrollLeft: position,
  }) as unknown as Element

// A box of 400 has a track of 400 - 16 = 384 and, showing a quarter of 1600, a thumb of 96.
// Scrolled to 1200, the end, it starts at 8 + 288 = 296.
test.each([
  ['y', 400, 1600, 0, false, 'ltr', { length: 384, thumb: 96, offset: 8 }],
  ['y', 400, 1600, 1200, false, 'ltr', { length: 384, thumb: 96, offset: 296 }],
  ['y', 300, 3000, 0, false, 'ltr', { length: 284, thumb: 28.4, offset: 8 }],
  ['y', 300, 30_000, 0, false, 'ltr', { length: 284, thumb: 24, offset: 8 }],
  ['x', 30, 3000, 0, true, 'ltr', { length: 10, thumb: 10, offset: 8 }],
  ['x', 400, 1600, 0, false, 'rtl', { length: 384, thumb: 96, offset: 296 }],
  ['x', 400, 1600, -1200, false, 'rtl', { length: 384, thumb: 96, offset: 8 }],
] as const)('%s: %i of %i at %i', (axis, client, scroll, position, bothAxes, direction, geometry) => {
  vi.stubGlobal('getComputedStyle', () => ({ direction }))
  const { length, thumb, offset } = thumbGeometry(
    box(client, scroll, position),
    axis,
    makeRect(0, 0, client, client),
    bothAxes,
  )
  expect({ length, thumb: +thumb.toFixed(6), offset }).toEqual(geometry)
})

// The larger delta decides the axis, so a turn of 20, 30 leaves x alone; shift sends a vertical
// turn to x.
test.each([
  ['y', 0, 30, false, 30],
  ['y', 40, 30, false, 0],
  ['y', 0, 30, true, 0],
  ['x', 40, 30, false, 40],
  ['x', 20, 30, false, 0],
  ['x', 0, 30, true, 30],
] as const)('a turn of the wheel on %s: %i, %i, shift %s', (axis, deltaX, deltaY, shiftKey, delta) =>
  expect(wheelDelta({ deltaX, deltaY, shiftKey }, axis)).toBe(delta),
)
