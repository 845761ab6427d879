import { computed, ref, shallowRef } from 'vue'
import type { ApiEnvelope } from '@/common/envelope'
import { isHttpRequestError } from '@/renderer/shell/http'
import { assertEnvelopeOk, joinCheckMessages } from '@/renderer/trading/api/envelope'
import { toast } from '@/renderer/ui/overlays/toast'
import type { CockpitUnit } from '../units/unit-join'
import type { Cockpit } from '../use-cockpit'

export type CommandNeeds = Pick<Cockpit, 'units' | 'reload'>

interface CommandTexts {
  done: string
  failed: string
  /** For a command that is not safe to repeat, when its response is lost. The figures are then read again. */
  unconfirmed?: string
}

/**
 * A dialog that sends one command. It keeps the unit that it was opened for, whatever a poll selects meanwhile; it
 * closes on success and stays open on a failure.
 */
export function useUnitDialog({ units, reload }: CommandNeeds) {
  const held = shallowRef<CockpitUnit>()
  const unit = computed(() => held.value && units.current(held.value))
  const isBusy = ref(false)
  const close = () => (held.value = undefined)

  async function send(request: () => Promise<ApiEnvelope>, texts: CommandTexts): Promise<void> {
    if (isBusy.value) return
    const opened = held.value
    isBusy.value = true
    try {
      toast.success(assertEnvelopeOk(await request(), texts.failed).message || texts.done)
      if (held.value === opened) close()
    } catch (error) {
      const isLost = isHttpRequestError(error) && !error.response
      if (!isLost || !texts.unconfirmed) return toast.error(joinCheckMessages(error, texts.failed))
      toast.error(texts.unconfirmed)
    } finally {
      isBusy.value = false
    }
    await reload()
  }

  return { state: { unit, isBusy }, open: (wanted: CockpitUnit) => (held.value = wanted), close, send }
}
