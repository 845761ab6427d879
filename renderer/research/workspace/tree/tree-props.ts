import type { WorkspaceEntry } from '@/renderer/research/foundation/records/workspace'
import type { InlineEditorState } from './inline-editor'

/** What the host gives the file tree and the tree of search results alike. */
export interface TreeHostProps {
  selected: readonly string[]
  loading: readonly string[]
  /** Directory path → message of its last failed load. */
  errors: Readonly<Record<string, string>>
  inlineEditor?: InlineEditorState | null
  /** A directory's chevron, or the retry button of a directory that failed to load. */
  onToggle?: (path: string) => void
  onSelect?: (entry: WorkspaceEntry, event: MouseEvent) => void
  onOpen?: (entry: WorkspaceEntry, pinned: true) => void
  onMenu?: (entry: WorkspaceEntry, event: MouseEvent) => void
  onMove?: (paths: string[], target: string) => void
  onMore?: (path: string) => void
  onInlineName?: (text: string) => void
  onInlineSubmit?: () => void
  onInlineCancel?: () => void
}

export const indentAt = (level: number) => ({ paddingLeft: `${8 + 14 * level}px` })
