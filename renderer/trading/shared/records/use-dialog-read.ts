import { computed, onScopeDispose, shallowRef } from 'vue'
import { describeRequestError } from '@/renderer/trading/api/envelope'
import { useListState } from '@/renderer/utils/use-list-state'

/**
 * A dialog that opens on the press and reads inside what it asks about or shows. Its confirming button waits for `content`.
 * Show `reads` in place of what is missing: it says why, and offers to repeat the read. Each opening reads anew, so one that
 * hangs never keeps the dialog from being used.
 */
export function useDialogRead<Subject extends object, Content>(
  read: (subject: Subject, signal: AbortSignal) => Promise<Content>,
  failed: string,
  describe = describeRequestError,
) {
  /** What the dialog is open for; a new object for each opening, so that a late response can tell them apart. */
  const subject = shallowRef<Subject>()
  const reads = useListState<Content | undefined>(undefined, (error) => describe(error, failed))

  async function open(wanted: Subject): Promise<void> {
    const opened = { ...wanted }
    reads.clear()
    subject.value = opened
    await reads.load(
      (signal) => read(opened, signal),
      (content) => content,
    )
  }

  function close(): void {
    subject.value = undefined
    reads.clear()
  }
  onScopeDispose(close)

  return { subject, content: computed(() => reads.data), reads, open, close }
}
