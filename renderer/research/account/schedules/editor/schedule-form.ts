import { IM_PROVIDERS } from '@/renderer/research/foundation/kit/marks/im-providers'
import type { Schedule, ScheduleKind } from '@/renderer/research/foundation/records/schedules'
import { isKnownProvider } from '../channel-targets'
import { parseCronPreset, type CronChoice } from '../cron-presets'
import { DEFAULT_SCHEDULE_TIMEZONE, toZonedLocalInput } from '../time/zoned-time'

export type DeliveryMode = 'yune' | 'im'

export interface ScheduleForm extends CronChoice {
  title: string
  prompt: string
  kind: ScheduleKind
  /** The text of the advanced preset. */
  cron: string
  /** Seconds, as typed. */
  interval: string
  /** With `runTime`, the start of a one-time task on the clocks of `timezone`. */
  runDate: string
  runTime: string
  timezone: string
  deliveryMode: DeliveryMode
  providers: string[]
}

export const newScheduleForm = (): ScheduleForm => ({
  title: '',
  prompt: '',
  kind: 'cron',
  cron: '0 8 * * *',
  cronPreset: 'daily',
  dailyTime: '08:00',
  weekDay: '0',
  interval: '3600',
  runDate: '',
  runTime: '',
  timezone: DEFAULT_SCHEDULE_TIMEZONE,
  deliveryMode: 'yune',
  providers: [],
})

export function scheduleToForm(schedule: Schedule): ScheduleForm {
  const { title, prompt, kind, interval_seconds, providers } = schedule
  const defaults = newScheduleForm()
  const cron = schedule.cron ?? ''
  const timezone = schedule.timezone || defaults.timezone
  const [runDate, runTime = ''] = toZonedLocalInput(schedule.run_at, timezone).split('T')
  return {
    ...defaults,
    ...(kind === 'cron' && parseCronPreset(cron)),
    title,
    prompt,
    kind,
    cron,
    interval: String(interval_seconds || defaults.interval),
    runDate,
    runTime,
    timezone,
    deliveryMode: providers.length > 0 ? 'im' : 'yune',
    // Channels of a newer service come last: the task keeps them unless the user removes them.
    providers: [
      ...IM_PROVIDERS.filter((provider) => providers.includes(provider)),
      ...providers.filter((provider) => !isKnownProvider(provider)),
    ],
  }
}
