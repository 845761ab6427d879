/*
 * Holds the paged occurrence history as reactive state and retries single deliveries. Reading
 * without a cursor starts the list afresh, while loadMore continues from the stored cursor.
 * Changing the filter only empties the list, so the caller has to load afterwards. A retry runs
 * through the page's actions and then reads the list again from the top.
 */
import { reactive, ref, toRef } from 'vue'
import { OCCURRENCE_PAGE_SIZE, schedulesApi } from '@/renderer/research/foundation/endpoints/schedules-api'
import { t } from '@/renderer/research/foundation/i18n'
import { useResearchList } from '@/renderer/research/foundation/requests/research-list'
import type { ScheduleOccurrence } from '@/renderer/research/foundation/records/schedules'
import { commandOn } from '@/renderer/research/foundation/unseen-failure'
import { mergeById } from '@/renderer/utils/values'
import type { PageActions } from '../use-page-actions'

const MAX_PAGE_SIZE = 100

/** The execution history of all tasks or of one. */
export function useOccurrences(actions: PageActions) {
  const reads = useResearchList<ScheduleOccurrence[]>([])
  const occurrences = toRef(reads, 'data')
  const nextCursor = ref<string>()
  const filter = ref<string>()

  const loadOccurrences = (cursor?: string, limit = OCCURRENCE_PAGE_SIZE) =>
    reads.load(
      (signal) => schedulesApi.occurrences({ schedule_id: filter.value, limit, cursor }, signal),
      (page) => {
        nextCursor.value = page.next_cursor || undefined
        // Rows already shown are the base only when a cursor was given; otherwise the page
        // replaces them.
        return mergeById(cursor ? occurrences.value : [], page.occurrences)
      },
    )

  async function loadMore(): Promise<void> {
    // The check keeps a second call from asking for the same cursor while a read is under way.
    if (!reads.loading) await loadOccurrences(nextCursor.value)
  }

  /** The rows and the cursor of another task must not stay under this task's name. */
  function setFilter(scheduleId: string | undefined): void {
    if (scheduleId === filter.value) return
    reads.clear()
    filter.value = scheduleId
    nextCursor.value = undefined
  }

  const retryOccurrenceDelivery = ({ id, title }: ScheduleOccurrence, provider: string) =>
    actions.perform('retry', commandOn(t('重试投递', '重試投遞', 'Retry delivery'), title ?? ''), async (isCurrent) => {
      await schedulesApi.retryDelivery(id, provider)
      // Asks for as many rows as are shown, so that the list does not shrink to one page after a
      // retry. The cap still applies: with 150 rows loaded, 100 are read and the new cursor leads
      // to the rest.
      const limit = Math.min(MAX_PAGE_SIZE, Math.max(OCCURRENCE_PAGE_SIZE, occurrences.value.length))
      // Replaces a read in flight, which would go on offering the retry.
      if (isCurrent()) await loadOccurrences(undefined, limit)
    })

  return reactive({
    occurrences,
    nextCursor,
    filter,
    reads,
    setFilter,
    loadOccurrences,
    loadMore,
    retryOccurrenceDelivery,
  })
}
