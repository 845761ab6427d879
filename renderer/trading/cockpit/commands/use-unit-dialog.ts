import { computed, ref, shallowRef } from 'vue'
import type { ApiEnvelope } from '@/common/envelope'
import { assertEnvelopeOk, joinCheckMessages } from '@/renderer/trading/api/envelope'
import { toast } from '@/renderer/ui/overlays/toast'
import type { CockpitUnit } from '../units/unit-join'
import type { Cockpit } from '../use-cockpit'

export type CommandNeeds = Pick<Cockpit, 'units' | 'reload'>

/**
 * A dialog that sends one command. It keeps the unit that it was opened for, whatever a poll selects meanwhile; it
 * closes on success and stays open on a failure.
 */
export function useUnitDialog({ units, reload }: CommandNeeds) {
  const held = shallowRef<CockpitUnit>()
  const unit = computed(() => held.value && units.current(held.value))
  const isBusy = ref(false)
  const close = () => (held.value = undefined)

  async function send(request: () => Promise<ApiEnvelope>, texts: { done: string; failed: string }): Promise<void> {
    if (isBusy.value) return
    const opened = held.value
    isBusy.value = true
    try {
      toast.success(assertEnvelopeOk(await request(), texts.failed).message || texts.done)
      if (held.value === opened) close()
    } catch (error) {
      return toast.error(joinCheckMessages(error, texts.failed))
    } finally {
      isBusy.value = false
    }
    await reload()
  }

  return { state: { unit, isBusy }, open: (wanted: CockpitUnit) => (held.value = wanted), close, send }
}
