import { createSharedComposable, useIntervalFn } from '@vueuse/core'
import { shallowRef } from 'vue'

const CHECK_MS = 60_000

const currentDay = () => new Date().toDateString()

/** The local day, as a text that `Date` reads. What depends on it changes at midnight. */
export const useToday = createSharedComposable(() => {
  const today = shallowRef(currentDay())
  useIntervalFn(() => (today.value = currentDay()), CHECK_MS)
  return today
})
