import { formatDateValue, parseDateValue } from './date-values'

export const START_OF_DAY = '00:00:00'
export const END_OF_DAY = '23:59:59'

/** A Chinese input method types "。" for "." and "、" for "/". */
const DATE_TIME = /^(\d{4})(?:[-/.。、](\d{1,2})[-/.。、](\d{1,2})|(\d{2})(\d{2}))(?:[ T]+(.+))?$/

/** Without the full width that an input method may give to digits, separators and blanks. */
const plain = (text: string) => text.normalize('NFKC').trim()

/** "9:30" becomes "09:30:00"; undefined for anything that is not a time of day. */
export function parseTimeText(text: string): string | undefined {
  const match = /^([01]?\d|2[0-3]):([0-5]?\d)(?::([0-5]?\d))?$/.exec(plain(text))
  return match
    ?.slice(1)
    .map((part = '0') => part.padStart(2, '0'))
    .join(':')
}

/**
 * Normalises typed text to "YYYY-MM-DD" or "YYYY-MM-DD HH:mm:ss"; undefined when it is invalid. `defaultTime` stands for a
 * time that was not typed.
 */
export function parseDateTimeText(text: string, withTime: boolean, defaultTime = START_OF_DAY): string | undefined {
  const match = DATE_TIME.exec(plain(text))
  if (!match) return undefined
  const date = formatDateValue(Number(match[1]), Number(match[2] ?? match[4]), Number(match[3] ?? match[5]))
  const time = parseTimeText(match[6] ?? defaultTime)
  if (!parseDateValue(date) || !time) return undefined
  return withTime ? `${date} ${time}` : date
}
