import type { ResearchAsset, ResearchAssetKind, ServerDiagnostic } from '@/renderer/research/foundation/records/assets'
import type { DocumentViewTab, ResourceReference } from '@/renderer/research/foundation/records/resources'
import type { AssetReference } from '@/renderer/research/foundation/records/sessions'
import { ownerIdOf } from '../shared/asset-kinds'

/** A factor or strategy that the agent is writing, before it is saved. */
export interface AssetDraft {
  kind: string
  id: string
  draft_id?: string
  phase?: string
  content?: string
  diff?: { newText?: string }
  code?: string
  parameters_draft?: unknown
  parameters?: unknown
  params?: unknown
  validation?: { status?: string; diagnostics?: ServerDiagnostic[] }
  source_revision?: number | string
  error?: string
  code_type?: string
}

export type DocumentResource = ResourceReference & Omit<AssetDraft, keyof ResourceReference>

export type TitledReference = AssetReference & { title?: string }

/** A text about whose changes the user is asked. None of them is saved by itself before the release. */
export interface HeldText {
  /** The document was deleted elsewhere: its changes can only be discarded. */
  isOrphaned?: boolean
  /** True when nothing is left unsaved. */
  save(): Promise<boolean>
  /** The service keeps or gets back what it had when the text was held, unless somebody else has changed it since. */
  discard(): void
  release(): void
}

export interface DocumentGuard extends Pick<HeldText, 'save' | 'discard'> {
  /** Undefined when there is nothing to ask: a save under way that has all changes goes on without the document. */
  hold(): HeldText | undefined
}

/** What a host may ask of a document beyond showing it. A missing callback hides its button. */
export interface ConversationHandlers {
  onReference?: (reference: TitledReference) => unknown
  onRepairRun?: (reference: TitledReference) => unknown
  onTune?: (asset: TitledReference) => unknown
}

export interface DocumentProps extends ConversationHandlers {
  kind: ResearchAssetKind
  resource: DocumentResource
  /** The host forbids edits, because the agent is writing. */
  readOnly?: boolean
  /** On screen. An inactive document neither loads nor polls. */
  active?: boolean
  /** Shows a finished run's code and settings, read-only. */
  savedResultOnly?: boolean
  /** Opened from the library, where a version id in the resource opens that version. */
  libraryDetail?: boolean
  onDirtyChange?: (isDirty: boolean) => void
  onClose?: () => unknown
  onBack?: () => unknown
  onDocumentChanged?: (asset: ResearchAsset) => void
  /** An undefined id leaves the remembered one as it is; null clears it. */
  onViewChange?: (view: DocumentViewTab, runId?: string | null, tuningId?: string | null) => void
  onStopAndEdit?: () => unknown
}

export const RUN_REFERENCE_KINDS = { factor: 'factor_analysis', strategy: 'strategy_backtest' } as const

export const isDraft = ({ kind }: DocumentResource): boolean => kind === 'factor_draft' || kind === 'strategy_draft'

/** Empty for a run or version that does not name its owner. */
export const declaredAssetId = ({ kind, resource }: DocumentProps): string =>
  ownerIdOf(resource, kind) || (resource.kind === kind ? resource.id : '')

/** Empty unless the document shows a saved version. */
export function shownVersionId({ kind, resource, libraryDetail }: DocumentProps): string {
  const id = resource[`${kind}_version_id`] || (resource.kind === `${kind}_version` ? resource.id : '')
  return resource.kind.endsWith('_version') || libraryDetail ? id : ''
}

export const initialRunId = ({ run_id, kind, id }: DocumentResource): string =>
  run_id || (kind === 'factor_analysis' || kind === 'strategy_backtest' ? id : '')
