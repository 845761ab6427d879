/*
 * Checks how readRealAccount normalises raw account records: the alternative names, numbers sent
 * as text, defaults for missing values and the choice of the connection status. The cases call the
 * reader directly on literal objects and share no state.
 */
import { expect, test } from 'vitest'
import { readRealAccount } from './real-account'

test('fields are read under every name that backends use, numbers also as text', () => {
  // The accountId ends up as the accountCode, in text form; the realAccountId comes from id.
  const record = {
    id: '7',
    accountId: 88120037,
    name: '主力',
    account_mode: 'direct_cli',
    available: '12.5',
    closeProfit: 3,
  }
  expect(readRealAccount({ ...record, running_asset_units: [{ asset_unit_id: '31' }] })).toMatchObject({
    realAccountId: 7,
    accountCode: '88120037',
    accountName: '主力',
    accountMode: 'DIRECT_CLI',
    availableCash: 12.5,
    cumulativeProfit: 3,
    runningAssetUnitIds: [31],
    connectionStatus: 'DISCONNECTED',
    cliRuntimeStateKnown: false,
  })
  // Null and a placeholder such as "--" must become undefined, not 0, which would look like a real
  // amount.
  expect(readRealAccount({ id: 1, dynamicEquity: null, occupiedMargin: '--' })).toMatchObject({
    accountMode: 'PARTITIONED',
    dynamicEquity: undefined,
    occupiedMargin: undefined,
  })
})

// A non-empty status text beats the flags and is put in capitals. Among the flags syncing comes
// before connecting, and connecting before connected.
test.each([
  [{ connectionStatus: 'connected', syncing: true }, 'CONNECTED'],
  [{ connectionStatus: '', syncing: true, connecting: true }, 'SYNCING'],
  [{ connecting: true, connected: true }, 'CONNECTING'],
  [{ isConnected: 1 }, 'CONNECTED'],
])('%j is %s', (record, status) => {
  expect(readRealAccount({ id: 1, ...record }).connectionStatus).toBe(status)
})
