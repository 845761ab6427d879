import type { ResearchSession } from '@/renderer/research/foundation/records/sessions'
import type { ListReading } from '@/renderer/research/conversation-engine/session/contract'
import type { ReadState } from '@/renderer/utils/use-list-state'
import type { ResearchPage } from '@/renderer/research/foundation/urls/research-url'

/** Props of the session list. */
export interface SessionListProps {
  /** In the service's order. */
  sessions: readonly ResearchSession[]
  /** The open session. */
  activeId?: string
  reads: ReadState
  reading: ListReading
  hasMore: boolean
  query: string
  onNew(): void
  onOpen(sessionId: string): void
  onSearch(text: string): void
  onMore(): void
  onRename(sessionId: string, title: string): Promise<unknown>
  onPin(sessionId: string, pinned: boolean): Promise<unknown>
  /** Asks about what would close with these sessions; false keeps them. */
  mayDelete(sessionIds: readonly string[]): Promise<boolean>
  onDelete(sessionId: string): Promise<unknown>
  onClone(sessionId: string): Promise<unknown>
}

export interface SidebarProps extends SessionListProps {
  page: ResearchPage
  user: { id: string | number; username?: string }
  /** Number of unread notifications. */
  unread: number
  onNavigate(page: ResearchPage): void
  onNotifications(): void
}
