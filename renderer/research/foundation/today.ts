import { createSharedComposable, useIntervalFn } from '@vueuse/core'
import { shallowRef } from 'vue'
import { beijingDate } from '@/common/beijing-clock'

const CHECK_MS = 60_000

/** What depends on the day changes at midnight. */
const dayFrom = (read: () => string) =>
  createSharedComposable(() => {
    const today = shallowRef(read())
    useIntervalFn(() => (today.value = read()), CHECK_MS)
    return today
  })

/** The local day, as a text that `Date` reads. */
export const useToday = dayFrom(() => new Date().toDateString())

/** The markets' data ends on the day before, as "YYYY-MM-DD". */
export const useBeijingDay = dayFrom(() => beijingDate(new Date()))
