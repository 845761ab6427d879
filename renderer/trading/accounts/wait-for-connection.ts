import type { RealAccount } from '@/renderer/trading/api/real-account'

const READS = 90
const READ_EVERY_MS = 1000

/** Polls the account until it is connected. Throws when the connection fails, on timeout, or when aborted. */
export async function waitForAccountConnected(
  read: () => Promise<RealAccount | undefined>,
  signal: AbortSignal,
): Promise<void> {
  for (let reads = 1; ; reads++) {
    const account = await read()
    signal.throwIfAborted()
    if (account?.connectionStatus === 'CONNECTED') return
    if (account?.connectionStatus === 'FAILED') throw new Error(account.connectionError || '账号连接失败')
    if (reads === READS) throw new Error('账号连接超时，请稍后重试')
    await new Promise((resolve) => setTimeout(resolve, READ_EVERY_MS))
    signal.throwIfAborted()
  }
}
