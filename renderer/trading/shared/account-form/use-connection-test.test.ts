/*
 * Checks that an interrupted connection test can't write its late result into the panel of the
 * test started after it. The two requests are held open and answered by hand, in order.
 */
import { expect, test, vi } from 'vitest'
import { httpPost } from '@/renderer/shell/http'
import { useConnectionTest } from './use-connection-test'

vi.mock('@/renderer/shell/http', () => ({ httpPost: vi.fn() }))
const post = vi.mocked(httpPost)

test('the response of an interrupted connection test does not reach the next one', async () => {
  const responses: ((response: object) => void)[] = []
  post.mockImplementation(() => new Promise((resolve) => responses.push(resolve as never)))
  const { test: shown, start, interrupt } = useConnectionTest()
  const account = {} as Parameters<typeof start>[0]
  const first = start(account)
  interrupt()
  const second = start(account)
  // A success, so if it got through, the state would no longer be "connecting".
  responses[0]({ code: 0, data: { success: true } })
  await first
  expect(shown).toMatchObject({ isShown: true, state: 'connecting' })
  responses[1]({ code: 0, message: '密码错误', data: { success: false } })
  await second
  expect(shown).toMatchObject({ state: 'failed', text: '密码错误' })
})
