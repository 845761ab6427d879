import type { ResearchMarket } from '../markets'
import type { PlainObject } from './plain-object'
import type { AssetKind } from './sessions'

export interface WorkspaceEntry {
  /** Relative, with "/" between segments; the root is the empty path. */
  path: string
  name: string
  type: 'file' | 'directory' | 'unsupported'
  /** The target of an unfinished copy. */
  incomplete?: boolean
  operation_pending?: boolean
  operation_status?: string
  operation_request_id?: string
  source_path?: string
  target_path?: string
  read_only?: boolean
  /** "official_skill" marks a built-in skill. */
  source?: string
}

export interface WorkspaceDirectoryPage {
  path: string
  entries: WorkspaceEntry[]
  has_more: boolean
  next_offset?: number | null
  revision?: string | null
  warnings?: string[]
}

export interface WorkspaceSearchResult {
  entries: { name: string; path: string; type: 'file' | 'directory' }[]
  truncated?: boolean
}

export interface AssetReferenceSearchResult {
  items: { kind: AssetKind; id: string; title: string; market?: ResearchMarket; status?: string }[]
}

export interface SkillSearchResult {
  items: { source: 'official_skill' | 'personal_skill'; path: string; name: string; description?: string }[]
  truncated?: boolean
}

export interface DirectoryRevision {
  path: string
  /** "directory"; "unavailable" when the service cannot tell; anything else when it is no longer a directory. */
  status: string
  revision: string | null
}

export interface FileRevision {
  path: string
  status: 'file' | 'missing' | 'not_file'
  revision?: string | null
}

export interface WorkspaceFileContent {
  path: string
  content: string
  etag: string
  revision?: string | null
  language?: string
  read_only?: boolean
  source?: string
  version?: string | number
}

export interface FileSaveRequest {
  path: string
  content: string
  base_etag: string
  request_id: string
}

export interface WorkspaceOperation {
  action: 'create_file' | 'create_directory' | 'delete' | 'copy' | 'relocate'
  path: string
  target_path?: string
  content?: string
  request_id: string
  confirmation_token?: string
}

export interface WorkspaceOperationResult {
  request_id: string
  /** "completed", "requires_confirmation", "pending", "unknown", "deleting", "incomplete", "conflict" and others. */
  status: string
  confirmation_token?: string
  code?: string
  error_code?: string
  detail?: string | PlainObject
  message?: string
  user_message?: string
}

export interface DocumentPreviewBlock {
  /** "notice", "image", "table" or "paragraph"; anything else is drawn as a paragraph. */
  type?: string
  text?: string
  data_url?: string
  alt?: string
  rows?: string[][]
  level?: number
  list?: boolean
}

export interface WorkspacePreview {
  type?: 'image' | 'table' | 'document' | 'unsupported'
  data_url?: string
  columns?: string[]
  rows?: (string | number | null)[][]
  total_rows?: number
  row_numbers?: number[]
  /** Its presence makes a table a spreadsheet. */
  sheets?: { index: number; name: string }[]
  sheet_index?: number
  offset?: number
  /** Opaque; sent back unchanged in sheet requests. */
  revision?: unknown
  blocks?: DocumentPreviewBlock[]
  /** "slide" for a presentation. */
  unit?: string
  total_units?: number
  warnings?: string[]
  truncated?: boolean
}

export interface SheetFilter {
  column: number
  operator: 'contains' | 'equals' | 'startsWith' | 'blank' | 'notBlank'
  value?: string
}

export interface SheetPreviewRequest {
  path: string
  sheet: number
  offset: number
  limit: number
  header_row?: boolean
  revision?: unknown
  sort?: { column: number; direction: 'asc' | 'desc' }
  filters?: SheetFilter[]
}
