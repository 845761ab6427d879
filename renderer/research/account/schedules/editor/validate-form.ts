/*
 * Turns the texts of the schedule form into a request body and a message for each field that is
 * wrong. The title, prompt, time zone and channels are checked for every task, then the check
 * chosen by kind adds the one rule field that belongs in the body. A body comes back even when
 * there are errors, so callers must look at those first. The result for a one-time task depends on
 * the clock, so it has to be computed again right before sending.
 */
import { resolveErrorMessage } from '@/renderer/research/foundation/errors/resolve'
import type { Translate } from '@/renderer/research/foundation/i18n'
import type { ScheduleInput } from '@/renderer/research/foundation/records/schedules'
import { canDeliverToChannel, isKnownProvider, type TargetLookup } from '../channel-targets'
import { presetCron } from '../cron-presets'
import { isClockTime } from '../time/clock-text'
import { isKnownTimeZone, zonedWallTimeToInstant } from '../time/zoned-time'
import type { ScheduleForm } from './schedule-form'

/**
 * The message in checkInterval spells out both limits, so they must change together.
 */
export const MIN_INTERVAL_SECONDS = 60
export const MAX_INTERVAL_SECONDS = 365 * 86_400

export type FormField = keyof ScheduleForm
/** In the order of the checks. */
export type FormErrors = Partial<Record<FormField, string>>

/**
 * A check returns one of the two. An empty errors object without a rule is possible too, when the
 * time zone is unknown and reported elsewhere.
 */
interface CheckedRule {
  rule?: Pick<ScheduleInput, 'interval_seconds' | 'run_at' | 'cron'>
  errors?: FormErrors
}

function checkInterval({ interval }: ScheduleForm, t: Translate): CheckedRule {
  // Number('') is 0, so without this a blank field would be reported as out of range.
  if (!interval.trim())
    return { errors: { interval: t('请填写重复间隔。', '請填寫重複間隔。', 'Enter a repeat interval.') } }
  // Text such as 'abc' gives NaN, which fails both comparisons; '59' is too small, '60' passes,
  // and '90.5' fails the integer test.
  const seconds = Number(interval)
  const isInRange = seconds >= MIN_INTERVAL_SECONDS && seconds <= MAX_INTERVAL_SECONDS
  if (Number.isInteger(seconds) && isInRange) return { rule: { interval_seconds: seconds } }
  const message = t(
    '重复间隔需为 60 秒至 365 天之间的整数。',
    '重複間隔須為 60 秒至 365 天之間的整數。',
    'The repeat interval must be an integer from 60 seconds to 365 days.',
  )
  return { errors: { interval: message } }
}

function checkStart({ runDate, runTime, timezone }: ScheduleForm, t: Translate): CheckedRule {
  const errors: FormErrors = {}
  if (!runDate) errors.runDate = t('请选择开始日期。', '請選擇開始日期。', 'Choose a start date.')
  if (!isClockTime(runTime))
    errors.runTime = t('请选择有效的开始时间。', '請選擇有效的開始時間。', 'Choose a valid start time.')
  // An unknown zone ends the check without a message here, as validateScheduleForm reports it
  // under timezone. The conversion below needs a valid zone.
  if (errors.runDate || errors.runTime || !isKnownTimeZone(timezone)) return { errors }
  try {
    const start = zonedWallTimeToInstant(`${runDate}T${runTime}`, timezone, t)
    // A start at this very moment is already too late.
    if (Date.parse(start) > Date.now()) return { rule: { run_at: start } }
    return {
      errors: { runDate: t('开始时间必须晚于现在', '開始時間必須晚於現在', 'Start time must be in the future') },
    }
  } catch (error) {
    const message = resolveErrorMessage(error)
    // A clock time that the zone skips is shown at the time field, other failures at the date. The
    // choice rests on the message text, so the pattern must follow its wording in each language.
    return { errors: /不存在|does not exist/.test(message) ? { runTime: message } : { runDate: message } }
  }
}

function checkCalendar(form: ScheduleForm, t: Translate): CheckedRule {
  if (form.cronPreset !== 'advanced') {
    if (isClockTime(form.dailyTime)) return { rule: { cron: presetCron(form) } }
    return {
      errors: { dailyTime: t('请选择有效的重复时间。', '請選擇有效的重複時間。', 'Choose a valid repeat time.') },
    }
  }
  // Trimmed before the split, as a leading space would count as an extra, empty field: ' 0 8 * *
  // *' would give six.
  const cron = form.cron.trim()
  if (!cron) return { errors: { cron: t('请输入 Cron 表达式', '請輸入 Cron 運算式', 'Enter a Cron expression') } }
  // The service validates the fields themselves.
  if (cron.split(/\s+/).length === 5) return { rule: { cron } }
  const message = t(
    'Cron 请使用五段格式：分 时 日 月 周。',
    'Cron 請使用五段格式：分 時 日 月 週。',
    'Cron must use five fields: minute hour day month weekday.',
  )
  return { errors: { cron: message } }
}

/**
 * The keys also decide which tasks the editor opens, so a kind added here becomes editable at
 * once.
 */
const RULE_CHECKS = { interval: checkInterval, date: checkStart, cron: checkCalendar }

/** The service may have learned other kinds of rules since. */
export const isKnownKind = (kind: string): boolean => Object.hasOwn(RULE_CHECKS, kind)

export function validateScheduleForm(
  form: ScheduleForm,
  { hasIm, targetOf }: { hasIm: boolean; targetOf: TargetLookup },
  t: Translate,
): { body: ScheduleInput; errors: FormErrors } {
  const { kind, timezone } = form
  const title = form.title.trim()
  const prompt = form.prompt.trim()
  const deliversToIm = hasIm && form.deliveryMode === 'im'
  // An edition without these channels may have got others since. The task keeps them, as nothing here changes them.
  const isSent = (provider: string) => hasIm || !isKnownProvider(provider)
  // Without these channels, a task with one known and one unknown provider sends just the unknown
  // one.
  const providers = form.deliveryMode === 'im' ? form.providers.filter(isSent) : []

  const errors: FormErrors = {}
  if (!title) errors.title = t('请填写任务名称。', '請填寫任務名稱。', 'Enter a task name.')
  if (!prompt) {
    errors.prompt = t('请填写发给 AI 的任务提示词。', '請填寫要傳給 AI 的提示詞。', 'Enter the prompt for the AI task.')
  }
  if (!isKnownTimeZone(timezone)) errors.timezone = t('请选择有效时区', '請選擇有效時區', 'Choose a valid time zone')
  // Nothing here can look up the binding of an unknown channel, so it never blocks a save.
  const isDeliverable = (provider: string) => !isKnownProvider(provider) || canDeliverToChannel(targetOf(provider))
  if (deliversToIm && (providers.length === 0 || !providers.every(isDeliverable))) {
    errors.providers = t('请选择已完成绑定的渠道', '請選擇已完成綁定的渠道', 'Choose a connected channel')
  }

  // These errors are merged last, so a missing title is the first message when the start time is
  // wrong as well.
  const checked = RULE_CHECKS[kind](form, t)
  return {
    body: { title, prompt, kind, timezone, model_id: null, providers, ...checked.rule },
    errors: { ...errors, ...checked.errors },
  }
}
