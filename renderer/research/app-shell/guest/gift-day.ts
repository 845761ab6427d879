import { todayDateValue } from '@/renderer/ui/calendar/date-values'

const GIFT_DAY_KEY = 'yune:guest-gift-chain'

/** True once per calendar day: the second gift is offered no more often than that. */
export function claimGuestGiftDay(storage?: Pick<Storage, 'getItem' | 'setItem'>, today = todayDateValue()): boolean {
  try {
    const marks = storage ?? localStorage
    if (marks.getItem(GIFT_DAY_KEY) === today) return false
    marks.setItem(GIFT_DAY_KEY, today)
    return true
  } catch {
    // Without storage it would be offered on every close.
    return false
  }
}
