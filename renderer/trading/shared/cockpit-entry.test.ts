/*
 * Checks the links to the cockpit and the reader of their query against each other: the links drop
 * keys without a value, and the reader turns the texts back into checked numbers and lists.
 */
import { expect, test } from 'vitest'
import { cockpitLinks, readCockpitEntry } from './cockpit-entry'

const netting = { assetUnitId: '31', activity: 'comparison', source: 'netting-summary' }

test.each([
  [cockpitLinks.runningUnits(7, 31), { realAccountId: '7', assetUnitId: '31' }],
  [cockpitLinks.runningUnits(7), { realAccountId: '7' }],
  [cockpitLinks.nettingBatch(31, 'CU2603', 9), { ...netting, symbol: 'CU2603', nettingHistoryId: '9' }],
  [cockpitLinks.nettingBatch(31, '', 0), netting],
  [cockpitLinks.performanceRow(31), { assetUnitId: '31', source: 'account-performance' }],
])('a link leaves out keys without a value: %j', (link, query) => {
  expect(link).toEqual({ name: 'live-trading', query })
})

test('the reader keeps valid values only', () => {
  const lists = { signalIds: '4,0,x,2.5,6', directions: 'long,NET,SHORT,LONG' }
  // Of the ids, 0, "x" and 2.5 are no positive integers; "NET" is no direction, and the second
  // "LONG" is a duplicate.
  expect(readCockpitEntry({ ...cockpitLinks.nettingBatch(31, 'CU2603', 9).query, ...lists })).toEqual({
    ...netting,
    assetUnitId: 31,
    symbol: 'CU2603',
    nettingHistoryId: 9,
    signalIds: [4, 6],
    directions: ['LONG', 'SHORT'],
  })
  // The signal ids are valid but dropped, as the source isn't "netting-summary".
  expect(readCockpitEntry({ realAccountId: '7', signalIds: '4' })).toEqual({
    symbol: '',
    signalIds: [],
    directions: [],
  })
})
