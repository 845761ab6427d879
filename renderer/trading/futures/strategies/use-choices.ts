import { ref, shallowRef } from 'vue'
import { reportFailure } from '@/renderer/trading/shared/report-failure'

/** Options of a select: the cached list at once, then the reloaded one. */
export function useChoices<Item>(known: Item[] | null, read: () => Promise<Item[]>, failure: string) {
  const items = shallowRef(known ?? [])
  const isLoading = ref(false)
  /** A read has told that there are none. */
  const isEmpty = ref(false)

  async function load() {
    isLoading.value = true
    try {
      items.value = await read()
      isEmpty.value = !items.value.length
    } catch (error) {
      items.value = []
      reportFailure(error, failure)
    }
    isLoading.value = false
  }

  return { items, isLoading, isEmpty, load }
}
