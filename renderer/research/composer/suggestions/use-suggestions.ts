/*
 * Holds the state of the suggestion menu, driven by the editor snapshots passed to the tracking
 * function. A changed trigger cancels pending work, clears the old results and starts a delayed
 * search, while an unchanged one is ignored. Rows, highlight and open state are computed from the
 * trigger, the outcome, the user's choice and the dismissal. Matching commands are local and show
 * at once, ahead of the searched rows.
 */
import { computed, onScopeDispose, reactive, shallowRef, watch } from 'vue'
import { useI18n } from '@/renderer/research/foundation/i18n'
import { useLatest } from '@/renderer/utils/use-latest'
import { EMPTY_SNAPSHOT, type EditorSnapshot } from '../editor/editor-snapshot'
import {
  searchFailureText,
  searchReferenceItems,
  searchSkillItems,
  type SearchOutcome,
  type SuggestionItem,
} from './suggestion-items'
import { detectSuggestionTrigger, type SuggestionTrigger } from './suggestion-trigger'

const SEARCH_DELAY_MS = 200

export interface SuggestionOptions {
  scopeKey(): string
  isBlocked(): boolean
  /** The slash commands that match a query. */
  commands(query: string): SuggestionItem[]
}

export type Suggestions = ReturnType<typeof useSuggestions>

/** Follows the editor's "@" or "/" trigger and searches for what completes it. */
export function useSuggestions({ scopeKey, isBlocked, commands }: SuggestionOptions) {
  const { t } = useI18n()
  const latest = useLatest()
  const trigger = shallowRef<SuggestionTrigger | null>(null)
  /** Null until the search for the current trigger has finished. */
  const outcome = shallowRef<SearchOutcome | null>(null)
  /** Undefined until the user moves. */
  const chosen = shallowRef<number>()
  const dismissedSignature = shallowRef<string>()
  // Remembered so that the trigger can be found again when blocking ends, without waiting for the
  // editor to change.
  let snapshot = EMPTY_SNAPSHOT
  let timer: ReturnType<typeof setTimeout> | undefined

  const items = computed(() => [
    ...(trigger.value?.leadingSlashToken ? commands(trigger.value.query) : []),
    ...(outcome.value?.items ?? []),
  ])
  const highlighted = computed(() => {
    if (chosen.value !== undefined) return chosen.value
    // Whoever has typed a command that is unavailable did not ask for the next entry.
    const first = trigger.value?.query ? 0 : items.value.findIndex(({ disabled }) => !disabled)
    // The search for an enabled row gives -1 when there is none, which becomes 0 here.
    return Math.max(0, first)
  })
  // Dismissing only hides the menu: the trigger stays and its search may still finish.
  const isOpen = computed(() => !!trigger.value && !isBlocked() && trigger.value.signature !== dismissedSignature.value)

  async function search({ kind, query }: SuggestionTrigger): Promise<void> {
    const find = kind === '/' ? searchSkillItems : searchReferenceItems
    try {
      const found = await latest((signal) => find(query, signal, t))
      if (found) outcome.value = found
    } catch (error) {
      outcome.value = { items: [], truncated: false, error: searchFailureText(error, t) }
    }
  }

  function track(next: EditorSnapshot): void {
    snapshot = next
    // While blocked there is no trigger, which also drops the results and any pending search.
    const found = isBlocked() ? null : detectSuggestionTrigger(next, scopeKey())
    // Repeated snapshots of the same text and caret end here, so they neither restart the search
    // nor lose the highlight or a dismissal.
    if (found?.signature === trigger.value?.signature) return
    // The timer and the running request both go before the new trigger is set, so that an old
    // search does not fill in results for it.
    clearTimeout(timer)
    latest.abort()
    trigger.value = found
    outcome.value = null
    chosen.value = undefined
    // Moving away forgets the dismissal, so returning to the same text and caret opens the menu
    // again.
    if (dismissedSignature.value !== found?.signature) dismissedSignature.value = undefined
    if (found) timer = setTimeout(() => void search(found), SEARCH_DELAY_MS)
  }

  watch(isBlocked, () => track(snapshot))
  // The stored text belongs to the previous scope, so it must not be matched under the new key.
  watch(scopeKey, () => track(EMPTY_SNAPSHOT))
  onScopeDispose(() => clearTimeout(timer))

  return reactive({
    trigger,
    items,
    isOpen,
    highlighted,
    searching: computed(() => trigger.value !== null && outcome.value === null),
    error: computed(() => outcome.value?.error ?? ''),
    truncated: computed(() => outcome.value?.truncated ?? false),
    track,
    highlight: (index: number) => (chosen.value = index),
    move(step: 1 | -1): void {
      // Wraps at both ends: with three rows, moving up from 0 gives (0 - 1 + 3) % 3 = 2. The list
      // must not be empty, since a remainder by 0 is NaN; the menu's key handler checks this
      // first.
      chosen.value = (highlighted.value + step + items.value.length) % items.value.length
    },
    /** Keeps the menu closed until the text or the caret changes. */
    dismiss: () => (dismissedSignature.value = trigger.value?.signature),
  })
}
