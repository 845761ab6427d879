import { ref, shallowRef } from 'vue'
import { toast } from '@/renderer/ui/overlays/toast'
import { describeRequestError } from '@/renderer/trading/api/envelope'

/** A list to choose from: at once what is known of it, then what the backend says now. */
export function useChoices<Item>(known: Item[] | null, read: () => Promise<Item[]>, failure: string) {
  const items = shallowRef(known ?? [])
  const isLoading = ref(false)

  async function load() {
    isLoading.value = true
    items.value = await read().catch((error: unknown) => {
      toast.error(describeRequestError(error, failure))
      return []
    })
    isLoading.value = false
  }

  return { items, isLoading, load }
}
