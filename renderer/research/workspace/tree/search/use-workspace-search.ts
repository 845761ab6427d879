import { computed, reactive, ref, shallowRef, toValue, watch, type MaybeRefOrGetter } from 'vue'
import { workspaceApi } from '@/renderer/research/foundation/endpoints/workspace-api'
import { normalizeWorkspaceError } from '@/renderer/research/foundation/errors/workspace-errors'
import type { WorkspaceSearchResult } from '@/renderer/research/foundation/records/workspace'
import { buildSearchTree } from './search-tree'
import { verifySearchResults, type VerifiedEntries } from './verify-results'

const TYPING_DELAY_MS = 200

export type WorkspaceSearch = ReturnType<typeof useWorkspaceSearch>

/** The search of the files pane. Results never outlive their query. */
export function useWorkspaceSearch(isPanelOpen: MaybeRefOrGetter<boolean>) {
  const open = ref(false)
  const query = ref('')
  const composing = ref(false)
  const retries = ref(0)
  const searching = ref(false)
  const error = ref('')
  const found = shallowRef<WorkspaceSearchResult & { verified: VerifiedEntries }>()

  const text = computed(() => query.value.trim())
  const results = computed(() => found.value?.entries ?? [])
  const verified = computed((): VerifiedEntries => found.value?.verified ?? new Map())

  async function run(signal: AbortSignal): Promise<void> {
    try {
      const response = await workspaceApi.search(text.value, signal)
      const entries = await verifySearchResults(response.entries, signal)
      if (!signal.aborted) found.value = { ...response, verified: entries }
    } catch (failure) {
      if (!signal.aborted) error.value = normalizeWorkspaceError(failure).message
    }
    if (!signal.aborted) searching.value = false
  }

  watch([retries, query, open, composing, () => toValue(isPanelOpen)], ([count], [countBefore], onCleanup) => {
    found.value = undefined
    error.value = ''
    searching.value = text.value !== '' && open.value && !composing.value && toValue(isPanelOpen)
    if (!searching.value) return
    const request = new AbortController()
    const timer = setTimeout(() => void run(request.signal), count === countBefore ? TYPING_DELAY_MS : 0)
    onCleanup(() => {
      clearTimeout(timer)
      request.abort()
    })
  })

  function close(): void {
    open.value = composing.value = false
    query.value = ''
  }

  watch(open, (isOpen) => isOpen || close(), { flush: 'sync' })

  return reactive({
    open,
    query,
    composing,
    searching,
    error,
    results,
    verified,
    /** The results take the place of the file tree. */
    hasQuery: computed(() => text.value !== ''),
    truncated: computed(() => found.value?.truncated === true),
    tree: computed(() => buildSearchTree(results.value, verified.value)),
    close,
    toggle: () => void (open.value = !open.value),
    setQuery: (value: string) => void (query.value = value),
    setComposing: (value: boolean) => void (composing.value = value),
    /** Searches again at once. */
    retry: () => void retries.value++,
  })
}
