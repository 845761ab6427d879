import { computed, shallowRef } from 'vue'
import { joinCheckMessages } from '@/renderer/trading/api/envelope'
import { runCommand, type Command, type Outcome } from '@/renderer/trading/shared/commands/run-command'
import { CHANGES, runCommandKey, unitCommandKey, type UnitAction } from '../units/run-state'
import type { CockpitUnit } from '../units/unit-join'
import type { Cockpit } from '../use-cockpit'

export type CommandNeeds = Pick<Cockpit, 'units' | 'reload'>

type Shared =
  'ends' | 'goesOn' | 'stoppedBy' | 'unknown' | 'payload' | 'occasion' | 'repeats' | 'send' | 'failed' | 'refresh'

interface UnitCommand extends Pick<Command, Shared> {
  done: string
  /** Whether the unit, as it was just read, shows the command's effect; it is undefined when no longer listed. */
  isDone?: (unit: CockpitUnit | undefined) => boolean | Promise<boolean>
}

/**
 * A dialog that sends one command. It keeps the unit that it was opened for, whatever a poll selects meanwhile; it
 * closes on success and stays open on a failure.
 */
export function useUnitDialog({ units, reload }: CommandNeeds, action: UnitAction) {
  const held = shallowRef<CockpitUnit>()
  const unit = computed(() => held.value && units.current(held.value))
  const close = () => (held.value = undefined)

  const commandOn = (target: CockpitUnit, { done, isDone, ...command }: UnitCommand): Command => ({
    refresh: reload,
    ...command,
    key: unitCommandKey(action, target.assetUnitId),
    holdsBack: CHANGES.includes(action) ? runCommandKey('start', target) : undefined,
    subject: units.subjectOf(target.assetUnitId),
    done: (message) => message || done,
    describe: joinCheckMessages,
    check: isDone && (async () => (await units.refreshUnitList()) && isDone(units.findUnit(target.assetUnitId))),
  })

  async function send(target: CockpitUnit, command: UnitCommand): Promise<Outcome> {
    const opened = held.value
    const outcome = await runCommand(commandOn(target, command))
    if (outcome === 'done' && held.value === opened) close()
    return outcome
  }

  // A copy, so that a late response does not take the dialog of a second opening for its own.
  return { unit, open: (wanted: CockpitUnit) => (held.value = { ...wanted }), close, commandOn, send }
}
