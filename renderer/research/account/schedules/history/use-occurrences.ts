import { reactive, ref, shallowRef } from 'vue'
import { OCCURRENCE_PAGE_SIZE, schedulesApi } from '@/renderer/research/foundation/endpoints/schedules-api'
import type { ScheduleOccurrence } from '@/renderer/research/foundation/records/schedules'
import { mergeById } from '@/renderer/utils/values'
import type { PageActions } from '../use-page-actions'
import { useRead } from '../use-read'

const MAX_PAGE_SIZE = 100

/** The execution history of all tasks or of one. */
export function useOccurrences(actions: PageActions) {
  const { isLoading, error, run: read, cancel } = useRead()
  const occurrences = shallowRef<ScheduleOccurrence[]>([])
  const nextCursor = ref<string>()
  const filter = ref<string>()

  const loadOccurrences = (cursor?: string, limit = OCCURRENCE_PAGE_SIZE) =>
    read(
      (signal) => schedulesApi.occurrences({ schedule_id: filter.value, limit, cursor }, signal),
      (page) => {
        occurrences.value = mergeById(cursor ? occurrences.value : [], page.occurrences)
        nextCursor.value = page.next_cursor || undefined
      },
    )

  async function loadMore(): Promise<void> {
    if (!isLoading.value) await loadOccurrences(nextCursor.value)
  }

  /** The rows and the cursor of another task must not stay under this task's name. */
  function setFilter(scheduleId: string | undefined): void {
    if (scheduleId === filter.value) return
    cancel()
    filter.value = scheduleId
    occurrences.value = []
    nextCursor.value = undefined
  }

  const retryOccurrenceDelivery = ({ id }: ScheduleOccurrence, provider: string) =>
    actions.perform('retry', async (isCurrent) => {
      await schedulesApi.retryDelivery(id, provider)
      const limit = Math.min(MAX_PAGE_SIZE, Math.max(OCCURRENCE_PAGE_SIZE, occurrences.value.length))
      // Replaces a read in flight, which would go on offering the retry.
      if (isCurrent()) await loadOccurrences(undefined, limit)
    })

  return reactive({
    occurrences,
    nextCursor,
    filter,
    isLoading,
    error,
    setFilter,
    loadOccurrences,
    loadMore,
    retryOccurrenceDelivery,
  })
}
