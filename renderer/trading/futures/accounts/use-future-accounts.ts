import { computed, ref, watch } from 'vue'
import type { ApiEnvelope } from '@/common/envelope'
import { getUserId } from '@/renderer/shell/auth/session'
import { toast } from '@/renderer/ui/overlays/toast'
import { usePoller } from '@/renderer/utils/use-poller'
import { futureAccountApi, type ALL } from '@/renderer/trading/api/futures-api'
import { assertEnvelopeOk } from '@/renderer/trading/api/envelope'
import { useRecord } from '@/renderer/trading/shared/records/use-record'
import { reported, reportFailure } from '@/renderer/trading/shared/report-failure'
import { playDisconnectSound } from '../disconnect-sound'
import type { ListItem } from '../list/list-menu'
import { useAccountLog } from './use-account-log'

const POLL_MS = 30_000
const LIST_FAILED = '获取期货账号数据异常!'

/** The user's futures accounts, the selected one with its log, and the connect and disconnect commands. */
export function useFutureAccounts() {
  const list = useRecord((options) => futureAccountApi.getFutureAccountList(getUserId(), options), LIST_FAILED)
  const accounts = computed(() => list.data.value ?? [])
  const items = computed(() =>
    accounts.value.map(({ accountId, accountName, status, brokerId }): ListItem => {
      return { id: accountId, name: accountName, status, brokerId }
    }),
  )
  const selectedId = ref<string | null>(null)
  const log = useAccountLog(selectedId)

  function select(accountId: string | null) {
    if (accountId === selectedId.value) return
    selectedId.value = accountId
    log.clear()
    void log.reload()
  }

  watch(
    accounts,
    (listed) => {
      if (!listed.some(({ accountId }) => accountId === selectedId.value)) select(listed[0]?.accountId ?? null)
    },
    { flush: 'sync' },
  )

  async function load({ logFromTop = false, isPoll = false } = {}): Promise<boolean> {
    const isLoaded = await (isPoll ? list.poll() : reported(list.load(), LIST_FAILED))
    void (logFromTop ? log.reload() : log.refresh())
    return isLoaded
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
  usePoller(() => load({ isPoll: true }), POLL_MS).start()

  return { accounts, reads: list.reads, items, selectedId, log, select, load, refresh, connect, disconnect }
}
