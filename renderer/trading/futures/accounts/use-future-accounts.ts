import { ref, shallowRef } from 'vue'
import type { ApiEnvelope } from '@/common/envelope'
import { getUserId } from '@/renderer/shell/auth/session'
import { toast } from '@/renderer/ui/overlays/toast'
import { usePoller } from '@/renderer/utils/use-poller'
import { futureAccountApi, type ALL } from '@/renderer/trading/api/futures-api'
import { assertEnvelopeOk } from '@/renderer/trading/api/envelope'
import { reportFailure } from '@/renderer/trading/shared/report-failure'
import { LIST_POLL_INTERVAL_MS, useBackendList } from '../use-backend-list'
import { playDisconnectSound } from '../disconnect-sound'
import type { ListItem } from '../list/list-menu'
import { useAccountLog } from './use-account-log'

/** The user's futures accounts, the selected one with its log, and the connect and disconnect commands. */
export function useFutureAccounts() {
  const list = useBackendList(
    (options) => futureAccountApi.getFutureAccountList(getUserId(), options),
    '获取期货账号数据异常!',
  )
  /** Kept when a load fails, so that the selection survives. */
  const items = shallowRef<ListItem[]>([])
  const selectedId = ref<string | null>(null)
  const log = useAccountLog(selectedId)

  function select(accountId: string | null) {
    if (accountId === selectedId.value) return
    selectedId.value = accountId
    log.clear()
    void log.reload()
  }

  async function load({ logFromTop = false, isPoll = false } = {}): Promise<boolean> {
    const outcome = await list.load({ isPoll })
    if (outcome === 'stale') return false
    if (outcome === 'loaded') {
      const accounts = list.rows.value
      items.value = accounts.map(({ accountId, accountName, status, brokerId }) => {
        return { id: accountId, name: accountName, status, brokerId }
      })
      if (!accounts.some(({ accountId }) => accountId === selectedId.value)) select(accounts[0]?.accountId ?? null)
    }
    void (logFromTop ? log.reload() : log.refresh())
    return outcome === 'loaded'
  }

  async function refresh() {
    if (await load({ logFromTop: true })) toast.success('期货账号数据已刷新')
  }

  async function runCommand(request: Promise<ApiEnvelope>, success: string, failure: string) {
    try {
      toast.success(assertEnvelopeOk(await request, failure).message || success)
    } catch (error) {
      reportFailure(error, failure)
    }
    await load()
  }

  function connect(accountId: string | typeof ALL) {
    const request = futureAccountApi.connectFutureAccount({ accountId, modifyUser: getUserId() })
    return runCommand(request, '连接期货账号成功!', '连接期货账号失败!')
  }

  function disconnect(accountId: string | typeof ALL) {
    void playDisconnectSound('account')
    const request = futureAccountApi.disconnectFutureAccount({ accountId, modifyUser: getUserId() })
    return runCommand(request, '断开期货账号成功!', '断开期货账号失败!')
  }

  void load()
  usePoller(() => load({ isPoll: true }), LIST_POLL_INTERVAL_MS).start()

  return { list, items, selectedId, log, select, load, refresh, connect, disconnect }
}
