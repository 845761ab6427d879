import type { ResearchMarket } from '../markets'

/** A suggestion on the new-conversation page. */
export interface PromptCard {
  id: string
  type: 'data_query' | 'websearch' | 'factor' | 'strategy' | 'fetch' | 'schedule' | 'llmwiki' | 'trading'
  market?: ResearchMarket
  title: string
  description: string
  /** The message that the card sends. */
  prompt?: string
}
