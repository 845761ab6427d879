import { computed, ref } from 'vue'
import type { ApiEnvelope } from '@/common/envelope'
import type { RequestOptions } from '@/renderer/shell/http'
import { assertEnvelopeOk, describeRequestError } from '@/renderer/trading/api/envelope'
import type { ListPage } from '@/renderer/trading/api/fields'
import { POLL_LIMIT } from '@/renderer/trading/api/poll-limit'
import { useListState, type ReadOutcome } from '@/renderer/utils/use-list-state'

const useReads = <Data>(fallback: string) =>
  useListState<Data | undefined>(undefined, (error) => describeRequestError(error, fallback))

/** Rejects on a failure, for the caller to report; resolves to false when the response was stale. */
async function applied(reads: { error: unknown }, outcome: Promise<ReadOutcome>): Promise<boolean> {
  const result = await outcome
  if (result === 'failed') throw reads.error
  return result === 'loaded'
}

/**
 * The last response of one request. `request` reads the current selection, so call `load`, `abort` or `clear` whenever
 * that changes. A failure keeps the data. `refusal` is for a refused request that says nothing.
 */
export function useRecord<Data>(
  request: (options: RequestOptions) => Promise<ApiEnvelope<Data>>,
  fallback: string,
  refusal = fallback,
) {
  const reads = useReads<Data>(fallback)
  const read = (text: string, options?: RequestOptions) => async (signal: AbortSignal) =>
    assertEnvelopeOk(await request({ signal, ...options }), text).data
  const show = (data: Data | undefined) => data

  return {
    data: computed(() => reads.data),
    reads,
    load: (text = refusal) => applied(reads, reads.load(read(text), show)),
    /** Never rejects: the next poll retries. */
    poll: async () => (await reads.refresh(read(refusal, POLL_LIMIT), show)) === 'loaded',
    show: reads.show,
    amend: reads.amend,
    abort: reads.abort,
    clear: reads.clear,
  }
}

export type PagedRecord<Row> = ReturnType<typeof usePagedRecord<ListPage<Row>>>

/** A record that is one page of a list. The page number always comes back to the rows that are shown. */
export function usePagedRecord<Page extends ListPage<unknown>>(
  request: (page: number, options: RequestOptions) => Promise<ApiEnvelope<Page>>,
  fallback: string,
) {
  const reads = useReads<Page>(fallback)
  const page = ref(1)
  let shownPage = 1

  /** Reads the last page instead when the list has shrunk below the wanted one. */
  const read = (wanted: number, options?: RequestOptions) => async (signal: AbortSignal) => {
    const readPage = async (at: number) => assertEnvelopeOk(await request(at, { signal, ...options }), fallback).data
    let at = wanted
    let data = await readPage(at)
    while (data && !data.rows.length && at > data.pageCount) {
      at = data.pageCount
      data = await readPage(at)
    }
    return { at, data }
  }

  function showPageNumber(number: number): void {
    shownPage = number
    page.value = number
  }

  function show({ at, data }: { at: number; data?: Page }): Page | undefined {
    showPageNumber(at)
    return data
  }

  async function load(wanted = page.value): Promise<boolean> {
    page.value = wanted
    try {
      return await applied(reads, reads.load(read(wanted), show))
    } catch (error) {
      page.value = shownPage
      throw error
    }
  }

  return {
    data: computed(() => reads.data),
    reads,
    rows: computed<Page['rows']>(() => reads.data?.rows ?? []),
    /** Undefined until the list has been read. */
    total: computed(() => reads.data?.total),
    page,
    pageCount: computed(() => reads.data?.pageCount ?? 1),
    load,
    poll: async () => (await reads.refresh(read(page.value, POLL_LIMIT), show)) === 'loaded',
    show: reads.show,
    announce: reads.announce,
    abort: reads.abort,
    clear: () => {
      reads.clear()
      showPageNumber(1)
    },
  }
}
