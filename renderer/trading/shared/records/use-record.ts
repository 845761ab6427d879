import { computed, ref, shallowRef } from 'vue'
import type { ApiEnvelope } from '@/common/envelope'
import type { RequestOptions } from '@/renderer/shell/http'
import { assertEnvelopeOk } from '@/renderer/trading/api/envelope'
import type { ListPage } from '@/renderer/trading/api/fields'
import { POLL_LIMIT } from '@/renderer/trading/api/poll-limit'
import { useLatest } from '@/renderer/utils/use-latest'

/**
 * The last response of one request. `request` reads the current selection, so call `load`, `abort` or `clear` whenever
 * that changes. A failure keeps the data.
 */
export function useRecord<Data>(request: (options: RequestOptions) => Promise<ApiEnvelope<Data>>, fallback: string) {
  const data = shallowRef<Data>()
  const latest = useLatest()

  async function read(guard: typeof latest.refresh, refusal: string, options?: RequestOptions): Promise<boolean> {
    const response = await guard(async (signal) => assertEnvelopeOk(await request({ signal, ...options }), refusal))
    if (response) data.value = response.data
    return response !== undefined
  }

  return {
    data,
    /** Rejects on a failure; resolves to false when the response was stale. */
    load: (refusal = fallback) => read(latest, refusal),
    /** Never rejects: the next poll retries. */
    poll: () => read(latest.refresh, fallback, POLL_LIMIT).catch(() => false),
    abort: latest.abort,
    clear: () => {
      latest.abort()
      data.value = undefined
    },
  }
}

export type PagedRecord<Row> = ReturnType<typeof usePagedRecord<ListPage<Row>>>

/** A record that is one page of a list. The page number always comes back to the rows that are shown. */
export function usePagedRecord<Page extends ListPage<unknown>>(
  request: (page: number, options: RequestOptions) => Promise<ApiEnvelope<Page>>,
  fallback: string,
) {
  const page = ref(1)
  let shownPage = 1
  const record = useRecord((options) => request(page.value, options), fallback)
  const pageCount = computed(() => record.data.value?.pageCount ?? 1)

  async function read(send: () => Promise<boolean>): Promise<boolean> {
    if (!(await send())) return false
    shownPage = page.value
    if (record.data.value?.rows.length || page.value <= pageCount.value) return true
    // The list has shrunk below this page.
    page.value = pageCount.value
    return read(send)
  }

  async function load(target = page.value): Promise<boolean> {
    page.value = target
    try {
      return await read(record.load)
    } catch (error) {
      record.abort()
      page.value = shownPage
      throw error
    }
  }

  return {
    data: record.data,
    rows: computed<Page['rows']>(() => record.data.value?.rows ?? []),
    total: computed(() => record.data.value?.total ?? 0),
    page,
    pageCount,
    load,
    poll: () => read(record.poll),
    abort: record.abort,
    clear: () => {
      record.clear()
      page.value = shownPage = 1
    },
  }
}
