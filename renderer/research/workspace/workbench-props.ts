import type { ToolPreview } from '@/renderer/research/conversation-view/steps/step-paths'
import type { ConversationHandlers, TitledReference } from '@/renderer/research/documents/document/document-resource'
import type { ResearchMarket } from '@/renderer/research/foundation/markets'
import type { ResourceReference, ResourceTask, ResourceUpdate } from '@/renderer/research/foundation/records/resources'
import type { AssetReference, WorkspaceReference } from '@/renderer/research/foundation/records/sessions'

export interface WorkbenchProps {
  /** Read once: the host keys the panel by user and conversation. */
  userId: string
  sessionId: string
  open?: boolean
  updates?: readonly ResourceUpdate[]
  tasks?: readonly ResourceTask[]
  /** What tool preview tabs may show. */
  toolPreviews?: readonly ToolPreview[]
  /** The conversation is sending or stopping. */
  busy?: boolean
  /** The agent is working in the workspace, so everything is read-only. */
  executing?: boolean
  activeRunId?: string
  /** Any change reads the workspace again. */
  refreshVersion?: unknown
  /** Opened whenever it changes. */
  factorRun?: { id: string; factor_id?: string; market?: ResearchMarket }
  /** Those without a tab are opened. */
  strategyResources?: readonly { resource: ResourceReference }[]
  /** The user closed the panel and nothing is left unsaved. */
  onClose?: () => void
  /** The closing motion has ended. */
  onExited?: () => void
  onDirtyChange?: (isDirty: boolean) => void
  onReferenceToMessage?: (references: WorkspaceReference[]) => unknown
  onReferenceAssetToMessage?: (references: TitledReference[]) => unknown
  onOpenAssetReference?: (reference: AssetReference) => void
  onStopAndEdit?: () => unknown
  onRepairRun?: ConversationHandlers['onRepairRun']
  onTuneFactor?: ConversationHandlers['onTune']
  onTuneStrategy?: ConversationHandlers['onTune']
}
