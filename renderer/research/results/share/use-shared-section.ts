/*
 * Reads one section of a shared backtest page by page, with a delayed search. Searching, paging
 * and a change of token all end in `load`, which builds its request from the current token, page
 * and query. State is therefore updated first and the read started afterwards.
 */
import { useTimeoutFn } from '@vueuse/core'
import { ref, watch } from 'vue'
import { strategiesApi } from '@/renderer/research/foundation/endpoints/strategies-api'
import { ApiError } from '@/renderer/research/foundation/errors/api-error'
import { useI18n } from '@/renderer/research/foundation/i18n'
import { useResearchList } from '@/renderer/research/foundation/requests/research-list'
import { toFiniteNumber } from '../records/readers'
import { pageRows, RESULT_PAGE_SIZES, type ResultField } from '../records/rows'

const SEARCH_DELAY_MS = 500

/** The link was revoked, or never issued. */
export const isMissingShare = (failure: unknown): boolean => failure instanceof ApiError && failure.status === 404

/** One paged and searchable section of a shared backtest. */
export function useSharedSection(token: () => string, field: ResultField) {
  const { t } = useI18n()
  const pageSize = RESULT_PAGE_SIZES[field]
  const page = ref(0)
  const query = ref('')
  const total = ref<number>()
  const reads = useResearchList<unknown[]>([], (failure) =>
    isMissingShare(failure)
      ? t('分享链接已失效', '分享連結已失效', 'Share link unavailable')
      : t('结果读取失败，请重试。', '結果讀取失敗，請重試。', 'Could not read the results. Try again.'),
  )
  const delayedLoad = useTimeoutFn(load, SEARCH_DELAY_MS, { immediate: false })

  function load() {
    // Cancels a pending search read. If the page changes within the 500 ms delay, this read
    // already carries the new query, and the timer would only repeat it.
    delayedLoad.stop()
    reads.clear()
    void reads.load(
      (signal) =>
        strategiesApi.publicShareSection(token(), field, page.value * pageSize, pageSize, query.value, signal),
      (response) => {
        total.value = toFiniteNumber(response.total) ?? undefined
        return pageRows(response) ?? []
      },
    )
  }

  // Old rows go at once, but the request waits for a pause in typing: each new text restarts the
  // timer. The page returns to 0 because an offset into the former matches means nothing for the
  // new ones.
  function search(text: string) {
    if (text === query.value) return
    reads.clear()
    reads.announce()
    query.value = text
    page.value = 0
    delayedLoad.start()
  }

  function showPage(wanted: number) {
    if (wanted === page.value) return
    page.value = wanted
    load()
  }

  watch(
    token,
    () => {
      // Page, query and total belong to the former share, so they are reset before the read for
      // the new token.
      page.value = 0
      query.value = ''
      total.value = undefined
      load()
    },
    { immediate: true },
  )

  return { pageSize, reads, page, query, total, load, search, showPage }
}
