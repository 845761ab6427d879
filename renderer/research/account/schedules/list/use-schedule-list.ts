import { reactive, toRef } from 'vue'
import { isVersionConflict, schedulesApi } from '@/renderer/research/foundation/endpoints/schedules-api'
import { useI18n } from '@/renderer/research/foundation/i18n'
import { useDialogs } from '@/renderer/research/foundation/kit'
import { randomUuid } from '@/renderer/research/foundation/random-uuid'
import { createLoginRecords } from '@/renderer/research/foundation/login-records'
import { useResearchList } from '@/renderer/research/foundation/requests/research-list'
import type { Schedule } from '@/renderer/research/foundation/records/schedules'
import { measureAge } from '@/renderer/utils/steady-now'
import type { ChannelTargets } from '../use-channel-targets'
import type { PageActions } from '../use-page-actions'
import { useSignInGuard } from '../use-sign-in-guard'
import { runResultNotice } from './schedule-texts'

/** The service still knows a request then. Later it would accept a repeated one, and nothing would run. */
const REPEATABLE_MS = 10 * 60_000

/** By task. A retry repeats a request whose outcome is unknown, and cannot start a second, billed run. */
const startOf = createLoginRecords(() => ({ isUnderWay: false, requestId: '', age: measureAge() }))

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

  const runNow = ({ id }: Schedule) =>
    actions.perform('action', async (isCurrent) => {
      const start = startOf(id)
      if (!start.requestId || start.age() > REPEATABLE_MS)
        Object.assign(start, { requestId: randomUuid(), age: measureAge() })
      start.isUnderWay = true
      const result = await schedulesApi.runNow(id, start.requestId).finally(() => (start.isUnderWay = false))
      start.requestId = ''
      if (!isCurrent()) return
      actions.notify('run', runResultNotice(result, t))
      await loadSchedules()
    })

  const toggle = ({ id, enabled, version }: Schedule) =>
    actions.perform('action', async (isCurrent) => {
      let hasConflict = false
      try {
        await schedulesApi.setEnabled(id, !enabled, version)
      } catch (failure) {
        if (!isVersionConflict(failure)) throw failure
        hasConflict = true
      }
      if (isCurrent()) await loadSchedules()
      if (!hasConflict || !isCurrent()) return
      const message = t(
        '任务已被其他操作更新，列表已刷新，请重试。',
        '任務已被其他操作更新，清單已重新整理，請重試。',
        'The task changed elsewhere. The list was refreshed; please try again.',
      )
      actions.notify(`toggle-conflict:${id}`, { tone: 'info', message })
    })

  async function remove({ id, title }: Schedule): Promise<void> {
    if (actions.isBusy) return
    const isSameUser = noteSignIn()
    const isConfirmed = await dialogs.confirm({
      title: t('删除定时任务？', '刪除定時任務？', 'Delete scheduled task?'),
      description: title,
      danger: true,
    })
    if (!isConfirmed || !isSameUser()) return
    await actions.perform('action', async (isCurrent) => {
      await schedulesApi.remove(id)
      if (isCurrent()) await loadSchedules()
    })
  }

  const find = (id: string | undefined) => schedules.value.find((schedule) => schedule.id === id)

  /** Also when it was pressed before the page was left. */
  const isStarting = ({ id }: Schedule) => startOf(id).isUnderWay

  return reactive({ schedules, reads, find, loadSchedules, runNow, isStarting, toggle, remove })
}
