/*
 * Checks with a mocked HTTP layer that `stopAll` passes both a loading text and the 45 s limit as
 * request options.
 */
import { expect, test, vi } from 'vitest'
import { httpPost } from '@/renderer/shell/http'
import { liveTradingApi } from './live-trading-api'

vi.mock('@/renderer/shell/http', () => ({ httpPost: vi.fn() }))

test('a command that covers the window has a time limit', async () => {
  await liveTradingApi.stopAll(1, '7')
  expect(vi.mocked(httpPost).mock.lastCall?.[2]).toEqual({ showLoading: expect.any(String), timeout: 45_000 })
})
