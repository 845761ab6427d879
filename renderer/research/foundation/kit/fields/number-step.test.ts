/*
 * Checks the arithmetic of a single step: decimals free of binary rounding noise, limits, defaults
 * for empty attributes, and fields that cannot step.
 */
import { expect, test } from 'vitest'
import { steppedValue } from './number-step'

// With `min` 8 above `max` 2 the maximum wins, because it is applied last.
test.each([
  [{ value: '0.2', step: '0.1' }, 1, '0.3'],
  [{ value: '0.1', step: '0.2' }, 1, '0.3'],
  [{ value: '1.4', step: '0.10' }, 1, '1.5'],
  [{ value: '9', step: '3', min: '0', max: '10' }, 1, '10'],
  [{ value: '1', step: '1', max: '1.5' }, 1, '1.5'],
  [{ value: '0', step: '1', min: '0.5' }, -1, '0.5'],
  [{ value: '5', min: '8', max: '2' }, 1, '2'],
  [{ value: '0.25', step: 'any' }, 1, '1.25'],
  [{ value: '' }, -1, '-1'],
  [{ value: '1e-7', step: '1e-7' }, 1, '2e-7'],
  [{ value: '1', step: '0' }, 1, undefined],
  [{ value: '1', max: 'none' }, 1, undefined],
] as const)('%o stepped by %i gives %s', (field, direction, text) =>
  expect(steppedValue({ step: '', min: '', max: '', ...field }, direction)).toBe(text),
)
