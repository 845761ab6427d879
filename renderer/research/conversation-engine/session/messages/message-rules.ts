import { runErrorText } from '@/renderer/research/foundation/messages/lookups'
import { randomUuid } from '@/renderer/research/foundation/random-uuid'
import type { UserConfig } from '@/renderer/research/foundation/records/user'
import type { MessageSnapshot } from '../../drafts/composer-draft'
import { SKILL_CREATOR_PATH } from '../../references/inline-reference'
import { collectReferences, parseInlineReferences } from '../../references/message-references'
import type { DerivedState, SessionState } from '../state'
import { sentence } from '../../sentences'

/** A message as it is written now, with what its text refers to. */
export function newMessage(text: string, { model_id, thinking_level }: UserConfig) {
  const { workspaceReferences, assetReferences } = collectReferences(text)
  return {
    request_id: randomUuid(),
    text,
    model_id,
    ...(thinking_level && { thinking_level }),
    workspace_references: workspaceReferences,
    asset_references: assetReferences,
    created_at: new Date().toISOString(),
  }
}

const MODEL_REFUSALS = ['model_configuration_error', 'workspace_image_model_required'] as const

/** The message was refused for its model, such as one that is no longer offered. */
export const isModelRefused = (reason: string): boolean => MODEL_REFUSALS.some((code) => runErrorText(code) === reason)

/** Why a command cannot be sent right now; ordinary messages have no such limit. */
export function refusalOf(
  text: string,
  state: SessionState,
  { contextBlocked, busy }: DerivedState,
): string | undefined {
  if (text.split(/\s/, 1)[0] === '/compact') {
    const hasAnswer = state.messages.some(({ role }) => role === 'assistant')
    if (contextBlocked || busy || !state.session || !hasAnswer) return sentence('compactLater')
  }
  return text === '/create_skill' || isBareSkillCreator(text) ? sentence('describeSkill') : undefined
}

/**
 * Whether another message of a new conversation has to be sent first. The service may have begun the conversation with it,
 * and could not take it into one that another message has begun.
 */
export function waitsForFirst({ request_id }: MessageSnapshot, ofDraft: readonly MessageSnapshot[]): boolean {
  const unconfirmed = ofDraft.find(({ status }) => status === 'uncertain')
  return unconfirmed !== undefined && unconfirmed.request_id !== request_id
}

function isBareSkillCreator(text: string): boolean {
  const [match] = parseInlineReferences(text)
  const isWhole = match?.from === 0 && match.to === text.length
  return isWhole && match.reference.kind === 'skill' && match.reference.path === SKILL_CREATOR_PATH
}
