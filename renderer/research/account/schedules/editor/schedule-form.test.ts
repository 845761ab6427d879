/*
 * Checks that schedules survive the trip into the form and back into a request body, and that
 * invalid fields produce the right error. `scheduleToForm` or `newScheduleForm` supplies the form,
 * and `validateScheduleForm` turns it into a body and errors.
 */
import { expect, test } from 'vitest'
import type { Translate } from '@/renderer/research/foundation/i18n'
import type { ChannelTarget, Schedule } from '@/renderer/research/foundation/records/schedules'
import { newScheduleForm, scheduleToForm, type ScheduleForm } from './schedule-form'
import { validateScheduleForm } from './validate-form'

const t: Translate = (zhCN) => zhCN
/**
 * One channel that is ready, one that is bound but still needs pairing, and one that is not ready
 * yet may be chosen.
 */
const TARGETS: ChannelTarget[] = [
  { provider: 'feishu', bound: true, push_state: 'ready' },
  { provider: 'dingtalk', bound: true, requires_pairing: true },
  { provider: 'weixin', bound: true, push_state: 'needs_context' },
]
const targetOf = (provider: string) => TARGETS.find((target) => target.provider === provider)
/**
 * Starts from a form that is valid by itself, so an error can come only from the fields a row
 * changes.
 */
const validate = (fields: Partial<ScheduleForm>, hasIm = true) =>
  validateScheduleForm({ ...newScheduleForm(), title: ' A ', prompt: ' B ', ...fields }, { hasIm, targetOf }, t)

const TASK: Schedule = { id: 's', title: 'A', prompt: 'B', kind: 'cron', enabled: true, providers: [] }

// The date row crosses midnight: 04:30 UTC on 2 January is 23:30 on 1 January in New York, five
// hours behind. Cron rules that fit no preset must come back unchanged as advanced.
test.each<[Partial<Schedule>, Partial<ScheduleForm>]>([
  [{ cron: '5 7 * * *' }, { cronPreset: 'daily', dailyTime: '07:05' }],
  [{ cron: '30 9 * * 0-4' }, { cronPreset: 'weekdays', dailyTime: '09:30' }],
  [{ cron: '0 0 * * 6' }, { cronPreset: 'weekly', dailyTime: '00:00', weekDay: '6' }],
  [{ cron: '0 8 * * 1,3' }, { cronPreset: 'advanced' }],
  [{ cron: '0 8 1 * *' }, { cronPreset: 'advanced' }],
  [
    { kind: 'interval', interval_seconds: 61 },
    { interval: '61', cronPreset: 'daily' },
  ],
  [
    { kind: 'date', run_at: '2099-01-02T04:30:00.000Z' },
    { runDate: '2099-01-01', runTime: '23:30' },
  ],
])('the rule %j survives opening and saving', (rule, expected) => {
  const timezone = 'America/New_York'
  const form = scheduleToForm({ ...TASK, timezone, ...rule })
  expect(form).toMatchObject(expected)
  const body = { title: 'A', prompt: 'B', kind: 'cron', timezone, model_id: null, providers: [], ...rule }
  expect(validate(form)).toEqual({ body, errors: {} })
})

// Clocks in New York skip from 02:00 to 03:00 on 8 March 2099, so 02:30 does not exist that day.
// The longest interval tried, 31,536,001 seconds, is one more than 365 days. In the last row one
// channel that needs pairing is enough to fail the whole choice.
test.each<[Partial<ScheduleForm>, field: string, message: string]>([
  [{ title: ' ' }, 'title', '任务名称'],
  [{ prompt: '\n' }, 'prompt', '提示词'],
  [{ dailyTime: '24:00' }, 'dailyTime', '重复时间'],
  [{ cronPreset: 'advanced', cron: ' ' }, 'cron', '请输入'],
  [{ cronPreset: 'advanced', cron: '0 8 * *' }, 'cron', '五段'],
  [{ kind: 'interval', interval: ' ' }, 'interval', '请填写'],
  [{ kind: 'interval', interval: '59' }, 'interval', '整数'],
  [{ kind: 'interval', interval: '60.5' }, 'interval', '整数'],
  [{ kind: 'interval', interval: '31536001' }, 'interval', '整数'],
  [{ kind: 'date', runDate: '2020-01-01', runTime: '08:00' }, 'runDate', '晚于现在'],
  [{ kind: 'date', runDate: '2099-03-08', runTime: '02:30', timezone: 'America/New_York' }, 'runTime', '不存在'],
  [{ kind: 'date', runDate: '2099-03-08', runTime: '02:30', timezone: 'Mars/Base' }, 'timezone', '有效时区'],
  [{ deliveryMode: 'im' }, 'providers', '绑定'],
  [{ deliveryMode: 'im', providers: ['feishu', 'dingtalk'] }, 'providers', '绑定'],
])('%j has an error on %s', (fields, field, message) => {
  // Compares the whole errors object, so an extra error on another field fails the test too.
  expect(validate(fields).errors).toEqual({ [field]: expect.stringContaining(message) })
})

test('known providers are sent for IM delivery in the domestic edition, and those of a newer service in both', () => {
  const form = scheduleToForm({ ...TASK, cron: '0 8 * * *', providers: ['weixin', 'other', 'feishu'] })
  // Known providers come first in a fixed order and unknown ones follow, whatever the order in the
  // schedule.
  expect(validate(form)).toMatchObject({ body: { providers: ['feishu', 'weixin', 'other'] } })
  expect(validate(form).errors).toEqual({})
  expect(validate({ ...form, deliveryMode: 'yune' }).body.providers).toEqual([])
  // Without IM support the known providers are dropped, but `other` is kept so that saving does
  // not lose it.
  expect(validate(form, false).body.providers).toEqual(['other'])
})
