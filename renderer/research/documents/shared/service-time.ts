import { formatServerDateTime } from '@/renderer/research/foundation/formats'

/** The locale's medium date and 24-hour time; text that is not a date is returned as it is. */
export const formatServiceTime = (value: string, locale: string): string =>
  formatServerDateTime(value, locale, { dateStyle: 'medium', timeStyle: 'short' }) ?? value
