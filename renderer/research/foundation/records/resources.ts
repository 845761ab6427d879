import type { ResearchMarket } from '../markets'
import type { SourceValidation } from './assets'
import type { PlainObject } from './plain-object'
import type { CodeType } from './values'

type ResourceKind =
  | 'file'
  | 'factor'
  | 'factor_analysis'
  | 'factor_draft'
  | 'factor_version'
  | 'strategy'
  | 'strategy_backtest'
  | 'strategy_draft'
  | 'strategy_version'

export type DocumentViewTab = 'code' | 'analyses' | 'history' | 'versions' | 'tuning'

/** What a workbench tab or a library's detail page shows. */
export interface ResourceReference {
  kind: ResourceKind
  /** For a file, its workspace path. */
  id: string
  /** Absent means "personal", the only workspace there is. */
  workspace_id?: string
  path?: string
  title?: string
  language?: string
  mime?: string
  source_session_id?: string
  source_run_id?: string
  task_run_id?: string
  task_dir?: string
  factor_id?: string
  factor_version_id?: string
  strategy_id?: string
  strategy_version_id?: string
  run_id?: string
  tuning_id?: string
  draft_id?: string
  /** The drafts that this saved asset replaces. */
  saved_draft_ids?: string[]
  source_revision?: number
  config_revision?: number
  code_sha256?: string
  market?: ResearchMarket
  code_type?: CodeType
  validation?: SourceValidation
  view_tab?: DocumentViewTab
  /** A preview tab is replaced by the next one that opens. */
  preview?: boolean
  /** 1 when the resource was produced in a task folder. */
  artifact_reuse_version?: number
}

export type DraftPhase = 'generating' | 'proposed' | 'written' | 'saved' | 'failed'

/** One entry of the feed of what the agent produces. Its own reference fields override those of `ref`. */
export interface ResourceUpdate extends Partial<Omit<ResourceReference, 'kind' | 'id'>> {
  ref: ResourceReference
  phase: DraftPhase
  /** True when it came from the run's event stream, false for task files and stored resources. */
  live: boolean
  content?: string
  etag?: string
  diff?: { oldText?: string; newText?: string }
  error?: string
  read_only?: boolean
  source?: string
  version?: string | number
  tool_call_id?: string
  /** Sequence number of the run event; live entries only. */
  stream_seq?: number
}

/** An agent task folder and the files in it. */
export interface ResourceTask extends PlainObject {
  task_run_id?: string
  task_dir?: string
  files?: unknown[]
}

export interface SessionResources {
  path_revision?: string
  resources: (ResourceReference & Partial<Omit<ResourceUpdate, 'ref'>>)[]
  tasks: ResourceTask[]
}
