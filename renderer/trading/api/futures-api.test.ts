/*
 * Checks how the target of a command reaches the request body: `ALL` leaves the id out, a real id
 * is sent, and an undefined or empty id rejects before any request is made.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { httpPost } from '@/renderer/shell/http'
import { ALL, firmofferApi, futureAccountApi } from './futures-api'

vi.mock('@/renderer/shell/http', () => ({ httpPost: vi.fn(async () => ({ code: 0 })) }))
const post = vi.mocked(httpPost)

beforeEach(() => {
  vi.clearAllMocks()
})

test('only an explicit "all" acts on everything', async () => {
  await futureAccountApi.connectFutureAccount({ accountId: ALL, modifyUser: '7' })
  await firmofferApi.stopFirmoffer({ productStrategyId: 5, modifyUser: '7' })
  expect(post.mock.calls.map(([, body]) => body)).toEqual([
    { modifyUser: '7' },
    { modifyUser: '7', productStrategyId: 5 },
  ])

  // Forgets the two calls above, so that the last assertion sees only the commands without an id.
  post.mockClear()
  const missing = undefined as unknown as number
  await expect(firmofferApi.startFirmoffer({ productStrategyId: missing, modifyUser: '7' })).rejects.toThrow()
  await expect(futureAccountApi.disconnectFutureAccount({ accountId: '', modifyUser: '7' })).rejects.toThrow()
  expect(post).not.toHaveBeenCalled()
})
