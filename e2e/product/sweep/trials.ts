import { createHash } from 'node:crypto'
import { FAULT_NAMES, type FaultName } from './faulty-network'

/** A fault for one read while the others are healthy, or for all reads of a tour. */
export interface Trial {
  fault: FaultName
  read?: string
}

/** CORVANE_SWEEP=all gives every fault to every read alone, which takes a long time. */
export const IS_EXHAUSTIVE = process.env.CORVANE_SWEEP === 'all'

/** These keep ids and structure, so one trial reaches all reads of a page. */
const SHALLOW_FAULTS: FaultName[] = ['null items', 'records as values', 'markup in values']
/** After these a page makes none of its later reads, so each read gets one of them alone. */
const BLOCKING_FAULTS: FaultName[] = ['null body', 'empty body', 'null data', 'empty data', 'status 500', 'hang']

/** Depends on the name alone: a new read changes no other trial. */
const blockingFaultOf = (read: string) =>
  BLOCKING_FAULTS[createHash('sha256').update(read).digest()[0] % BLOCKING_FAULTS.length]

export function trialsOf(reads: string[], faultsFor: (read: string) => FaultName[]): Trial[] {
  const alone = reads.flatMap((read) =>
    (IS_EXHAUSTIVE ? faultsFor(read) : [blockingFaultOf(read)]).map((fault) => ({ fault, read })),
  )
  const unplayed = BLOCKING_FAULTS.filter((fault) => !alone.some((trial) => trial.fault === fault))
  const together = IS_EXHAUSTIVE ? FAULT_NAMES : [...SHALLOW_FAULTS, ...unplayed]
  return [...together.map((fault) => ({ fault })), ...alone]
}
