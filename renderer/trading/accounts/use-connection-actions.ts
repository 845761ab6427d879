import { shallowRef } from 'vue'
import { toast } from '@/renderer/ui/overlays/toast'
import type { RealAccount } from '@/renderer/trading/api/real-account'
import { accountOverviewApi } from '@/renderer/trading/api/account-overview-api'
import { codeOf } from '@/renderer/trading/api/envelope'
import { runCommand, withSubject } from '@/renderer/trading/shared/commands/run-command'
import { accountCommandKey, isConnected, isConnecting, type ConnectionAction } from './account-state'
import type { AccountsPage } from './use-accounts-page'

async function requestConnection(realAccountId: number) {
  const response = await accountOverviewApi.connect(realAccountId)
  if (codeOf(response) === 0 && response.data?.accepted === false) {
    throw new Error(response.data.connectionError || '恢复连接请求未被受理')
  }
  return response
}

/** Connects and disconnects accounts after confirmation. */
export function useConnectionActions({ selectedAccountId, ...page }: AccountsPage) {
  const question = shallowRef<{ action: ConnectionAction; account: RealAccount }>()

  async function readAccount(realAccountId: number): Promise<RealAccount | undefined> {
    const accounts = await page.loadAccounts()
    return accounts?.find((account) => account.realAccountId === realAccountId)
  }

  const connect = (realAccountId: number, subject: () => string | undefined) =>
    runCommand({
      subject,
      key: accountCommandKey('connect', realAccountId),
      isSeen: true,
      failed: '恢复连接失败',
      send: () => requestConnection(realAccountId),
      async check(isAccepted) {
        const account = await readAccount(realAccountId)
        if (!account || isConnected(account)) return account !== undefined
        // Without a response, this may be the failure of an earlier attempt.
        return isAccepted && account.connectionStatus === 'FAILED' && (account.connectionError || '账号连接失败')
      },
      late: { text: '账号连接超时，请稍后重试', afterMs: 90_000 },
    })

  const disconnect = (realAccountId: number, subject: () => string | undefined) =>
    runCommand({
      subject,
      key: accountCommandKey('disconnect', realAccountId),
      undoes: accountCommandKey('connect', realAccountId),
      isRepeatable: true,
      failed: '断开失败',
      send: () => accountOverviewApi.disconnect(realAccountId),
      async check() {
        const account = await readAccount(realAccountId)
        return account !== undefined && !isConnected(account) && !isConnecting(account)
      },
      refresh: page.readAccounts,
    })

  async function confirm(): Promise<void> {
    if (!question.value) return
    const { action, account } = question.value
    const { realAccountId } = account
    question.value = undefined
    const subject = () => page.subjectOf(account)
    const response = await (action === 'connect' ? connect : disconnect)(realAccountId, subject)
    if (!response) return
    if (realAccountId === selectedAccountId.value) {
      page.clearTabData()
      await page.loadActiveTab()
    }
    toast.success(withSubject({ subject }, action === 'connect' ? '账号连接已恢复' : '账号已断开'))
  }

  return { question, confirm }
}
