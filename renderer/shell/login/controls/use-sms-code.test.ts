import { effectScope, ref } from 'vue'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { toast } from '@/renderer/ui/overlays/toast'
import { authApi } from '../../auth/auth-api'
import { useSmsCode } from './use-sms-code'

vi.mock('@/renderer/ui/overlays/toast', () => ({ toast: { success: vi.fn(), error: vi.fn() } }))
vi.mock('../../auth/auth-api', () => ({ authApi: { getSMSVerifyCode: vi.fn() } }))

const passed = { uid: 'challenge', code: 'secret', durationMs: 812.5 }
const sent = vi.mocked(authApi.getSMSVerifyCode)

function open() {
  const scope = effectScope()
  const phone = { number: ref('13812340086'), callingCode: ref('+86'), validate: () => true }
  return { scope, smsCode: scope.run(() => useSmsCode(phone))! }
}

beforeEach(() => vi.useFakeTimers())
afterEach(() => {
  vi.useRealTimers()
  vi.clearAllMocks()
})

test('sending a code blocks further requests for a minute', async () => {
  sent.mockResolvedValue({ code: '200' })
  const { smsCode } = open()
  smsCode.begin()
  expect(smsCode.isVerifying).toBe(true)
  await smsCode.send(passed)
  const request = {
    countryCode: '86',
    phoneNumber: '13812340086',
    type: 'LOGIN_REGISTER',
    uid: 'challenge',
    captcha: 'secret',
    durationMs: 812.5,
  }
  expect(sent).toHaveBeenCalledWith(request, expect.anything())
  expect(toast.success).toHaveBeenCalledWith('短信验证码已成功发送至 +86-13812340086')

  const shown = [1, 58, 1].map((seconds) => {
    vi.advanceTimersByTime(seconds * 1000)
    smsCode.begin()
    return [smsCode.label, smsCode.isVerifying]
  })
  expect(shown).toEqual([
    ['60秒', false],
    ['2秒', false],
    ['重新获取', true],
  ])
})

test('a code that is being sent is not requested again, and says so until its response', async () => {
  let respond = (_: { code: number }) => {}
  sent.mockReturnValue(new Promise((resolve) => (respond = resolve)))
  const { smsCode } = open()
  const sending = smsCode.send(passed)
  smsCode.begin()
  expect(smsCode).toMatchObject({ label: '发送中…', isVerifying: false })
  respond({ code: 500 })
  await sending
  smsCode.begin()
  expect(smsCode).toMatchObject({ label: '获取验证码', isVerifying: true })
})

test.each([
  ['a refusal', () => sent.mockResolvedValue({ code: 4003, message: '操作太频繁' }), '操作太频繁'],
  ['a refusal without words', () => sent.mockResolvedValue({ code: 500 }), '网络异常,请稍后再试!'],
  ['a failed request', () => sent.mockRejectedValue(new Error('Network Error')), 'Network Error'],
])('%s is shown and starts no countdown', async (_case, response, message) => {
  response()
  const { smsCode } = open()
  await smsCode.send(passed)
  expect(toast.error).toHaveBeenCalledWith(message)
  expect(smsCode.isWaiting).toBe(false)
})

test('an unmounted form keeps no timer, even when the response comes late', async () => {
  sent.mockResolvedValue({ code: 200 })
  const { scope, smsCode } = open()
  const sending = smsCode.send(passed)
  scope.stop()
  await sending
  expect(vi.getTimerCount()).toBe(0)
})
