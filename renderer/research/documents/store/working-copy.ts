import { computed, shallowReactive } from 'vue'
import type { ResearchAsset } from '@/renderer/research/foundation/records/assets'
import type { FactorBinding } from '@/renderer/research/foundation/records/factor-binding'
import type { PlainObject } from '@/renderer/research/foundation/records/plain-object'
import { mergeParametersDraft } from '@/renderer/research/results/parameters/parameter-values'
import { cloneJson, jsonEqual } from '@/renderer/research/results/records/readers'

export interface AssetConfig {
  title: string
  description: string
  parameters: PlainObject
  binding: FactorBinding | null
}

/** A source write whose outcome is not known yet. It is repeated unchanged until it is. */
export interface PendingSource {
  id: string
  baseRevision: number
  code: string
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
  error: string
  /** A newer snapshot, written elsewhere while this copy had changes. */
  conflict: ResearchAsset | null
  pendingSource: PendingSource | null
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
})

export const configOf = ({ title, description, parameters, binding }: AssetConfig): AssetConfig =>
  cloneJson({ title, description, parameters, binding })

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
    error: '',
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
  copy.asset = snapshot
  copy.sourceRevision = snapshot.source_revision
  copy.configRevision = snapshot.config_revision
  copy.baselineCode = snapshot.code ?? copy.baselineCode
  copy.baselineConfig = configOf({
    title: snapshot.title ?? '',
    description: snapshot.description ?? '',
    parameters: mergeParametersDraft(snapshot.parameters, snapshot.parameters_draft),
    binding: snapshot.factor_binding ?? null,
  })
  copy.conflict = null
  copy.pendingSource = null
}

export function revertToBaseline(copy: WorkingCopy): void {
  copy.pendingSource = null
  copy.code = copy.baselineCode
  if (copy.baselineConfig) Object.assign(copy, configOf(copy.baselineConfig))
}

export function replaceWith(copy: WorkingCopy, snapshot: ResearchAsset): void {
  rebaseOn(copy, snapshot)
  revertToBaseline(copy)
}

export const hasSameRevisions = (copy: WorkingCopy, snapshot: ResearchAsset): boolean =>
  snapshot.source_revision === copy.sourceRevision && snapshot.config_revision === copy.configRevision

export const isOlderThanCopy = (copy: WorkingCopy, snapshot: ResearchAsset): boolean =>
  snapshot.source_revision < copy.sourceRevision || snapshot.config_revision < copy.configRevision

export const isNewerThanCopy = (copy: WorkingCopy, snapshot: ResearchAsset): boolean =>
  snapshot.source_revision > copy.sourceRevision || snapshot.config_revision > copy.configRevision
