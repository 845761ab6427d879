import type { ConversationSession } from '@/renderer/research/conversation-engine/session/contract'
import type { ResearchUser } from '@/renderer/research/foundation/records/user'
import type { ConversationPageState } from '../conversation/use-conversation-page'
import type { ResearchNavigation } from '../navigation/research-navigation'
import type { UnsavedWork } from '../navigation/unsaved-work'

/** The props that every research page receives. All of them outlive the page. */
export interface ResearchPageProps {
  user: ResearchUser
  conversation: ConversationSession
  /** State of the conversation page: its edit and scroll position. */
  page: ConversationPageState
  navigation: ResearchNavigation
  /** A page with unsaved changes registers its leave guard here. */
  unsaved: UnsavedWork
}
