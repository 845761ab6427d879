import { SKILL_CREATOR_PATH } from '../../references/inline-reference'
import { parseInlineReferences } from '../../references/message-references'
import type { DerivedState, SessionState } from '../state'
import { sentence } from '../../sentences'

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

function isBareSkillCreator(text: string): boolean {
  const [match] = parseInlineReferences(text)
  const isWhole = match?.from === 0 && match.to === text.length
  return isWhole && match.reference.kind === 'skill' && match.reference.path === SKILL_CREATOR_PATH
}
