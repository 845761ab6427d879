import { expect, test, vi } from 'vitest'
import { userEvent } from 'vitest/browser'
import { render } from 'vitest-browser-vue'
import { authApi } from '../../auth/auth-api'
import LoginSecurityVerify from './LoginSecurityVerify.vue'

vi.mock('../../auth/auth-api', () => ({ authApi: { getSlideVerifyCode: vi.fn() } }))

function drag(by: number) {
  const thumb = document.querySelector('.thumb')!
  thumb.dispatchEvent(new PointerEvent('pointerdown', { clientX: 100, bubbles: true }))
  window.dispatchEvent(new PointerEvent('pointermove', { clientX: 100 + by }))
  window.dispatchEvent(new PointerEvent('pointerup', { clientX: 100 + by }))
}

test('the thumb must be dragged almost to the end; success is reported after a delay', async () => {
  vi.mocked(authApi.getSlideVerifyCode).mockResolvedValue({
    code: 200,
    data: { challengeId: 'challenge', verificationCode: 'secret' },
  })
  const check = render(LoginSecurityVerify)
  await vi.waitFor(() => expect(document.querySelector('.thumb')).toBeTruthy())

  drag(274)
  await expect.element(check.getByText('验证未通过，请重试')).toBeInTheDocument()
  await vi.waitFor(() => expect(document.querySelector<HTMLElement>('.thumb')!.style.transform).toBe('translateX(0px)'))

  drag(275)
  await expect.element(check.getByText('已完成验证')).toBeInTheDocument()
  expect(check.emitted('verify-success')).toBeUndefined()
  await vi.waitFor(() => expect(check.emitted('dialog-close')).toHaveLength(1), 2000)
  expect(check.emitted('verify-success')).toEqual([
    [{ uid: 'challenge', code: 'secret', durationMs: expect.any(Number) }],
  ])
})

test('arrow keys move the thumb under the same rules', async () => {
  vi.mocked(authApi.getSlideVerifyCode).mockResolvedValue({
    code: 200,
    data: { challengeId: 'challenge', verificationCode: 'secret' },
  })
  const check = render(LoginSecurityVerify)
  const thumb = check.getByRole('slider')
  await expect.element(thumb).toHaveFocus()
  await userEvent.keyboard('{ArrowRight>19/}')
  await expect.element(thumb).toHaveAttribute('aria-valuenow', '95')
  await userEvent.keyboard('{Tab}')
  await expect.element(check.getByText('验证未通过，请重试')).toBeInTheDocument()
  await expect.element(thumb).toHaveAttribute('aria-valuenow', '0')

  ;(thumb.element() as HTMLElement).focus()
  await userEvent.keyboard('{ArrowRight>10/}{ArrowRight>12/}')
  await expect.element(check.getByText('已完成验证')).toBeInTheDocument()
  await vi.waitFor(() => expect(check.emitted('verify-success')).toHaveLength(1), 2000)
})

test('a drag waits for a late challenge, and the next one after a failure requests another', async () => {
  const challengeOf = vi.mocked(authApi.getSlideVerifyCode).mockReset()
  let fail = (_error: Error) => {}
  challengeOf.mockReturnValueOnce(new Promise((_resolve, reject) => (fail = reject)))
  const check = render(LoginSecurityVerify)
  await vi.waitFor(() => expect(document.querySelector('.thumb')).toBeTruthy())
  drag(280)
  await expect.element(check.getByText('正在验证…')).toBeInTheDocument()
  fail(new Error('timeout'))
  await vi.waitFor(() => expect(document.querySelector<HTMLElement>('.thumb')!.style.transform).toBe('translateX(0px)'))

  challengeOf.mockResolvedValueOnce({ code: 200, data: { challengeId: 'second', verificationCode: 'secret' } })
  drag(280)
  await vi.waitFor(() => expect(check.emitted('dialog-close')).toHaveLength(1), 2000)
  expect(check.emitted('verify-success')).toEqual([[expect.objectContaining({ uid: 'second' })]])
  expect(challengeOf).toHaveBeenCalledTimes(2)
})
