import type { ResearchSession } from '@/renderer/research/foundation/records/sessions'
import type { ResearchPage } from '@/renderer/research/foundation/urls/research-url'

/** Props of the session list. */
export interface SessionListProps {
  /** In the service's order. */
  sessions: readonly ResearchSession[]
  /** The open session. */
  activeId?: string
  loading: boolean
  searching: boolean
  loadingMore: boolean
  hasMore: boolean
  query: string
  /** Why the list failed to load. */
  error?: string
  onNew(): void
  onOpen(sessionId: string): void
  onSearch(text: string): void
  onMore(): void
  onRename(sessionId: string, title: string): Promise<unknown>
  onPin(sessionId: string, pinned: boolean): Promise<unknown>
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
