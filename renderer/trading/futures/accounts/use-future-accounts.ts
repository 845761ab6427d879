import { ref, shallowRef } from 'vue'
import { getUserId } from '@/renderer/shell/auth/session'
import { toast } from '@/renderer/ui/overlays/toast'
import { usePoller } from '@/renderer/utils/use-poller'
import { futureAccountApi, type ALL } from '@/renderer/trading/api/futures-api'
import { askBackend } from '@/renderer/trading/shared/ask-backend'
import { LIST_POLL_INTERVAL_MS, useBackendList } from '../use-backend-list'
import { playDisconnectSound } from '../disconnect-sound'
import type { ListItem } from '../list/list-menu'
import { useAccountLog } from './use-account-log'

/** The user's futures accounts, the selected one with its log, and what can be done with their connections. */
export function useFutureAccounts() {
  const list = useBackendList(
    (options) => futureAccountApi.getFutureAccountList(getUserId(), options),
    '获取期货账号数据异常!',
  )
  /** Stay when a read fails, so that the selected account keeps its place. */
  const items = shallowRef<ListItem[]>([])
  const selectedId = ref<string | null>(null)
  const log = useAccountLog(selectedId)

  function select(accountId: string | null) {
    if (accountId === selectedId.value) return
    selectedId.value = accountId
    log.clear()
    void log.reload()
  }

  async function load({ logFromTop = false } = {}): Promise<boolean> {
    const outcome = await list.load()
    if (outcome === 'overtaken') return false
    if (outcome === 'read') {
      const accounts = list.rows.value
      items.value = accounts.map(({ accountId, accountName, status, brokerId }) => {
        return { id: accountId, name: accountName, status, brokerId }
      })
      if (!accounts.some(({ accountId }) => accountId === selectedId.value)) select(accounts[0]?.accountId ?? null)
    }
    void (logFromTop ? log.reload() : log.refresh())
    return outcome === 'read'
  }

  async function refresh() {
    if (await load({ logFromTop: true })) toast.success('期货账号数据已刷新')
  }

  async function connect(accountId: string | typeof ALL) {
    const request = futureAccountApi.connectFutureAccount({ accountId, modifyUser: getUserId() })
    const answer = await askBackend(request, '连接期货账号失败!')
    if (answer) toast.success(answer.message || '连接期货账号成功!')
    await load()
  }

  async function disconnect(accountId: string | typeof ALL) {
    void playDisconnectSound('account')
    const request = futureAccountApi.disconnectFutureAccount({ accountId, modifyUser: getUserId() })
    const answer = await askBackend(request, '断开期货账号失败!')
    if (answer) toast.success(answer.message || '断开期货账号成功!')
    await load()
  }

  void load()
  usePoller(() => load(), LIST_POLL_INTERVAL_MS).start()

  return { list, items, selectedId, log, select, load, refresh, connect, disconnect }
}
