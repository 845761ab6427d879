import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { computed, effectScope, shallowRef } from 'vue'
import { toast } from '@/renderer/ui/overlays/toast'
import { readRealAccount } from '@/renderer/trading/api/real-account'
import { reportCliGuideCopied } from '@/renderer/trading/api/cli-entry-api'
import { useCliGuide } from './use-cli-guide'

vi.mock('@/renderer/ui/overlays/toast', () => ({ toast: { success: vi.fn(), error: vi.fn() } }))
vi.mock('@/renderer/trading/api/cli-entry-api', () => ({ reportCliGuideCopied: vi.fn() }))

const cliAccount = (id: number) => readRealAccount({ id, accountMode: 'DIRECT_CLI' })
const selected = shallowRef(cliAccount(5))
const writeText = vi.fn(async (_text: string) => undefined)
let isSameLogin: boolean
const gate = { canUseCliEntry: () => true, captureSessionGuard: () => () => isSameLogin } as never

beforeEach(() => {
  vi.clearAllMocks()
  vi.stubGlobal('navigator', { clipboard: { writeText } })
  isSameLogin = true
  selected.value = cliAccount(5)
})
afterEach(() => vi.unstubAllGlobals())

async function copy(readGuide?: () => Promise<string>) {
  // Without `readGuide` the bridge exists but lacks the method, which is the case outside the full
  // client.
  vi.stubGlobal('desktopApi', { getLiveCliGuide: readGuide })
  // The scope gives the composable's dispose hook an owner. The state is read before the scope
  // stops, and stopping it clears the timer that would reset "copied".
  const scope = effectScope()
  const guide = scope.run(() =>
    useCliGuide(
      computed(() => selected.value),
      gate,
    ),
  )!
  await guide.copyCliGuide()
  const state = guide.state.value
  scope.stop()
  return state
}

test('copying the guide shows a toast and sends telemetry', async () => {
  expect(await copy(async () => '接入指引')).toBe('copied')
  expect(writeText.mock.calls).toEqual([['接入指引']])
  expect(vi.mocked(reportCliGuideCopied).mock.calls).toEqual([[5]])
})

test.each([
  ['another login', () => (isSameLogin = false)],
  ['another account', () => (selected.value = cliAccount(6))],
])('%s while the guide loads: nothing is copied or shown', async (_case, change) => {
  // A failed read counts too: once the login or account has changed, even the error toast must
  // stay away.
  const outcomes = [() => Promise.resolve('接入指引'), () => Promise.reject(new Error('不完整'))]
  for (const outcome of outcomes) {
    // The change happens inside the read, after the copy has noted its login and account. Changing
    // them earlier would test the entry checks instead.
    const read = () => {
      change()
      return outcome()
    }
    isSameLogin = true
    selected.value = cliAccount(5)
    expect(await copy(read)).toBe('idle')
  }
  for (const spy of [writeText, toast.success, toast.error, reportCliGuideCopied]) expect(spy).not.toHaveBeenCalled()
})

test('outside the full client it says what is missing', async () => {
  expect(await copy()).toBe('idle')
  expect(toast.error).toHaveBeenCalledWith('请在完整客户端中复制内置 CLI 接入指引')
})
