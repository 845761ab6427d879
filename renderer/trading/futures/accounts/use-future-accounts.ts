/*
 * Keeps the list of futures accounts, the selection and the selected account's log in step, and
 * sends connect and disconnect commands. Each new list passes through a watcher that repairs the
 * selection, and a changed selection restarts the log. List and log are also polled every 30
 * seconds. Call it inside a component's setup or an effect scope, since the watcher and the
 * polling end with that scope.
 */
import { computed, ref, watch } from 'vue'
import { getUserId } from '@/renderer/shell/auth/session'
import { toast } from '@/renderer/ui/overlays/toast'
import { usePoller } from '@/renderer/utils/use-poller'
import { ALL, futureAccountApi } from '@/renderer/trading/api/futures-api'
import { listCommandKey } from '@/renderer/trading/shared/commands/list-command-key'
import { runCommand } from '@/renderer/trading/shared/commands/run-command'
import { useSubject } from '@/renderer/trading/shared/commands/subject'
import { useRecord } from '@/renderer/trading/shared/records/use-record'
import { reported } from '@/renderer/trading/shared/report-failure'
import { playDisconnectSound } from '../disconnect-sound'
import { FutureAccountStatus, isAtRest } from '../status'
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
  const nameRecord = useSubject(selectedId)
  // Ids are compared as strings, so a numeric id still finds its account; an id that is not listed
  // gets no name.
  const subjectOf = (id: ListItem['id'] | symbol) =>
    nameRecord(id, id === ALL ? '全部期货账号' : items.value.find((item) => String(item.id) === String(id))?.name)

  function select(accountId: string | null) {
    if (accountId === selectedId.value) return
    // The id must change before the reload, because the log reads it from this ref. With null the
    // log is only cleared.
    selectedId.value = accountId
    log.clear()
    void log.reload()
  }

  // Keeps a selection that is still listed, otherwise takes the first account, or null for an
  // empty list. The sync flush makes this happen as the list changes, before load goes on to the
  // log.
  watch(
    accounts,
    (listed) => {
      if (!listed.some(({ accountId }) => accountId === selectedId.value)) select(listed[0]?.accountId ?? null)
    },
    { flush: 'sync' },
  )

  async function load({ logFromTop = false } = {}): Promise<boolean> {
    const isLoaded = await reported(list.load(), LIST_FAILED)
    // Not awaited: the result tells only whether the list loaded.
    void (logFromTop ? log.reload() : log.refresh())
    return isLoaded
  }

  async function refresh() {
    if (await load({ logFromTop: true })) toast.success('期货账号数据已刷新')
  }

  async function changeConnection(accountId: string | typeof ALL, isWanted: boolean): Promise<void> {
    const name = isWanted ? '连接期货账号' : '断开期货账号'
    // A disconnect names the connect command that it ends, so an unanswered connect does not block
    // a later one.
    const ended = accountId === ALL ? 'connect' : listCommandKey('connect', accountId)
    const send = isWanted ? futureAccountApi.connectFutureAccount : futureAccountApi.disconnectFutureAccount
    await runCommand({
      key: listCommandKey(isWanted ? 'connect' : 'disconnect', accountId),
      ends: isWanted ? undefined : ended,
      subject: subjectOf(accountId),
      send: () => send({ accountId, modifyUser: getUserId() }),
      done: (message) => message || `${name}成功!`,
      failed: `${name}失败!`,
      // Judges success by the accounts' statuses after a new poll, not by the response to the
      // command. For ALL, one account that is not yet in the wanted state keeps the check false.
      async check() {
        if (!(await list.poll())) return false
        const concerned = accounts.value.filter((account) => accountId === ALL || account.accountId === accountId)
        const isDone = isWanted ? (status: number | null) => status === FutureAccountStatus.CONNECTED : isAtRest
        // Without the length test, every would be true for an empty list and report an unlisted
        // account as done.
        return concerned.length > 0 && concerned.every(({ status }) => isDone(status))
      },
      refresh: () => load(),
    })
  }

  const connect = (accountId: string | typeof ALL) => changeConnection(accountId, true)

  function disconnect(accountId: string | typeof ALL) {
    // The sound starts alongside the command and does not delay it.
    void playDisconnectSound('account')
    return changeConnection(accountId, false)
  }

  void load()
  for (const poll of [list.poll, log.refresh]) usePoller(poll, POLL_MS).start()

  return { accounts, reads: list.reads, items, selectedId, log, select, load, refresh, connect, disconnect }
}
