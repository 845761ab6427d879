import { isIsoDate, todayInShanghai } from './iso-dates'
import { asRecord } from '../records/readers'
import { isBlankValue } from './parameter-values'

const INVALID_PARAMETERS = 'INVALID_PARAMETERS'

export interface ParameterIssue {
  /** The parameter's key; a strategy's begin with "backtest.". Null when no single input is at fault. */
  field: string | null
  code?: string
  /** In zh-CN; it is also the key by which screens translate it. */
  message: string
}

export const parameterIssue = (field: string | null, message: string): ParameterIssue => ({
  field,
  code: INVALID_PARAMETERS,
  message,
})

/** The issue of a value that was not accepted: either it is missing or it breaks `rule`. */
export const rejectedValueIssue = (value: unknown, label: string, field: string, rule = '无效'): ParameterIssue =>
  parameterIssue(field, label + (isBlankValue(value) ? '不能为空' : rule))

const checkRequiredDate = (value: unknown, label: string, field: string): ParameterIssue | undefined =>
  isIsoDate(value) ? undefined : rejectedValueIssue(value, label, field)

/** Checks each date alone. `period` is given only when the two can go on to be compared with each other. */
export function checkPeriodDates(start: unknown, end: unknown, fieldPrefix: string, now: Date | number) {
  const endField = `${fieldPrefix}period_end`
  const endsTooLate = isIsoDate(end) && end >= todayInShanghai(now)
  const issues = [
    checkRequiredDate(start, '开始日期', `${fieldPrefix}period_start`),
    checkRequiredDate(end, '结束日期', endField),
    endsTooLate ? parameterIssue(endField, '结束日期必须早于今天') : undefined,
  ].filter((issue) => issue !== undefined)
  return { issues, period: isIsoDate(start) && isIsoDate(end) && !endsTooLate ? { start, end } : undefined }
}

/** The client's issues, then the service's for the other fields, without repeats. */
export function mergeParameterIssues(clientIssues: readonly ParameterIssue[], diagnostics: unknown): ParameterIssue[] {
  const clientFields = new Set(clientIssues.map(({ field }) => field))
  const serviceIssues = (Array.isArray(diagnostics) ? diagnostics : [])
    .map(asRecord)
    .flatMap(({ field, code, message }): ParameterIssue[] =>
      typeof message === 'string'
        ? [{ field: typeof field === 'string' ? field : null, code: code as string | undefined, message }]
        : [],
    )
    .filter(({ field }) => field === null || !clientFields.has(field))

  const seen = new Set<string>()
  return [...clientIssues, ...serviceIssues].filter(({ field, code, message }) => {
    const key = JSON.stringify([field, code ?? null, message])
    return !seen.has(key) && seen.add(key)
  })
}
