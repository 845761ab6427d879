import { computed, shallowRef } from 'vue'
import { joinCheckMessages } from '@/renderer/trading/api/envelope'
import { runCommand, withSubject, type Command } from '@/renderer/trading/shared/commands/run-command'
import { toast } from '@/renderer/ui/overlays/toast'
import { unitCommandKey, type UnitAction } from '../units/run-state'
import type { CockpitUnit } from '../units/unit-join'
import type { Cockpit } from '../use-cockpit'

export type CommandNeeds = Pick<Cockpit, 'units' | 'reload'>

interface UnitCommand extends Omit<Command<unknown>, 'key' | 'check'> {
  done: string
  /** Whether the unit, as it was just read, shows the command's effect; it is undefined when no longer listed. */
  isDone?: (unit: CockpitUnit | undefined) => boolean
}

/**
 * A dialog that sends one command. It keeps the unit that it was opened for, whatever a poll selects meanwhile; it
 * closes on success and stays open on a failure.
 */
export function useUnitDialog({ units, reload }: CommandNeeds, action: UnitAction) {
  const held = shallowRef<CockpitUnit>()
  const unit = computed(() => held.value && units.current(held.value))
  const close = () => (held.value = undefined)

  async function send(sent: CockpitUnit, { done, isDone, ...command }: UnitCommand): Promise<void> {
    const { assetUnitId } = sent
    const opened = held.value
    const subject = () => units.nameUnlessSelected(sent)
    const response = await runCommand({
      ...command,
      subject,
      key: unitCommandKey(action, assetUnitId),
      isSeen: true,
      describe: joinCheckMessages,
      check: isDone && (async () => (await units.loadCockpit(true)) && isDone(units.findUnit(assetUnitId))),
    })
    if (response) {
      toast.success(withSubject({ subject }, response.message || done))
      if (held.value === opened) close()
    }
    await reload()
  }

  // A copy, so that a late response does not take the dialog of a second opening for its own.
  return { unit, open: (wanted: CockpitUnit) => (held.value = { ...wanted }), close, send }
}
