import { randomUuid } from '@/renderer/research/foundation/random-uuid'
import type { ResearchAsset, ResearchAssetKind } from '@/renderer/research/foundation/records/assets'
import { errorText, jsonEqual } from '@/renderer/research/results/records/readers'
import { assetApiFor, httpStatusOf, isUncertainStatus } from '../shared/asset-api'
import { hasValidTexts } from '../shared/asset-kinds'
import {
  configOf,
  contentOf,
  hasLanded,
  isInConflict,
  isNewerThanCopy,
  meetSnapshot,
  settleConfig,
  settleSource,
  type PendingSource,
  type StoreFailure,
  type WorkingCopy,
} from './working-copy'

/** Writes one loaded document back. Once `signal` aborts, late responses change nothing. */
export function createAssetSaver(kind: ResearchAssetKind, id: string, copy: WorkingCopy, signal: AbortSignal) {
  const api = assetApiFor(kind)
  let loop: Promise<boolean> | null = null
  let passCount = 0

  const toSave = () => copy.contentToRun ?? contentOf(copy)
  const isSourceBehind = () => copy.hasPendingSource || toSave().code !== copy.baselineCode
  const isConfigBehind = () => !!copy.baselineConfig && !jsonEqual(toSave().config, copy.baselineConfig)
  const isSaved = () => !isSourceBehind() && !isConfigBehind()

  async function whileCurrent<Result>(request: Promise<Result>): Promise<Result> {
    const result = await request
    signal.throwIfAborted()
    return result
  }

  // Each write sets the baseline to exactly what it sent, so edits made meanwhile stay dirty for the next pass.

  async function saveSource(): Promise<void> {
    copy.pendingSource ??= { id: randomUuid(), baseRevision: copy.sourceRevision, code: toSave().code }
    const pending = copy.pendingSource
    const change = { request_id: pending.id, base_source_revision: pending.baseRevision, code: pending.code }
    const saved = await whileCurrent(api.saveSource(id, change))
    // The response to a repeated write may be what somebody else has written since.
    const ownRevision = pending.baseRevision + 1
    const isOther = saved.code !== undefined && saved.code !== pending.code && saved.source_revision > ownRevision
    settleSource(copy, isOther ? { ...saved, source_revision: ownRevision } : saved, pending)
  }

  async function saveConfig(): Promise<void> {
    if (copy.sentConfig) {
      settleConfig(copy, await whileCurrent(api.getSource(id)))
      copy.sentConfig = null
    }
    if (!isConfigBehind()) return
    const { config } = toSave()
    copy.sentConfig = config
    const { title, description, parameters, binding } = config
    const change = { base_config_revision: copy.configRevision, title, description, parameters_draft: parameters }
    const saved = await whileCurrent(api.saveConfig(id, change, binding))
    copy.sentConfig = null
    copy.asset = { ...saved, code: copy.baselineCode }
    copy.configRevision = saved.config_revision
    copy.baselineConfig = config
  }

  /** A failed write may still have landed; the service's current source tells. */
  async function recoverSource(pending: PendingSource, failure: unknown): Promise<boolean> {
    // Repeating a refused text would keep out the one that mends it.
    if (!isUncertainStatus(httpStatusOf(failure))) copy.pendingSource = null
    // The write's own failure is already shown.
    const snapshot = await whileCurrent(api.getSource(id)).catch(() => undefined)
    if (!snapshot) return false
    if (hasLanded(pending, snapshot)) {
      settleSource(copy, snapshot, pending)
      copy.conflict = null
      copy.failure = null
      return isSaved()
    }
    settleConfig(copy, snapshot)
    if (isNewerThanCopy(copy, snapshot) && (!copy.pendingSource || isInConflict(copy, snapshot))) meetNewer(snapshot)
    return isSaved()
  }

  /** What keeps a write out may be an earlier one of the user's own. A conflict says why the save failed. */
  function meetNewer(snapshot: ResearchAsset): void {
    // The content of an earlier moment would be saved over what is joined now.
    if (copy.contentToRun || !isNewerThanCopy(copy, snapshot)) copy.conflict = snapshot
    else meetSnapshot(copy, snapshot)
    copy.failure = null
  }

  async function readNewer(failure: StoreFailure): Promise<void> {
    try {
      meetNewer(await whileCurrent(api.getSource(id)))
    } catch (error) {
      if (!signal.aborted) copy.failure = { ...failure, text: `${failure.text} ${errorText(error)}` }
    }
  }

  /** A name that is not valid yet holds back the configuration, never the source. */
  const canSaveConfig = () => isConfigBehind() && hasValidTexts(kind, toSave().config)

  async function savePass(): Promise<boolean> {
    if (!copy.asset || copy.loading || (copy.conflict && !copy.hasPendingSource)) return false
    passCount++
    copy.saving = true
    try {
      if (isSourceBehind()) await saveSource()
      if (canSaveConfig()) await saveConfig()
      // Only now, so that a repeated failure does not make the page jump.
      copy.failure = null
      return isSaved()
    } catch (error) {
      if (signal.aborted) return false
      const failure: StoreFailure = { action: 'save', text: errorText(error) }
      copy.failure = failure
      if (copy.pendingSource) return await recoverSource(copy.pendingSource, error)
      if (httpStatusOf(error) !== 409) return false
      await readNewer(failure)
      return isSaved()
    } finally {
      if (!signal.aborted) copy.saving = false
    }
  }

  async function saveUntilClean(): Promise<boolean> {
    const mayGoOn = () =>
      !signal.aborted &&
      !copy.held &&
      (isSourceBehind() || canSaveConfig()) &&
      !copy.failure &&
      !copy.conflict &&
      copy.asset &&
      !copy.loading
    let isClean = await savePass()
    while (!isClean && mayGoOn()) isClean = await savePass()
    return isClean
  }

  /** True when everything is saved. Calls during a save share its result. */
  function save(): Promise<boolean> {
    loop ??= saveUntilClean().finally(() => (loop = null))
    return loop
  }

  /** A save is under way, and every change was sent or follows in the same pass. */
  function isSavingAll(): boolean {
    const { code, pendingSource, baselineCode, sentConfig } = copy
    const isConfigNewer = !jsonEqual(configOf(copy), sentConfig ?? toSave().config)
    const takesConfig = !copy.metadataDirty || (canSaveConfig() && !isConfigNewer)
    return loop !== null && !copy.conflict && code === (pendingSource?.code ?? baselineCode) && takesConfig
  }

  async function validate(): Promise<boolean> {
    if (!(await save()) || signal.aborted) return false
    const revision = copy.sourceRevision
    copy.saving = true
    try {
      const { valid, diagnostics } = await whileCurrent(api.validateSource(id, revision))
      copy.failure = null
      // An autosave overtook the request, so the result describes an older source.
      if (!copy.asset || revision !== copy.sourceRevision) return false
      const status = valid ? 'valid' : 'invalid'
      copy.asset = {
        ...copy.asset,
        validation: { ...copy.asset.validation, status, diagnostics, source_revision: revision },
      }
      return status === 'valid'
    } catch (error) {
      if (!signal.aborted) copy.failure = { action: 'validate', text: errorText(error) }
      return false
    } finally {
      if (!signal.aborted && !loop) copy.saving = false
    }
  }

  return { save, validate, isSavingAll, running: () => loop, passCount: () => passCount }
}
