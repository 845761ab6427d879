/*
 * Takes the account check through a failed read, an empty list and a list with one account. Only
 * the API call, the session and the toast are replaced, so the error travels its real way to the
 * message.
 */
import { expect, test, vi } from 'vitest'
import { toast } from '@/renderer/ui/overlays/toast'
import { futureAccountApi } from '@/renderer/trading/api/futures-api'
import { useAccountCheck } from './use-account-check'

vi.mock('@/renderer/ui/overlays/toast', () => ({ toast: { error: vi.fn() } }))
vi.mock('@/renderer/shell/auth/session', () => ({ getUserId: () => '7' }))

test('a failed account list is not treated as empty', async () => {
  const read = vi
    .spyOn(futureAccountApi, 'getFutureAccountOptions')
    .mockResolvedValue({ code: 500, message: '服务异常' })
  const hasFutureAccount = useAccountCheck()
  expect(await hasFutureAccount()).toBe(false)
  read.mockResolvedValue({ code: 0, data: [] })
  expect(await hasFutureAccount()).toBe(false)
  // The check also reads once on creation, and that failure is silent: only the two calls of
  // hasFutureAccount leave a toast.
  expect(vi.mocked(toast.error).mock.calls.flat()).toEqual([
    '服务异常',
    '您暂无期货账号，无法新建实盘，请先前往【期货账号】添加。',
  ])
  expect(await useAccountCheck()()).toBe(false)
  read.mockResolvedValue({ code: 0, data: [{ accountId: '88', accountName: '主力' }] })
  // A new check remembers no earlier answer and forces its read, so the added account counts at
  // once.
  expect(await useAccountCheck()()).toBe(true)
})
