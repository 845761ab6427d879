import type { InlineReference } from '@/renderer/research/conversation-engine/references/inline-reference'
import type { UploadDraft, UploadScope } from '@/renderer/research/conversation-engine/session/contract'
import type { ContextUsage } from '@/renderer/research/foundation/records/conversation-run'
import type { PromptCard } from '@/renderer/research/foundation/records/prompt-card'
import type { ModelInfo, UserConfig } from '@/renderer/research/foundation/records/user'
import type { SlashCommand } from './slash-commands'

export interface ComposerProps {
  /** The draft, with its inline reference links. */
  value: string
  /** Identifies the user and what is being written; another one gets a new editor. */
  scopeKey: string
  uploadScope?: UploadScope
  /** The upload drafts stored for this scope. */
  uploads?: readonly UploadDraft[]
  models: readonly ModelInfo[]
  config: UserConfig
  context?: ContextUsage
  /** Example prompts; given only on the landing. */
  cards?: readonly PromptCard[]
  /** A run is active, so new messages are queued. */
  busy?: boolean
  disabled?: boolean
  /** The agent waits for an answer to its question. */
  messageBlocked?: boolean
  /** The conversation has not loaded yet. A message waits for it, a command does not. */
  commandsDisabled?: boolean
  /** The conversation is being copied or branched. */
  operationBusy?: boolean
  contextMutationBlocked?: boolean
  hasSession?: boolean
  stopping?: boolean
  showUploadDropHint?: boolean
  /** Edits an earlier message: no commands, uploads or model choice. */
  editMode?: boolean
  onChange: (text: string) => void
  onSubmit: () => void
  onStop?: () => void
  onCancel?: () => void
  /** Rejects when a compaction threshold could not be saved. */
  onConfig?: (patch: Partial<UserConfig>) => Promise<void>
  onCommand?: (command: SlashCommand) => void
  onUploadsChange?: (scope: UploadScope, uploads: readonly UploadDraft[], before: readonly UploadDraft[]) => void
  onOpenReference?: (reference: InlineReference) => void
}

/** What a mounted composer exposes. */
export interface ComposerHandle {
  focus(): void
  /** True when the links were inserted at the caret. */
  addReferences(references: readonly InlineReference[]): boolean
  addReference(reference: InlineReference): boolean
  upload(files: readonly File[]): void
  readonly uploadLimitsReady: boolean
}
