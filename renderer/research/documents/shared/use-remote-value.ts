import { proxyRefs, toRef } from 'vue'
import { useResearchList } from '@/renderer/research/foundation/requests/research-list'
import { errorText } from '@/renderer/research/results/records/readers'

export type RemoteValue<Value> = ReturnType<typeof useRemoteValue<Value>>

/** A value read from the service, with its loading flag and failure text. */
export function useRemoteValue<Value>(read: () => Promise<Value>) {
  const reads = useResearchList<Value | undefined>(undefined, errorText)
  return proxyRefs({
    value: toRef(reads, 'data'),
    loading: toRef(reads, 'loading'),
    error: toRef(reads, 'failure'),
    load: () => reads.load(read, (value) => value),
    reset: reads.clear,
  })
}
