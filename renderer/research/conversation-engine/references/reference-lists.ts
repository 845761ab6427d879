/*
 * Reads lists of unknown shape into typed workspace and asset references. Both normalizers share
 * one loop and differ only in how they read an entry and which key identifies it. A value that is
 * no array gives an empty list, and unusable entries are skipped.
 */
import { isRecord } from '@/renderer/utils/values'
import {
  ASSET_KINDS,
  type AssetReference,
  type WorkspaceReference,
} from '@/renderer/research/foundation/records/sessions'
import { filledText, oneOf } from '../runs/values'

const MAX_REFERENCES = 20

/** The valid entries, deduplicated and capped at the per-message limit. */
function firstOfEach<T>(
  list: unknown,
  read: (entry: Record<string, unknown>) => T | undefined,
  keyOf: (entry: T) => string,
) {
  const kept = new Map<string, T>()
  for (const entry of Array.isArray(list) ? (list as unknown[]) : []) {
    // Only kept entries count, so invalid ones and duplicates do not use up the limit.
    if (kept.size === MAX_REFERENCES) break
    const reference = isRecord(entry) ? read(entry) : undefined
    if (reference && !kept.has(keyOf(reference))) kept.set(keyOf(reference), reference)
  }
  return [...kept.values()]
}

/**
 * The path alone is the key: a file and a directory entry for one path count as duplicates, and
 * the first wins.
 */
export const normalizeWorkspaceReferences = (list: unknown): WorkspaceReference[] =>
  firstOfEach(
    list,
    (entry) => {
      const kind = oneOf(['file', 'directory'], entry.kind)
      const path = filledText(entry.path)
      return kind && path ? { kind, path } : undefined
    },
    ({ path }) => path,
  )

/**
 * Encoding the pair as JSON keeps kind and id apart whatever characters the id contains.
 */
export const assetKey = ({ kind, id }: AssetReference): string => JSON.stringify([kind, id])

export const normalizeAssetReferences = (list: unknown): AssetReference[] =>
  firstOfEach(
    list,
    (entry) => {
      const kind = oneOf(ASSET_KINDS, entry.kind)
      const id = filledText(entry.id)
      return kind && id ? { kind, id } : undefined
    },
    assetKey,
  )
