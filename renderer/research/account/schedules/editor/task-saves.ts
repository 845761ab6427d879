import { shallowReactive } from 'vue'
import { isAsSent, isVersionConflict, schedulesApi } from '@/renderer/research/foundation/endpoints/schedules-api'
import { isUncertain } from '@/renderer/research/foundation/errors/api-error'
import { t } from '@/renderer/research/foundation/i18n'
import { randomUuid } from '@/renderer/research/foundation/random-uuid'
import type { Schedule, ScheduleInput } from '@/renderer/research/foundation/records/schedules'

/** What is known of the saves from one form. */
export interface TaskSaves {
  /** The task as it was read last; undefined for a new one. */
  edited: Schedule | undefined
  /** By the first save. A dialog that stays open goes on to edit it; one that closes keeps its texts. */
  created: Schedule | undefined
  /** The same for every attempt, so that a retry cannot create the task twice. */
  clientRequestId: string
  /** May have been carried out, or was, but is not yet in `edited`. The request id stands for this content alone. */
  unconfirmed: ScheduleInput | undefined
  /** What was sent when the dialog was closed. It comes back in the next one, where the user may write another task. */
  left: ScheduleInput | undefined
}

const isSame = (a: ScheduleInput | undefined, b: ScheduleInput) => JSON.stringify(a) === JSON.stringify(b)

export const newSaves = (edited?: Schedule): TaskSaves =>
  shallowReactive({
    edited,
    created: undefined,
    clientRequestId: randomUuid(),
    unconfirmed: undefined,
    left: undefined,
  })

/** The task as a save has left it whose response was lost, once the list shows that. */
const listedSave = ({ edited, unconfirmed }: TaskSaves, schedules: readonly Schedule[]) =>
  unconfirmed && schedules.find((listed) => (!edited || listed.id === edited.id) && isAsSent(listed, unconfirmed))

/** What is still to be saved of a form that was left, now that the list shows these tasks. */
export function remainingSaves(saves: TaskSaves, schedules: readonly Schedule[]): TaskSaves | undefined {
  const listed = listedSave(saves, schedules)
  if (!listed) return saves
  return saves.left && !isSame(saves.unconfirmed, saves.left) ? newSaves(listed) : undefined
}

export async function sendTask(saves: TaskSaves, body: ScheduleInput, login: AbortSignal): Promise<void> {
  const { left } = saves
  if (left && !saves.edited) {
    const listed = listedSave(saves, (await schedulesApi.list()).schedules)
    if (listed && isSame(saves.unconfirmed, body)) return
    // That task exists. What has been written over its text since is another.
    if (listed) Object.assign(saves, newSaves(isSame(left, body) ? listed : undefined))
    saves.left = undefined
  }
  if (login.aborted) return
  await (saves.edited ? update(saves, saves.edited, body, login) : create(saves, body, login))
}

async function create(saves: TaskSaves, body: ScheduleInput, login: AbortSignal): Promise<void> {
  const first = saves.unconfirmed ?? body
  saves.unconfirmed = first
  try {
    saves.created = await schedulesApi.create({ ...first, client_request_id: saves.clientRequestId })
  } catch (error) {
    // Another user may have signed in since, who must not get this task.
    if (isUncertain(error) || login.aborted) throw error
    saves.unconfirmed = undefined
    if (first === body) throw error
    // It was never carried out, and the form says something else by now.
    return create(saves, body, login)
  }
  if (isSame(first, body)) return
  saves.edited = saves.created ?? (await schedulesApi.created(first))
  await update(saves, saves.edited, body, login)
}

async function update(saves: TaskSaves, held: Schedule, body: ScheduleInput, login: AbortSignal): Promise<void> {
  try {
    await schedulesApi.update(held.id, body, held.version)
    saves.unconfirmed = body
  } catch (error) {
    if (isUncertain(error)) saves.unconfirmed = body
    const current = isVersionConflict(error) ? await schedulesApi.find(held.id).catch(() => undefined) : undefined
    if (!current || current.version === held.version || login.aborted) throw error
    saves.edited = current
    if (isOwnChange(current, held, saves.unconfirmed)) return update(saves, current, body, login)
    const message = t(
      '任务已在别处更改，再次保存将覆盖该更改。',
      '任務已在別處變更，再次儲存將覆寫該變更。',
      'The task was changed elsewhere. Saving again replaces that change.',
    )
    throw new Error(message)
  }
}

/** The user has only paused or enabled the task, or an earlier save was carried out. */
function isOwnChange(current: Schedule, held: Schedule, unconfirmed?: ScheduleInput): boolean {
  const { title, prompt, kind, timezone, providers, cron, interval_seconds, run_at } = held
  const content = { title, prompt, kind, timezone, providers, cron, interval_seconds, run_at }
  return [content, unconfirmed].some((known) => known && isAsSent(current, known))
}
