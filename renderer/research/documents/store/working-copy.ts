import { computed, shallowReactive } from 'vue'
import type { ResearchAsset } from '@/renderer/research/foundation/records/assets'
import type { FactorBinding } from '@/renderer/research/foundation/records/factor-binding'
import type { PlainObject } from '@/renderer/research/foundation/records/plain-object'
import { mergeParametersDraft } from '@/renderer/research/results/parameters/parameter-values'
import { cloneJson, jsonEqual } from '@/renderer/research/results/records/readers'
import { isRecord } from '@/renderer/utils/values'

export interface AssetConfig {
  title: string
  description: string
  parameters: PlainObject
  binding: FactorBinding | null
}

/** A document's content as it is saved. */
export interface SavedContent {
  code: string
  config: AssetConfig
}

/** A source write whose outcome is not known yet. It is repeated unchanged until it is. */
export interface PendingSource {
  id: string
  baseRevision: number
  code: string
}

/** What went wrong last; `retry` of the document's store repeats the action. */
export interface StoreFailure {
  action: 'load' | 'sync' | 'save' | 'validate'
  text: string
}

/** Shallow: replace `parameters` and `binding`, never mutate them. */
export interface WorkingCopy extends AssetConfig {
  asset: ResearchAsset | null
  code: string
  baselineCode: string
  baselineConfig: AssetConfig | null
  sourceRevision: number
  configRevision: number
  loading: boolean
  /** A save or a validation is running. */
  saving: boolean
  /** The user is asked about the changes, so none is saved by itself. */
  held: boolean
  failure: StoreFailure | null
  /** A newer snapshot, written elsewhere while this copy had changes. */
  conflict: ResearchAsset | null
  pendingSource: PendingSource | null
  /**
   * The last configuration sent, until its response arrives. Such a write has no request id: what the service holds
   * tells whether it has landed.
   */
  sentConfig: AssetConfig | null
  /** While it is saved for a run's start or for the agent: what it was at the press. Later edits are saved afterwards. */
  contentToRun: SavedContent | null
  readonly hasPendingSource: boolean
  readonly sourceDirty: boolean
  readonly metadataDirty: boolean
  readonly dirty: boolean
}

export const emptyContent = () => ({
  asset: null,
  code: '',
  title: '',
  description: '',
  parameters: {},
  binding: null,
  baselineCode: '',
  baselineConfig: null,
  sourceRevision: 0,
  configRevision: 0,
  conflict: null,
  pendingSource: null,
  sentConfig: null,
  contentToRun: null,
})

/** As it is saved: blanks around the name are dropped, though they stay in the field while the user types. */
export const configOf = ({ title, description, parameters, binding }: AssetConfig): AssetConfig =>
  cloneJson({ title: title.trim(), description, parameters, binding })

export const contentOf = (copy: WorkingCopy): SavedContent => ({ code: copy.code, config: configOf(copy) })

const configIn = (snapshot: ResearchAsset): AssetConfig =>
  configOf({
    title: snapshot.title ?? '',
    description: snapshot.description ?? '',
    parameters: mergeParametersDraft(snapshot.parameters, snapshot.parameters_draft),
    binding: snapshot.factor_binding ?? null,
  })

export function createWorkingCopy(): WorkingCopy {
  // Computed, so that a keystroke in a changed document wakes nothing that only asks whether it is dirty.
  const sourceDirty = computed((): boolean => copy.hasPendingSource || copy.code !== copy.baselineCode)
  const metadataDirty = computed(
    (): boolean => !!copy.baselineConfig && !jsonEqual(configOf(copy), copy.baselineConfig),
  )

  const copy: WorkingCopy = shallowReactive({
    ...emptyContent(),
    loading: false,
    saving: false,
    held: false,
    failure: null,
    get hasPendingSource() {
      return copy.pendingSource !== null
    },
    get sourceDirty() {
      return sourceDirty.value
    },
    get metadataDirty() {
      return metadataDirty.value
    },
    get dirty() {
      return sourceDirty.value || metadataDirty.value
    },
  })
  return copy
}

/** Makes the snapshot the baseline and leaves the user's edits in place. */
export function rebaseOn(copy: WorkingCopy, snapshot: ResearchAsset): void {
  // A write whose outcome is not known can still land while its revision stands.
  if (snapshot.source_revision !== copy.sourceRevision) copy.pendingSource = null
  if (snapshot.config_revision !== copy.configRevision) copy.sentConfig = null
  copy.asset = snapshot
  copy.sourceRevision = snapshot.source_revision
  copy.configRevision = snapshot.config_revision
  copy.baselineCode = snapshot.code ?? copy.baselineCode
  copy.baselineConfig = configIn(snapshot)
  copy.conflict = null
}

/** Makes the snapshot the baseline. What the user has not changed follows it: the code, and each setting. */
export function rebaseEdits(copy: WorkingCopy, snapshot: ResearchAsset): void {
  const [own, before, isSourceOwn] = [configOf(copy), copy.baselineConfig, copy.sourceDirty]
  rebaseOn(copy, snapshot)
  if (!isSourceOwn) copy.code = copy.baselineCode
  const newer = copy.baselineConfig!
  if (!before) return
  for (const key of ['title', 'description', 'binding'] as const) {
    // What stays the same is left alone: the user may have typed a blank, and be about to go on.
    const hasMoved = !jsonEqual(before[key], newer[key])
    if (hasMoved && jsonEqual(own[key], before[key])) Object.assign(copy, { [key]: newer[key] })
  }
  copy.parameters = withNewer(own.parameters, before.parameters, newer.parameters) as PlainObject
}

