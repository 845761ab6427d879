import { shallowReactive } from 'vue'
import { errorText } from '@/renderer/research/results/records/readers'
import { useLatest } from '@/renderer/utils/use-latest'

export type RemoteValue<Value> = ReturnType<typeof useRemoteValue<Value>>

/** A value read from the service, with its loading flag and failure text. Stale responses are ignored. */
export function useRemoteValue<Value>(read: () => Promise<Value>) {
  const latest = useLatest()
  const remote = shallowReactive({ value: undefined as Value | undefined, loading: false, error: '', load, reset })

  async function load(): Promise<void> {
    Object.assign(remote, { loading: true, error: '' })
    try {
      const value = await latest(read)
      if (value !== undefined) Object.assign(remote, { value, loading: false })
    } catch (error) {
      Object.assign(remote, { error: errorText(error), loading: false })
    }
  }

  function reset(): void {
    latest.abort()
    Object.assign(remote, { value: undefined, loading: false, error: '' })
  }

  return remote
}
