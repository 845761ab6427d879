import { expect, test, vi } from 'vitest'
import type { ApiEnvelope } from '@/common/envelope'
import { toast } from '@/renderer/ui/overlays/toast'
import { restoreAuthTokenToLocalStorage } from '../auth/session'
import { toEnvelope } from '../envelope'
import { stubPage } from '../testing/page'
import { awaitLogin, signIn } from './sign-in'

vi.mock('@/renderer/ui/overlays/toast', () => ({ toast: { error: vi.fn() } }))
vi.mock('../auth/auth-api', () => ({ authApi: { getUserInfo: () => Promise.reject(new Error('HTTP 500')) } }))

test.each([[null], ['<html>'], [{ code: 200, data: {} }], [{ code: 200, data: { token: 7 }, message: {} }]])(
  'the response %j is neither a login nor a refusal',
  async (body) => {
    vi.mocked(toast.error).mockClear()
    const { data, isRefused } = await awaitLogin(Promise.resolve(toEnvelope(body as ApiEnvelope<string>)))
    expect(data).toBeUndefined()
    expect(isRefused).toBeFalsy()
    expect(toast.error).toHaveBeenCalledExactlyOnceWith('网络异常,请稍后再试!')
  },
)

test('nothing of an earlier login that is still stored gets into a new one, nor into its next window', async () => {
  const { storage, bridge } = stubPage({ token: 'earlier', userid: '3', userinfo: '{"id":3}' })
  let saved: object | null = { token: 'earlier', userId: '3' }
  bridge.getAuthToken.mockImplementation(async () => saved)
  bridge.clearAuthToken.mockImplementation(async () => {
    saved = null
  })
  await signIn('new')
  await restoreAuthTokenToLocalStorage()
  expect(Object.fromEntries(storage)).toEqual({ token: 'new' })
})
