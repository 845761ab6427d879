import { shallowRef, watch } from 'vue'
import { sessionsApi } from '@/renderer/research/foundation/endpoints/sessions-api'
import type { PromptCard } from '@/renderer/research/foundation/records/prompt-card'
import { useLatest } from '@/renderer/utils/use-latest'

/** The service's suggestions, read again for each key and locale; none while the key is null. */
export function useHomepageCards(key: () => string | null, locale: () => string) {
  const latest = useLatest()
  const cards = shallowRef<readonly PromptCard[]>([])

  watch(
    [key, locale],
    async ([current, language]) => {
      cards.value = []
      if (current === null) return latest.abort()
      // The landing works without suggestions, so a failure is not shown.
      const found = await latest((signal) => sessionsApi.homepageCards(language, signal)).catch(() => undefined)
      if (found) cards.value = found.cards
    },
    { immediate: true },
  )
  return cards
}
