import { useStrategySwitch } from '../strategies/use-strategy-switch'
import type { Cockpit } from '../use-cockpit'
import { useRunControl } from './use-run-control'
import { useCashTransfer, useDeletion, useRename, useTradeMode } from './use-unit-commands'

/** Every command on a capital unit, each with the state of its dialog. */
export function useCommands(cockpit: Cockpit) {
  const run = useRunControl(cockpit)
  return {
    run,
    mode: useTradeMode(cockpit),
    cash: useCashTransfer(cockpit),
    rename: useRename(cockpit),
    deletion: useDeletion(cockpit),
    strategySwitch: useStrategySwitch(cockpit, run),
  }
}

export type Commands = ReturnType<typeof useCommands>
