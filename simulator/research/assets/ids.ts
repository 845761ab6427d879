import { createHash, randomBytes } from 'node:crypto'
import type { AssetKind } from './asset'

// The client takes only 24 hex digits for an id.

export const newId = (): string => randomBytes(12).toString('hex')

/** The id of a part of something, the same at every start. */
export const partId = (owner: string, part: string): string =>
  createHash('sha256').update(`${owner}/${part}`).digest('hex').slice(0, 24)

/** The demo user's first factor is "fa0000000000000000000001", the first strategy "5a0000000000000000000001". */
export const demoAssetId = (kind: AssetKind, number: number): string =>
  (kind === 'factor' ? 'fa' : '5a') + String(number).padStart(22, '0')
