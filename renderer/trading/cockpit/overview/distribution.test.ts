/*
 * Checks that the symbol replaces the variety name only where the list holds another contract of
 * that variety.
 */
import { expect, test } from 'vitest'
import { itemName } from './distribution'

test('two contracts of one variety are told apart', () => {
  const items = [
    { symbol: 'TA605', varietyName: 'PTA' },
    { symbol: 'TA609', varietyName: 'PTA' },
    { symbol: 'MA605', varietyName: '甲醇' },
  ]
  expect(items.map((item) => itemName(item, items))).toEqual(['TA605', 'TA609', '甲醇'])
})