function withNewer(own: unknown, before: unknown, newer: unknown): unknown {
  if (jsonEqual(own, before)) return newer
  if (!isRecord(own) || !isRecord(before) || !isRecord(newer)) return own
  const keys = new Set([...Object.keys(newer), ...Object.keys(own)])
  const entries = [...keys].map((key) => [key, withNewer(own[key], before[key], newer[key])])
  return Object.fromEntries(entries.filter(([, value]) => value !== undefined))
}

export function revertToBaseline(copy: WorkingCopy): void {
  copy.pendingSource = null
  copy.sentConfig = null
  copy.code = copy.baselineCode
  if (copy.baselineConfig) Object.assign(copy, configOf(copy.baselineConfig))
}

export function replaceWith(copy: WorkingCopy, snapshot: ResearchAsset): void {
  rebaseOn(copy, snapshot)
  revertToBaseline(copy)
}

/** The write has landed, whether or not its own response arrived. */
export function settleSource(copy: WorkingCopy, saved: ResearchAsset, { code }: PendingSource): void {
  copy.asset = { ...saved, code }
  copy.sourceRevision = saved.source_revision
  copy.baselineCode = code
  copy.pendingSource = null
  const { conflict } = copy
  // Only the settings are in question then.
  if (conflict && conflict.source_revision < saved.source_revision)
    copy.conflict = { ...conflict, code, source_revision: saved.source_revision }
}

export const hasLanded = ({ code, baseRevision }: PendingSource, snapshot: ResearchAsset): boolean =>
  snapshot.code === code && snapshot.source_revision > baseRevision

/** Makes the configuration sent last the baseline if the snapshot shows that it has landed. */
export function settleConfig(copy: WorkingCopy, snapshot: ResearchAsset): void {
  const { sentConfig } = copy
  if (!sentConfig || snapshot.config_revision <= copy.configRevision || !jsonEqual(configIn(snapshot), sentConfig))
    return
  copy.asset = { ...snapshot, code: copy.baselineCode }
  copy.configRevision = snapshot.config_revision
  copy.baselineConfig = sentConfig
  copy.sentConfig = null
  copy.conflict = null
}

/** The code, or the configuration, was changed both here and there. */
export function isInConflict(copy: WorkingCopy, snapshot: ResearchAsset): boolean {
  const isNew = (newer: unknown, known: unknown[]) => !known.some((other) => jsonEqual(newer, other))
  const isSourceNewer = copy.sourceRevision !== snapshot.source_revision
  // The service may return what it was sent in another order.
  const isConfigNewer = copy.configRevision !== snapshot.config_revision
  return (
    (copy.sourceDirty && isSourceNewer && isNew(snapshot.code, [copy.code, copy.baselineCode])) ||
    (copy.metadataDirty && isConfigNewer && isNew(configIn(snapshot), [configOf(copy), copy.baselineConfig]))
  )
}

/** Joins what may have been written elsewhere with the user's changes, or holds it as a conflict. */
export function meetSnapshot(copy: WorkingCopy, snapshot: ResearchAsset): void {
  // What others wrote would pass for the user's own changes, and be taken back with them.
  if (copy.held) return
  settleConfig(copy, snapshot)
  if (hasSameRevisions(copy, snapshot)) copy.asset = snapshot
  else if (!isInConflict(copy, snapshot)) rebaseEdits(copy, snapshot)
  else {
    copy.conflict = snapshot
    // Only the settings are in question, so the comparison shows the code that stays either way.
    if (!copy.sourceDirty) {
      copy.sourceRevision = snapshot.source_revision
      copy.baselineCode = snapshot.code ?? copy.baselineCode
      copy.code = copy.baselineCode
    }
  }
}

export const hasSameRevisions = (copy: WorkingCopy, snapshot: ResearchAsset): boolean =>
  snapshot.source_revision === copy.sourceRevision && snapshot.config_revision === copy.configRevision

/** The service has not confirmed the saved source or parameters yet. */
export function isBeingChecked({ asset, configRevision }: WorkingCopy): boolean {
  const parameters = asset?.parameter_validation
  const areParametersSettled = parameters?.config_revision === configRevision && isSettled(parameters.status)
  return (!!parameters && !areParametersSettled) || (!!asset?.validation && !isSettled(asset.validation.status))
}

const isSettled = (status: string) => status === 'valid' || status === 'invalid'

export const isOlderThanCopy = (copy: WorkingCopy, snapshot: ResearchAsset): boolean =>
  snapshot.source_revision < copy.sourceRevision || snapshot.config_revision < copy.configRevision

export const isNewerThanCopy = (copy: WorkingCopy, snapshot: ResearchAsset): boolean =>
  snapshot.source_revision > copy.sourceRevision || snapshot.config_revision > copy.configRevision
