import { computed, watch } from 'vue'
import type { ResearchAsset } from '@/renderer/research/foundation/records/assets'
import { isRecord } from '@/renderer/utils/values'
import { dropUnsavedText, keepUnsavedText } from '@/renderer/research/foundation/unsaved-texts'
import { hasLanded, meetSnapshot, replaceWith, settleSource, type WorkingCopy } from './working-copy'

// A working copy with changes is kept outside the page, with what it is based on, until it is saved or given up.

const KEPT_FIELDS = [
  'code',
  'title',
  'description',
  'parameters',
  'binding',
  'baselineCode',
  'baselineConfig',
  'sourceRevision',
  'configRevision',
  'pendingSource',
  'sentConfig',
] as const

type KeptDraft = Pick<WorkingCopy, (typeof KEPT_FIELDS)[number]>

export const draftOf = (copy: WorkingCopy) => Object.fromEntries(KEPT_FIELDS.map((key) => [key, copy[key]]))

/** Follows the copy at once: the document may close in the same moment in which its draft is given up. */
export function keepDraft(copy: WorkingCopy, place: () => string): void {
  const isOpen = computed(() => copy.asset !== null)
  watch(
    () => isOpen.value && (copy.dirty ? draftOf(copy) : 'saved'),
    (draft) => {
      // A copy that is not open has only been emptied for another document.
      if (draft === 'saved') dropUnsavedText(place())
      else if (draft) keepUnsavedText(place(), draft)
    },
    { flush: 'sync' },
  )
}

const isKeptDraft = (value: unknown): value is KeptDraft =>
  isRecord(value) && KEPT_FIELDS.every((key) => value[key] !== undefined) && typeof value.code === 'string'

/** Shows the asset, with the changes that an earlier page kept. */
export function openWith(copy: WorkingCopy, snapshot: ResearchAsset, kept: unknown): void {
  replaceWith(copy, snapshot)
  if (!isKeptDraft(kept)) return
  Object.assign(copy, kept)
  const { pendingSource } = copy
  if (pendingSource && hasLanded(pendingSource, snapshot)) settleSource(copy, snapshot, pendingSource)
  meetSnapshot(copy, snapshot)
}

/** Shows the changes that were kept of an asset that has been deleted since. False when there are none. */
export function openDeleted(copy: WorkingCopy, id: string, kept: unknown): boolean {
  if (!isKeptDraft(kept)) return false
  const { baselineConfig, baselineCode: code, sourceRevision, configRevision } = kept
  const { binding, ...config } = baselineConfig ?? {}
  const revisions = { source_revision: sourceRevision, config_revision: configRevision }
  const deleted_at = new Date().toISOString()
  openWith(copy, { ...config, ...revisions, id, code, factor_binding: binding, deleted_at } as ResearchAsset, kept)
  return true
}
