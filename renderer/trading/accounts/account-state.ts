import type { RealAccount } from '@/renderer/trading/api/real-account'
import { isBusy, isUnderWay } from '@/renderer/trading/shared/commands/under-way'

export type ConnectionAction = 'connect' | 'disconnect'
export const ACCOUNT_ACTIONS = ['connect', 'disconnect', 'delete', 'mode of'] as const
export type AccountAction = (typeof ACCOUNT_ACTIONS)[number]

/** Names a command on an account. */
export const accountCommandKey = (action: AccountAction, realAccountId: number) => `${action} account ${realAccountId}`

export const isDirectCli = (account: RealAccount) => account.accountMode === 'DIRECT_CLI'
export const isConnected = (account: RealAccount) => account.connectionStatus === 'CONNECTED'
export const isConnecting = (account: RealAccount) =>
  account.connectionStatus === 'CONNECTING' || account.connectionStatus === 'SYNCING'

export const nameOf = (account: RealAccount) => account.accountName || '期货账号'
export const titleOf = (account: RealAccount) => `${nameOf(account)} · ${account.accountCode}`

/**
 * A connected account can be disconnected, also while its connection still waits for a response or an earlier
 * disconnection hangs. Another one is connected only after its disconnection has ended.
 */
export function runs(account: RealAccount, action: AccountAction): boolean {
  const key = accountCommandKey(action, account.realAccountId)
  if (action === 'connect') return isBusy(key) && !isConnected(account)
  return action === 'disconnect' && !isConnected(account) ? isUnderWay(key) : isBusy(key)
}

export const modeLabel = (isCli: boolean) => (isCli ? '实盘客户端 CLI' : '资金单元')
