/*
 * Holds the pending connect or disconnect question and, once it is confirmed, hands the matching
 * command to `runCommand`. Each command supplies a request, a check that rereads the account list
 * to learn the actual state, and a refresh of the page. The check matters because an accepted
 * request doesn't yet mean a connected account.
 */
import { shallowRef } from 'vue'
import type { RealAccount } from '@/renderer/trading/api/real-account'
import { accountOverviewApi } from '@/renderer/trading/api/account-overview-api'
import { codeOf } from '@/renderer/trading/api/envelope'
import { runCommand } from '@/renderer/trading/shared/commands/run-command'
import {
  accountCommandKey,
  CONNECTION_LIMIT_MS,
  isConnected,
  isConnecting,
  type ConnectionAction,
} from './account-state'
import type { AccountsPage } from './use-accounts-page'

async function requestConnection(realAccountId: number) {
  const response = await accountOverviewApi.connect(realAccountId)
  // A success code can still carry a refusal. Only an explicit `accepted: false` throws, so a
  // response without that field passes, and other codes go back unchanged.
  if (codeOf(response) === 0 && response.data?.accepted === false) {
    throw new Error(response.data.connectionError || '恢复连接请求未被受理')
  }
  return response
}

/** Connects and disconnects accounts after confirmation. */
export function useConnectionActions({ selectedAccountId, ...page }: AccountsPage) {
  const question = shallowRef<{ action: ConnectionAction; account: RealAccount }>()

  async function readAccount(realAccountId: number): Promise<RealAccount | undefined> {
    // Undefined covers both an unavailable list and a list without this account, so the checks
    // treat them alike.
    const accounts = await page.loadAccounts()
    return accounts?.find((account) => account.realAccountId === realAccountId)
  }

  /** Reads the account's new state. Its controls don't wait for its open tab. */
  async function refresh(realAccountId: number, isDone: boolean): Promise<void> {
    await page.readAccounts()
    // An unfinished command, or one for an account no longer selected, leaves the open tab's data
    // as it is.
    if (!isDone || realAccountId !== selectedAccountId.value) return
    page.clearTabData()
    void page.loadActiveTab()
  }

  const connect = (account: RealAccount) =>
    runCommand({
      key: accountCommandKey('connect', account.realAccountId),
      subject: page.subjectOf(account),
      send: () => requestConnection(account.realAccountId),
      done: () => '账号连接已恢复',
      failed: '恢复连接失败',
      // Gives true once connected, an error text when an accepted attempt ended in FAILED, and
      // false otherwise, also when the account wasn't found. FAILED with an empty
      // `connectionError` gives '账号连接失败'.
      async check(isAccepted) {
        const present = await readAccount(account.realAccountId)
        if (!present || isConnected(present)) return present !== undefined
        // Without a response, this may be the failure of an earlier attempt.
        return isAccepted && present.connectionStatus === 'FAILED' && (present.connectionError || '账号连接失败')
      },
      late: { text: '账号连接超时，请稍后重试', afterMs: CONNECTION_LIMIT_MS },
      refresh: (isDone) => refresh(account.realAccountId, isDone),
    })

  const disconnect = (account: RealAccount) =>
    runCommand({
      key: accountCommandKey('disconnect', account.realAccountId),
      ends: accountCommandKey('connect', account.realAccountId),
      subject: page.subjectOf(account),
      send: () => accountOverviewApi.disconnect(account.realAccountId),
      done: () => '账号已断开',
      failed: '断开失败',
      async check() {
        const present = await readAccount(account.realAccountId)
        // A connection still being set up doesn't count as disconnected, and a missing account
        // proves nothing.
        return present !== undefined && !isConnected(present) && !isConnecting(present)
      },
      refresh: (isDone) => refresh(account.realAccountId, isDone),
    })

  async function confirm(): Promise<void> {
    if (!question.value) return
    const { action, account } = question.value
    // Cleared before the command is awaited, so a second confirm finds no question and sends
    // nothing.
    question.value = undefined
    await (action === 'connect' ? connect : disconnect)(account)
  }

  return { question, confirm }
}
