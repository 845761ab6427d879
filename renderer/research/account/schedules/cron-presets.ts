/*
 * Converts between five-field cron text and the choices of a schedule form. Three shapes are
 * recognized: every day, Monday to Friday, and a single weekday; everything else counts as
 * advanced. For example, `30 9 * * 0-4` becomes weekdays at 09:30 and is written back the same.
 */
import type { TextTriple } from '@/renderer/research/foundation/messages/locale'
import { clockTime } from './time/clock-text'

export type CronPreset = 'daily' | 'weekdays' | 'weekly' | 'advanced'

export interface CronChoice {
  cronPreset: CronPreset
  dailyTime: string
  weekDay: string
}

/** In the order of the service's cron, which counts from Monday = 0. */
export const SCHEDULE_WEEKDAYS: readonly TextTriple[] = [
  ['周一', '週一', 'Monday'],
  ['周二', '週二', 'Tuesday'],
  ['周三', '週三', 'Wednesday'],
  ['周四', '週四', 'Thursday'],
  ['周五', '週五', 'Friday'],
  ['周六', '週六', 'Saturday'],
  ['周日', '週日', 'Sunday'],
]

const MONDAY_TO_FRIDAY = '0-4'

export function parseCronPreset(cron: string): CronChoice {
  // The day field must be `*`, `0-4` or one digit, so `0 8 * * 1,3` does not match.
  const match = /^(\d{1,2})\s+(\d{1,2})\s+\*\s+\*\s+(\*|0-4|\d)$/.exec(cron.trim())
  if (!match) return { cronPreset: 'advanced', dailyTime: '08:00', weekDay: '0' }
  const [, minute, hour, days] = match
  const dailyTime = clockTime(hour, minute)
  if (days === '*') return { cronPreset: 'daily', dailyTime, weekDay: '0' }
  if (days === MONDAY_TO_FRIDAY) return { cronPreset: 'weekdays', dailyTime, weekDay: '0' }
  return { cronPreset: 'weekly', dailyTime, weekDay: days }
}

function cronDays({ cronPreset, weekDay }: CronChoice): string {
  if (cronPreset === 'weekly') return weekDay
  return cronPreset === 'weekdays' ? MONDAY_TO_FRIDAY : '*'
}

/**
 * Not meant for `advanced`, which would come out as a daily rule. Converting to numbers drops
 * leading zeros: 07:05 becomes `5 7 * * *`.
 */
export function presetCron(choice: CronChoice): string {
  const [hour, minute] = choice.dailyTime.split(':').map(Number)
  return `${minute} ${hour} * * ${cronDays(choice)}`
}
