import { ref, shallowRef } from 'vue'
import { reportFailure } from '@/renderer/trading/shared/report-failure'

/** Options of a select: the cached list at once, then the reloaded one. */
export function useChoices<Item>(known: Item[] | null, read: () => Promise<Item[]>, failure: string) {
  const items = shallowRef(known ?? [])
  const isLoading = ref(false)

  async function load() {
    isLoading.value = true
    items.value = await read().catch((error: unknown) => {
      reportFailure(error, failure)
      return []
    })
    isLoading.value = false
  }

  return { items, isLoading, load }
}
