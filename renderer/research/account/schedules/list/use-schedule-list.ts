import { onScopeDispose, reactive, toRef } from 'vue'
import { isVersionConflict, schedulesApi } from '@/renderer/research/foundation/endpoints/schedules-api'
import { useI18n } from '@/renderer/research/foundation/i18n'
import { useDialogs } from '@/renderer/research/foundation/kit'
import { randomUuid } from '@/renderer/research/foundation/random-uuid'
import { createLoginRecords } from '@/renderer/research/foundation/login-records'
import { useResearchList } from '@/renderer/research/foundation/requests/research-list'
import type { Schedule } from '@/renderer/research/foundation/records/schedules'
import { commandOn } from '@/renderer/research/foundation/unseen-failure'
import { measureAge } from '@/renderer/utils/steady-now'
import type { ChannelTargets } from '../use-channel-targets'
import type { PageActions } from '../use-page-actions'
import { useSignInGuard } from '../use-sign-in-guard'
import { runResultNotice } from './schedule-texts'

/** The service still knows a request then. Later it would accept a repeated one, and nothing would run. */
const REPEATABLE_MS = 10 * 60_000

/** By task. A retry repeats a request whose outcome is unknown, and cannot start a second, billed run. */
const startOf = createLoginRecords(() => ({ isUnderWay: false, requestId: '', age: measureAge() }))

/** Reads the list on the screen again. It may belong to a later page than the one that gave a command. */
let refreshShown: (() => unknown) | undefined

export type ScheduleList = ReturnType<typeof useScheduleList>

/** The user's tasks, and the commands on one of them. */
export function useScheduleList(actions: PageActions, channels: ChannelTargets) {
  const { t } = useI18n()
  const dialogs = useDialogs()
  const noteSignIn = useSignInGuard()
  const reads = useResearchList<Schedule[]>([])
  const schedules = toRef(reads, 'data')

  async function loadSchedules(): Promise<void> {
    void channels.loadChannelTargets()
    await reads.load(schedulesApi.list, (body) => body.schedules)
  }

  const refresh = () => reads.refresh(schedulesApi.list, (body) => body.schedules)
  refreshShown = refresh
  onScopeDispose(() => {
    if (refreshShown === refresh) refreshShown = undefined
  })

  /** After a command. Whoever has left its page and come back sees the outcome, too. */
  async function showChange(isCurrent: () => boolean): Promise<void> {
    if (isCurrent()) await loadSchedules()
    else void refreshShown?.()
  }

  const runNow = ({ id, title }: Schedule) =>
    actions.perform('action', commandOn(t('立即运行', '立即執行', 'Run now'), title), async (isCurrent) => {
      const start = startOf(id)
      if (!start.requestId || start.age() > REPEATABLE_MS)
        Object.assign(start, { requestId: randomUuid(), age: measureAge() })
      start.isUnderWay = true
      const result = await schedulesApi.runNow(id, start.requestId).finally(() => (start.isUnderWay = false))
      start.requestId = ''
      const notice = runResultNotice(result, t)
      if (isCurrent()) {
        actions.notify('run', notice)
        await loadSchedules()
      } else if (result.status === 'failed' || result.status === 'skipped') throw new Error(notice.message)
    })

  function toggle({ id, title, enabled, version }: Schedule): Promise<void> {
    const command = enabled ? t('暂停', '暫停', 'Pause') : t('启用', '啟用', 'Enable')
    return actions.perform('action', commandOn(command, title), async (isCurrent) => {
      let conflict: unknown
      try {
        await schedulesApi.setEnabled(id, !enabled, version)
      } catch (failure) {
        if (!isVersionConflict(failure)) throw failure
        conflict = failure
      }
      await showChange(isCurrent)
      if (!conflict) return
      if (!isCurrent()) throw conflict
      const message = t(
        '任务已被其他操作更新，列表已刷新，请重试。',
        '任務已被其他操作更新，清單已重新整理，請重試。',
        'The task changed elsewhere. The list was refreshed; please try again.',
      )
      actions.notify(`toggle-conflict:${id}`, { tone: 'info', message })
    })
  }

  async function remove({ id, title }: Schedule): Promise<void> {
    if (actions.isBusy) return
    const isSameUser = noteSignIn()
    const isConfirmed = await dialogs.confirm({
      title: t('删除定时任务？', '刪除定時任務？', 'Delete scheduled task?'),
      description: title,
      danger: true,
    })
    if (!isConfirmed || !isSameUser()) return
    await actions.perform('action', commandOn(t('删除任务', '刪除任務', 'Delete task'), title), async (isCurrent) => {
      await schedulesApi.remove(id)
      await showChange(isCurrent)
    })
  }

  const find = (id: string | undefined) => schedules.value.find((schedule) => schedule.id === id)

  /** Also when it was pressed before the page was left. */
  const isStarting = ({ id }: Schedule) => startOf(id).isUnderWay

  return reactive({ schedules, reads, find, loadSchedules, showChange, runNow, isStarting, toggle, remove })
}
