import { toRef } from 'vue'
import type { RequestOptions } from '@/renderer/shell/http'
import { describeRequestError } from '@/renderer/trading/api/envelope'
import { POLL_LIMIT } from '@/renderer/trading/api/poll-limit'
import { useListState } from '@/renderer/utils/use-list-state'

/** The data of one area of the view. */
export function useAreaData<Data extends object>(
  empty: Data,
  failure: () => string,
  /** `showPart` shows what has come so far. */
  read: (options: RequestOptions, showPart: (part: Data) => void) => Promise<Data>,
) {
  const reads = useListState(empty, (error) => describeRequestError(error, failure()))
  // Unchanged data would redraw the chart at every poll.
  const merge = (fresh: Data) => (JSON.stringify(fresh) === JSON.stringify(reads.data) ? reads.data : fresh)

  return {
    data: toRef(reads, 'data'),
    reads,
    /** For another strategy, mode or filter: what is shown no longer applies, and neither does a read in flight. */
    load() {
      reads.clear()
      return reads.load((signal) => read({ signal }, (part) => signal.aborted || reads.amend(part)), merge)
    },
    refresh: () => reads.refresh((signal) => read({ signal, ...POLL_LIMIT }, () => undefined), merge),
  }
}
