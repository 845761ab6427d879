import { useEventListener } from '@vueuse/core'
import { computed, reactive } from 'vue'
import { useCapabilities } from '@/renderer/research/foundation/capabilities'
import { schedulesApi } from '@/renderer/research/foundation/endpoints/schedules-api'
import { useResearchList } from '@/renderer/research/foundation/requests/research-list'
import type { ChannelTarget } from '@/renderer/research/foundation/records/schedules'

export type ChannelTargets = ReturnType<typeof useChannelTargets>

/** Whether each IM channel can be delivered to. A failed read keeps the targets that are known. */
export function useChannelTargets(isSignedIn: boolean) {
  const capabilities = useCapabilities()
  const hasIm = computed(() => capabilities.edition === 'corvane')
  const reads = useResearchList<ChannelTarget[]>([])

  async function loadChannelTargets(): Promise<void> {
    if (isSignedIn && hasIm.value) await reads.load(schedulesApi.channels, ({ channels }) => channels)
  }

  // The user may have paired a channel in the chat app meanwhile.
  useEventListener('focus', () => {
    if (document.visibilityState === 'visible') void loadChannelTargets()
  })

  return reactive({
    hasIm,
    hasFailed: computed(() => reads.failure !== ''),
    targetOf: (provider: string) => reads.data.find((target) => target.provider === provider),
    loadChannelTargets,
  })
}
