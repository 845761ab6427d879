import { toast } from '@/renderer/ui/overlays/toast'
import { notePress } from '@/renderer/utils/note-press'
import type { CockpitUnit } from '../units/unit-join'
import type { Units } from '../units/use-units'

interface Texts {
  /** When the command was not sent, and may be repeated. */
  unsent: string
  /** When the unit has no strategy. */
  unmatched: string
}

/**
 * For a command on a unit whose strategy is not known: reads the strategies again. Undefined when the command is not to be
 * sent, which it says. Only one that stops trading follows whatever the user has done meanwhile: a start could come after
 * an emergency stop.
 */
export async function findStrategy(units: Units, held: CockpitUnit, { unsent, unmatched }: Texts, isStop: boolean) {
  const hasMovedOn = notePress()
  toast.info('正在读取实盘策略列表…')
  const isRead = await units.searchStrategies()
  const unit = units.current(held)
  const isKnown = unit.productStrategyId && unit.tradeMode
  if (isKnown && (isStop || !hasMovedOn())) return unit
  if (!isRead) toast.warning(`实盘策略列表读取失败，${unsent}`)
  else toast.warning(isKnown ? unsent : unmatched)
  return undefined
}
