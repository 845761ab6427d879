import { useEventListener } from '@vueuse/core'
import { computed, reactive, shallowRef } from 'vue'
import { useCapabilities } from '@/renderer/research/foundation/capabilities'
import { schedulesApi } from '@/renderer/research/foundation/endpoints/schedules-api'
import type { ChannelTarget } from '@/renderer/research/foundation/records/schedules'
import { useRead } from './use-read'

export type ChannelTargets = ReturnType<typeof useChannelTargets>

/** Whether each IM channel can be delivered to. A failed read keeps the targets that are known. */
export function useChannelTargets(isSignedIn: boolean) {
  const capabilities = useCapabilities()
  const hasIm = computed(() => capabilities.edition === 'corvane')
  const targets = shallowRef<ChannelTarget[]>([])
  const read = useRead()

  async function loadChannelTargets(): Promise<void> {
    if (isSignedIn && hasIm.value) await read.run(schedulesApi.channels, ({ channels }) => (targets.value = channels))
  }

  // The user may have paired a channel in the chat app meanwhile.
  useEventListener('focus', () => {
    if (document.visibilityState === 'visible') void loadChannelTargets()
  })

  return reactive({
    hasIm,
    hasFailed: computed(() => read.error.value !== ''),
    targetOf: (provider: string) => targets.value.find((target) => target.provider === provider),
    loadChannelTargets,
  })
}
