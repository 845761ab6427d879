import type { ResearchAssetKind } from '@/renderer/research/foundation/records/assets'
import { jsonEqual } from '@/renderer/research/results/records/readers'
import { assetApiFor } from '../shared/asset-api'
import { savedSoon } from '../shared/text-writes'
import { createAssetSaver } from './asset-saver'
import { configOf, createWorkingCopy, replaceWith, type SavedContent, type WorkingCopy } from './working-copy'

/** What the copy has sent since then, whether or not it has arrived. */
export function sentSince({ code, config }: SavedContent, copy: WorkingCopy) {
  const { pendingSource, sentConfig, configRevision } = copy
  const codes = [copy.baselineCode, pendingSource?.code].filter((sent) => sent !== undefined && sent !== code)
  const configs = [copy.baselineConfig, sentConfig].filter((sent) => sent && !jsonEqual(sent, config))
  return codes.length + configs.length > 0 ? { codes, configs, pendingSource, sentConfig, configRevision } : undefined
}

/** Replaces what was sent by what was there before. What somebody else has written since then stays. */
export async function restoreContent(
  kind: ResearchAssetKind,
  id: string,
  before: SavedContent,
  { codes, configs, pendingSource, sentConfig, configRevision }: NonNullable<ReturnType<typeof sentSince>>,
  signal: AbortSignal,
): Promise<void> {
  const copy = createWorkingCopy()
  replaceWith(copy, await assetApiFor(kind).getSource(id))
  signal.throwIfAborted()
  if (codes.includes(copy.code)) copy.code = before.code
  if (configs.some((sent) => jsonEqual(sent, copy.baselineConfig))) Object.assign(copy, configOf(before.config))
  const saver = createAssetSaver(kind, id, copy, signal)
  await saver.save()
  signal.throwIfAborted()
  if (copy.failure) throw new Error(copy.failure.text)
  // What may still arrive counts as arrived: what is written over it makes it too late. Whoever opens the document needs the
  // revision of that to save, but does not wait for a write that hangs or fails.
  if (pendingSource?.baseRevision === copy.sourceRevision) copy.baselineCode = pendingSource.code
  if (sentConfig && configRevision === copy.configRevision) copy.baselineConfig = sentConfig
  if (copy.dirty) await savedSoon(saver.save())
}
