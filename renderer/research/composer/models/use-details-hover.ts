import { useTimeoutFn } from '@vueuse/core'
import { reactive, shallowRef } from 'vue'

const CLOSE_DELAY_MS = 140

export type DetailsHover = ReturnType<typeof useDetailsHover>

/** Which model's details are open: one at most, with time for the pointer to cross from its button. */
export function useDetailsHover() {
  const openId = shallowRef<string>()
  function close(id?: string): void {
    if (openId.value === id) openId.value = undefined
  }
  const delayedClose = useTimeoutFn(close, CLOSE_DELAY_MS, { immediate: false })

  return reactive({
    openId,
    open(id: string): void {
      delayedClose.stop()
      openId.value = id
    },
    close,
    closeSoon: delayedClose.start,
  })
}
