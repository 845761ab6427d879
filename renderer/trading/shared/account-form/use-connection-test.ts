import { reactive } from 'vue'
import type { AccountPayload } from './use-account-form'
import { futureAccountApi } from '@/renderer/trading/api/futures-api'

/**
 * The test panel of the account dialog. An interrupted test runs on, but its answer no longer counts. A result that is
 * still shown says nothing of what was typed since, so another press tests again.
 */
export function useConnectionTest() {
  const test = reactive({
    isShown: false,
    state: 'connecting' as 'connecting' | 'failed' | 'succeeded',
    text: '',
  })
  let lastTest = 0

  async function start({ accountName: _name, companyName: _company, ...access }: AccountPayload) {
    if (test.isShown && test.state === 'connecting') return
    const thisTest = ++lastTest
    Object.assign(test, { isShown: true, state: 'connecting', text: '连接中...' })
    const outcome = await futureAccountApi.testFutureAccountConnection(access).then(
      ({ code, message, data }) =>
        code === 0 && data?.success === true
          ? { state: 'succeeded', text: message || '连接成功' }
          : { state: 'failed', text: message || '连接失败' },
      () => ({ state: 'failed', text: '连接失败' }),
    )
    if (thisTest === lastTest) Object.assign(test, outcome)
  }

  function interrupt() {
    lastTest += 1
    test.isShown = false
  }

  return { test, start, interrupt }
}
