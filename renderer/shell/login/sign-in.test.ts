import { expect, test, vi } from 'vitest'
import type { ApiEnvelope } from '@/common/envelope'
import { toast } from '@/renderer/ui/overlays/toast'
import { toEnvelope } from '../envelope'
import { awaitLogin } from './sign-in'

vi.mock('@/renderer/ui/overlays/toast', () => ({ toast: { error: vi.fn() } }))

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
