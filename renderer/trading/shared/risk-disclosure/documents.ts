/*
 * Pairs each kind of risk disclosure with the version to agree to, and with the title and raw HTML
 * text the user has to read.
 */
import agent from './agent.html?raw'
import workflow from './workflow.html?raw'

export type DisclosureKind = 'agent' | 'workflow'

/** When a version changes, every user is asked again. */
export const riskDisclosureVersions: Record<DisclosureKind, string> = { agent: 'v20260430', workflow: 'v20260430' }

export const DOCUMENTS: readonly { kind: DisclosureKind; title: string; body: string }[] = [
  { kind: 'agent', title: 'Agent 自动交易风险告知书', body: agent },
  { kind: 'workflow', title: '用户自建策略工作流交易风险告知书', body: workflow },
]
