import { textOf, type Fields } from '@/renderer/trading/api/fields'
import type { PickerOption } from '../controls/picker-menu'

export type StrategyKind = 'workflow' | 'dialogue' | 'agent' | 'factor'
/** The kinds that a capital unit can be bound to here. */
export type OfferedKind = 'workflow' | 'dialogue'

export const OFFERED_KINDS = [
  { id: 'workflow', name: '工作流' },
  { id: 'dialogue', name: '投研对话' },
] as const

export const STRATEGY_PLACEHOLDERS: Record<OfferedKind, string> = {
  workflow: '请选择工作流策略',
  dialogue: '请选择投研对话策略',
}

/** A workflow or a research version, as a picker offers it. */
export interface StrategyOption extends PickerOption {
  record: Fields
}

/** The first of the fields that is not blank, trimmed. */
export const firstText = (record: Fields, ...names: string[]) =>
  names.map((name) => textOf(record[name]).trim()).find(Boolean) ?? ''

const DIALOGUE_TYPES = ['dialogue', 'conversation', 'chat', 'workspace', '对话工作区', '投研对话']

export function strategyKindOf(record: Fields): StrategyKind {
  if (firstText(record, 'strategySource').toUpperCase() === 'RESEARCH_CHAT') return 'dialogue'
  const type = firstText(record, 'workflowType', 'boundWorkflowType').toLowerCase()
  if (type === 'agent' || type === 'factor') return type
  return DIALOGUE_TYPES.includes(type) ? 'dialogue' : 'workflow'
}

export const offeredWorkflows = (workflows: readonly Fields[]) =>
  workflows.filter((workflow) => strategyKindOf(workflow) === 'workflow')

/** Never the version id, which is what a picker's key prefers. */
export const workflowIdOf = (record: Fields) => firstText(record, 'id', 'workflowId', 'strategyId')

export const unavailableReasonOf = (record: Fields) => firstText(record, 'unavailableReason') || '所选策略暂不支持'

const VERSION_FIELDS = ['version', 'versionName', 'workflowVersion', 'strategyVersion']
const strategyVersionLabel = (version: string) => (!version || /^v/i.test(version) ? version : `v${version}`)

const blockedBy = (record: Fields) =>
  record.available === false ? firstText(record, 'unavailableReason') || '暂不支持' : undefined

const strategyKeyOf = (record: Fields) => firstText(record, 'strategyVersionId', 'id', 'workflowId', 'strategyId')

const strategyDisplayName = (record: Fields) =>
  firstText(record, 'displayName', 'name', 'workflowName', 'strategyName') || `策略 ${strategyKeyOf(record)}`

function strategyDescription(record: Fields): string {
  const description = firstText(record, 'description', 'strategyDesc', 'desc')
  const pool = firstText(record, 'poolTxt', 'symbolPool', 'productPool')
  return (
    [description, pool && `品种 ${pool}`].filter(Boolean).join('\u3000·\u3000') || '切换后按该策略重新接收目标信号。'
  )
}

/** In the switch dialog: prefers the workflow's own name, and describes the contracts that it trades. */
export const switchOption = (record: Fields): StrategyOption => ({
  key: strategyKeyOf(record),
  name: strategyDisplayName(record),
  version: strategyVersionLabel(firstText(record, ...VERSION_FIELDS)),
  description: strategyDescription(record),
  blockedBy: blockedBy(record),
  record,
})

const WIZARD_KEY_FIELDS = ['strategyVersionId', 'id', 'strategyId', 'workflowId', 'workflowLiveTradingId']

/** In the creation wizard: prefers the strategy's name, and knows `versionNumber`. */
export function wizardOption(record: Fields): StrategyOption {
  const key = firstText(record, ...WIZARD_KEY_FIELDS, 'strategyName', 'name')
  return {
    key,
    name: firstText(record, 'displayName', 'strategyName', 'workflowName', 'name') || `策略 ${key}`,
    version: strategyVersionLabel(firstText(record, 'versionNumber', ...VERSION_FIELDS)),
    description: firstText(record, 'strategyDesc', 'description', 'desc', 'poolTxt', 'workflowType') || '执行策略',
    blockedBy: blockedBy(record),
    record,
  }
}

/** The request fields that bind a research version. */
export const researchBinding = (record: Fields) => ({
  strategySource: 'RESEARCH_CHAT' as const,
  sourceVersionId: firstText(record, 'strategyVersionId'),
  sourceStrategyId: firstText(record, 'strategyId') || undefined,
})
