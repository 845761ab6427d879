import { computed, ref } from 'vue'
import { getUserId } from '@/renderer/shell/auth/session'
import { toast } from '@/renderer/ui/overlays/toast'
import { usePoller } from '@/renderer/utils/use-poller'
import { firmofferApi } from '@/renderer/trading/api/futures-api'
import type { StrategyId } from '@/renderer/trading/api/futures-records'
import { LIST_POLL_INTERVAL_MS, useBackendList } from '../use-backend-list'
import type { ListItem } from '../list/list-menu'
import { useStrategyLog } from './use-strategy-log'

/** The user's live strategies and the selected one with its log. */
export function useStrategies() {
  const list = useBackendList((options) => firmofferApi.getFirmofferList(getUserId(), options), '获取实盘列表数据异常!')
  const selectedId = ref<StrategyId | null>(null)
  const selected = computed(() => list.rows.value.find(({ id }) => String(id) === String(selectedId.value)))
  const items = computed(() =>
    list.rows.value.map(({ id, name, status, accountName }): ListItem => ({ id, name, status, accountName })),
  )
  const log = useStrategyLog(selectedId)

  function select(id: StrategyId | null) {
    selectedId.value = id
    log.reset()
    void log.reload()
  }

  /** A selected strategy that has left the list stays selected, so that a click cannot hit another one by accident. */
  async function load({ isPoll = false } = {}): Promise<boolean> {
    if ((await list.load({ isPoll })) !== 'loaded') return false
    const isEmpty = list.rows.value.length === 0
    if (isEmpty !== (selectedId.value === null)) selectFirst()
    return true
  }

  const selectFirst = () => select(list.rows.value[0]?.id ?? null)

  async function reload() {
    await Promise.all([load(), log.reload()])
  }

  async function refresh() {
    log.reset()
    void log.reload()
    if (await load()) toast.success('实盘列表数据已刷新')
  }

  void load()
  usePoller(() => load({ isPoll: true }), LIST_POLL_INTERVAL_MS).start()

  return { list, items, selectedId, selected, log, select, selectFirst, load, reload, refresh }
}
