export type Side = 'left' | 'right'

/** One entry of the panel's message list. */
export interface AgentChatMessage {
  type: 'user' | 'assistant'
  /** Plain text from the user; finished HTML from the assistant. */
  content: string
  loading?: boolean
  /** Absent on the placeholder that waits for a reply. */
  msgType?: 'analysis' | 'log' | 'error'
  view_effect?: string
  log_pair_id?: string
  agent_name?: string
  /** On the first message of a reply that was stopped or whose request failed. */
  wasInterrupted?: boolean
  /** Counted from 1. */
  turnIndex: number
}

export const sideOf = (viewEffect: string | undefined): Side =>
  viewEffect?.split('_')[0].toLowerCase() === 'right' ? 'right' : 'left'
