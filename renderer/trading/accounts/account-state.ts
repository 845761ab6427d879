import type { RealAccount } from '@/renderer/trading/api/real-account'
import { isBusy, isUnderWay } from '@/renderer/trading/shared/commands/under-way'
import { measureAge } from '@/renderer/utils/steady-now'

export type ConnectionAction = 'connect' | 'disconnect'
const ACCOUNT_ACTIONS = ['connect', 'disconnect', 'delete', 'mode of'] as const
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

/** How long a connection is waited for. */
export const CONNECTION_LIMIT_MS = 90_000
/** For how long each account has been connecting, and how long ago it was read. The window remembers it, whatever page is shown. */
const connecting = new Map<number, { age: () => number; readAge: () => number }>()

/** Call with each account that was read. */
export function noteConnecting(account: RealAccount): void {
  const { realAccountId } = account
  if (!isConnecting(account) && !runs(account, 'connect')) {
    connecting.delete(realAccountId)
    return
  }
  const known = connecting.get(realAccountId)
  // Nothing is read while the page is left or hidden. After a long time, this is another connection.
  const isSame = known && known.readAge() < CONNECTION_LIMIT_MS
  connecting.set(realAccountId, { age: isSame ? known.age : measureAge(), readAge: measureAge() })
}

/** Whether the account's controls wait. A connection that hangs does not keep them: its server's address may be wrong. */
export function hasCommand(account: RealAccount): boolean {
  if (ACCOUNT_ACTIONS.some((action) => runs(account, action))) return true
  const age = connecting.get(account.realAccountId)?.age() ?? 0
  return isConnecting(account) && age < CONNECTION_LIMIT_MS
}

export const modeLabel = (isCli: boolean) => (isCli ? '实盘客户端 CLI' : '资金单元')
