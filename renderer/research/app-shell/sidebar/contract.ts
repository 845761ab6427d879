import type { ResearchSession } from '@/renderer/research/foundation/records/sessions'
import type { ResearchPage } from '@/renderer/research/foundation/urls/research-url'

/** What the list of conversations shows and does. */
export interface SessionListProps {
  /** In the order in which the service lists them. */
  sessions: readonly ResearchSession[]
  /** The open one. */
  activeId?: string
  loading: boolean
  searching: boolean
  loadingMore: boolean
  hasMore: boolean
  query: string
  /** Why the list could not be read. */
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
  /** Notifications. */
  unread: number
  onNavigate(page: ResearchPage): void
  onNotifications(): void
}
