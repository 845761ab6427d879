import { onScopeDispose, reactive, shallowRef } from 'vue'
import { toast } from '@/renderer/ui/overlays/toast'
import type { RealAccount } from '@/renderer/trading/api/real-account'
import { accountOverviewApi } from '@/renderer/trading/api/account-overview-api'
import { assertEnvelopeOk } from '@/renderer/trading/api/envelope'
import { reportFailure } from '@/renderer/trading/shared/report-failure'
import type { ConnectionAction } from './account-state'
import type { AccountsPage } from './use-accounts-page'
import { waitForAccountConnected } from './wait-for-connection'

const FAILURES = { connect: '恢复连接失败', disconnect: '断开失败' }

/** Connects and disconnects accounts after confirmation; several accounts can be pending at once. */
export function useConnectionActions({ accounts, selectedAccountId, ...page }: AccountsPage) {
  const pending = reactive(new Map<number, ConnectionAction>())
  const question = shallowRef<{ action: ConnectionAction; account: RealAccount }>()
  const left = new AbortController()
  onScopeDispose(() => left.abort())

  async function connect(realAccountId: number): Promise<void> {
    const { data } = assertEnvelopeOk(await accountOverviewApi.connect(realAccountId), FAILURES.connect)
    if (data?.accepted === false) throw new Error(data.connectionError || '恢复连接请求未被受理')
    left.signal.throwIfAborted()
    await waitForAccountConnected(async () => {
      await page.loadAccounts()
      return accounts.value.find((account) => account.realAccountId === realAccountId)
    }, left.signal)
  }

  async function disconnect(realAccountId: number): Promise<void> {
    assertEnvelopeOk(await accountOverviewApi.disconnect(realAccountId), FAILURES.disconnect)
  }

  async function run(action: ConnectionAction, realAccountId: number): Promise<void> {
    try {
      await (action === 'connect' ? connect(realAccountId) : disconnect(realAccountId))
    } catch (error) {
      if (left.signal.aborted) return
      reportFailure(error, FAILURES[action])
      // If this reload fails, the next poll retries.
      await page.loadAccounts().catch(() => undefined)
      return
    }
    if (left.signal.aborted) return
    if (action === 'disconnect') await page.readAccounts()
    if (realAccountId === selectedAccountId.value) {
      page.clearTabData()
      await page.loadActiveTab()
    }
    toast.success(action === 'connect' ? '账号连接已恢复' : '账号已断开')
  }

  async function confirm(): Promise<void> {
    if (!question.value) return
    const { action, account } = question.value
    question.value = undefined
    pending.set(account.realAccountId, action)
    await run(action, account.realAccountId)
    pending.delete(account.realAccountId)
  }

  return { pending, question, confirm }
}
