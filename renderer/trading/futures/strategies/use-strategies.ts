/*
 * Polls the user's live strategies, keeps one of them selected and ties a log to that selection.
 * Menu items, the selected record and the command subjects derive from the one list, so each read
 * updates them together. A change of selection goes through `select`, which empties the log and
 * reads it for the new id.
 */
import { computed, ref, watch } from 'vue'
import { getUserId } from '@/renderer/shell/auth/session'
import { toast } from '@/renderer/ui/overlays/toast'
import { usePoller } from '@/renderer/utils/use-poller'
import { ALL, firmofferApi } from '@/renderer/trading/api/futures-api'
import type { StrategyId } from '@/renderer/trading/api/futures-records'
import { useSubject } from '@/renderer/trading/shared/commands/subject'
import { useRecord } from '@/renderer/trading/shared/records/use-record'
import { reported } from '@/renderer/trading/shared/report-failure'
import type { ListItem } from '../list/list-menu'
import { useStrategyLog } from './use-strategy-log'

const POLL_MS = 30_000
const LIST_FAILED = '获取实盘列表数据异常!'

/** The user's live strategies and the selected one with its log. */
export function useStrategies() {
  const list = useRecord((options) => firmofferApi.getFirmofferList(getUserId(), options), LIST_FAILED)
  const strategies = computed(() => list.data.value ?? [])
  const selectedId = ref<StrategyId | null>(null)
  // Ids are compared as strings, so 12 and "12" name the same strategy. This is undefined once the
  // selected one has left the list.
  const selected = computed(() => strategies.value.find(({ id }) => String(id) === String(selectedId.value)))
  const items = computed(() =>
    strategies.value.map(({ id, name, status, accountName }): ListItem => ({ id, name, status, accountName })),
  )
  const log = useStrategyLog(selectedId)
  const nameRecord = useSubject(selectedId)
  const subjectOf = (id: ListItem['id'] | symbol) =>
    nameRecord(id, id === ALL ? '全部实盘' : items.value.find((item) => String(item.id) === String(id))?.name)

  function select(id: StrategyId | null) {
    selectedId.value = id
    // The id must be set before this, because the log reads it when it reloads. The reset also
    // drops the old filter, so the new strategy's log starts unfiltered.
    log.reset()
    void log.reload()
  }

  /** A selected strategy that has left the list stays selected, so that a click cannot hit another one by accident. */
  watch(
    strategies,
    (listed) => {
      // Acts only when one side is empty and the other is not: a first list of 3 with nothing
      // selected picks its first entry, and an emptied list sets the selection to null.
      if ((listed.length === 0) !== (selectedId.value === null)) selectFirst()
    },
    { flush: 'sync' },
  )

  const load = () => reported(list.load(), LIST_FAILED)

  const selectFirst = () => select(strategies.value[0]?.id ?? null)

  async function reload() {
    await Promise.all([load(), log.reload()])
  }

  async function refresh() {
    log.reset()
    void log.reload()
    // Only the list decides on the message; the log's reload is not awaited.
    if (await load()) toast.success('实盘列表数据已刷新')
  }

  void load()
  usePoller(list.poll, POLL_MS).start()

  return { reads: list.reads, items, selectedId, selected, log, subjectOf, select, selectFirst, load, reload, refresh }
}
