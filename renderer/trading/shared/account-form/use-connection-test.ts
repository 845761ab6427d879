import { reactive } from 'vue'
import { useLatest } from '@/renderer/utils/use-latest'
import type { FutureAccountPayload } from '@/renderer/trading/api/futures-records'
import { futureAccountApi } from '@/renderer/trading/api/futures-api'
import { assertEnvelopeOk, describeRequestError } from '@/renderer/trading/api/envelope'

async function runTest(access: Omit<FutureAccountPayload, 'accountName' | 'companyName'>) {
  try {
    const { message, data } = assertEnvelopeOk(await futureAccountApi.testFutureAccountConnection(access), '连接失败')
    return data?.success === true
      ? { state: 'succeeded', text: message || '连接成功' }
      : { state: 'failed', text: message || '连接失败' }
  } catch (error) {
    return { state: 'failed', text: describeRequestError(error, '连接失败') }
  }
}

/**
 * The test panel of the account dialog. An interrupted test keeps running, but its response is ignored. A result on
 * screen does not cover later edits, so another press tests again.
 */
export function useConnectionTest() {
  const test = reactive({
    isShown: false,
    state: 'connecting' as 'connecting' | 'failed' | 'succeeded',
    text: '',
  })
  const latest = useLatest()

  async function start({ accountName: _name, companyName: _company, ...access }: FutureAccountPayload) {
    if (test.isShown && test.state === 'connecting') return
    Object.assign(test, { isShown: true, state: 'connecting', text: '连接中...' })
    const outcome = await latest(() => runTest(access))
    if (outcome) Object.assign(test, outcome)
  }

  function interrupt() {
    latest.abort()
    test.isShown = false
  }

  return { test, start, interrupt }
}
