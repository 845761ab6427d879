/*
 * Checks which failures of the allocation request make the API ask the overview instead, and how a
 * deletion builds its URL. The HTTP module is replaced by mocks, so no request leaves the test.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { httpDelete, httpGet } from '@/renderer/shell/http'
import { accountOverviewApi } from './account-overview-api'

vi.mock('@/renderer/shell/http', () => ({
  httpGet: vi.fn(),
  httpDelete: vi.fn(),
  // An object with a `response` key counts as an HTTP error here, so the plain objects from
  // `refused` qualify and `new Error` doesn't.
  isHttpRequestError: (error: unknown) => !!error && typeof error === 'object' && 'response' in error,
}))
const get = vi.mocked(httpGet)
// Cases without a fallback leave the second queued answer unused; the reset keeps it from reaching
// the next test.
beforeEach(() => vi.resetAllMocks())

const notAnId = { field: 'path.real_account_id', type: 'int_parsing' }
const refused = (status: number, errors?: unknown) => ({ response: { status, data: { data: { errors } } } })

test.each([
  [refused(404), true],
  [refused(405), true],
  [refused(422, [notAnId]), true],
  [refused(422, [notAnId, notAnId]), false],
  [refused(422, [{ ...notAnId, type: 'missing' }]), false],
  [refused(500), false],
  [new Error('no response'), false],
])('%j falls back from the allocation options to the overview: %s', async (failure, fallsBack) => {
  get.mockRejectedValueOnce(failure).mockResolvedValueOnce({ code: 0, data: [{ id: 7 }] })
  const request = accountOverviewApi.getAllocationOptions()
  if (fallsBack)
    expect(await request).toMatchObject({ data: [{ realAccountId: 7, allocationSnapshotAvailable: false }] })
  else await expect(request).rejects.toBe(failure)
  expect(get).toHaveBeenCalledTimes(fallsBack ? 2 : 1)
})

test('a deletion sends the confirmation, operator and reason in its URL', async () => {
  await accountOverviewApi.deleteAccount(7, false, '0', '期货账号 页面')
  // Form encoding turns the space in the reason into '+' and the Chinese characters into UTF-8
  // percent escapes.
  expect(vi.mocked(httpDelete).mock.calls).toEqual([
    [
      '/api/v1/accountHierarchy/realAccounts/7?confirmPositionWarning=false&operator=0&reason=%E6%9C%9F%E8%B4%A7%E8%B4%A6%E5%8F%B7+%E9%A1%B5%E9%9D%A2',
    ],
  ])
})
