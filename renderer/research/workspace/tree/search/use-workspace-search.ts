/*
 * Holds the state of the workspace search and turns a query into verified results and a tree. A
 * change of the query, the open state, composing or the panel drops the current results and, if a
 * search is still wanted, starts the typing delay, after which searchNow loads. The results, the
 * verified entries and the tree are all computed from that one load, so they change together.
 */
import { useTimeoutFn } from '@vueuse/core'
import { computed, reactive, ref, toRef, toValue, watch, type MaybeRefOrGetter } from 'vue'
import { workspaceApi } from '@/renderer/research/foundation/endpoints/workspace-api'
import { normalizeWorkspaceError } from '@/renderer/research/foundation/errors/workspace-errors'
import { useResearchList } from '@/renderer/research/foundation/requests/research-list'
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
  const reads = useResearchList<(WorkspaceSearchResult & { verified: VerifiedEntries }) | undefined>(
    undefined,
    (error) => normalizeWorkspaceError(error).message,
  )

  const text = computed(() => query.value.trim())
  const results = computed(() => reads.data?.entries ?? [])
  const verified = computed((): VerifiedEntries => reads.data?.verified ?? new Map())

  // While an input method is composing, the query holds unfinished text, so no search starts until
  // composing ends.
  const isWanted = () => text.value !== '' && open.value && !composing.value && toValue(isPanelOpen)

  function searchNow(): void {
    reads.clear()
    void reads.load(
      async (signal) => {
        const response = await workspaceApi.search(text.value, signal)
        // Verification belongs to the same load and signal as the search, so unverified entries
        // never reach the results.
        return { ...response, verified: await verifySearchResults(response.entries, signal) }
      },
      (found) => found,
    )
  }
  const delayedSearch = useTimeoutFn(searchNow, TYPING_DELAY_MS, { immediate: false })

  watch([query, open, composing, () => toValue(isPanelOpen)], () => {
    delayedSearch.stop()
    reads.clear()
    if (!isWanted()) return
    reads.announce()
    delayedSearch.start()
  })

  function close(): void {
    open.value = false
    composing.value = false
    query.value = ''
  }

  // Callers may set open to false directly or through toggle, and the query must be reset then,
  // too. The synchronous flush does this before the assignment returns. The nested call of close
  // finds open already false and triggers nothing further.
  watch(
    open,
    (isOpen) => {
      if (!isOpen) close()
    },
    { flush: 'sync' },
  )

  // The reactive wrapper unwraps the refs, so callers read and assign plain fields such as query
  // and open.
  return reactive({
    open,
    query,
    composing,
    searching: toRef(reads, 'loading'),
    error: toRef(reads, 'failure'),
    results,
    verified,
    /** The results take the place of the file tree. */
    hasQuery: computed(() => text.value !== ''),
    truncated: computed(() => reads.data?.truncated === true),
    tree: computed(() => buildSearchTree(results.value, verified.value)),
    close,
    toggle(): void {
      open.value = !open.value
    },
    setQuery(value: string): void {
      query.value = value
    },
    setComposing(value: boolean): void {
      composing.value = value
    },
    /** For after a change of the workspace, which may come while nothing is searched. */
    retry(): void {
      if (isWanted()) searchNow()
    },
  })
}
