/*
 * Maps each slash command to an action on the conversation and returns the function that runs one.
 * Actions go through page.attempt, which reports a failure if the same conversation is still open,
 * so callers have nothing to await or catch.
 */
import { nextTick } from 'vue'
import { referenceCount } from '@/renderer/research/composer/send-rules'
import {
  COMMAND_WITH_REFERENCES,
  parseCloneCommand,
  type SlashCommand,
} from '@/renderer/research/composer/slash-commands'
import type { ConversationSession } from '@/renderer/research/conversation-engine/session/contract'
import { useI18n } from '@/renderer/research/foundation/i18n'
import type { ConversationPageState } from './use-conversation-page'

export function createSlashCommandRunner(
  conversation: ConversationSession,
  page: ConversationPageState,
  startNewConversation: () => Promise<void>,
) {
  const { t } = useI18n()

  async function beginSkillRequest(): Promise<void> {
    // The trailing space separates the command from what the user types next.
    conversation.draft = '/create_skill '
    // Lets the composer render the new draft before it takes the focus.
    await nextTick()
    page.composer?.focus()
  }

  // '/clone' parses the draft only when it runs, so the draft must still hold the command then.
  // '/compact' submits its own text and leaves the draft alone.
  const actions: Record<SlashCommand, () => Promise<unknown>> = {
    '/new': startNewConversation,
    '/clone': () =>
      conversation.operation('clone', undefined, undefined, parseCloneCommand(conversation.draft) ?? undefined),
    '/stop': () => conversation.stop(),
    '/create_skill': beginSkillRequest,
    '/compact': () => conversation.submit('queue', null, { text: '/compact', preserveDraft: true }),
  }

  return function runSlashCommand(command: SlashCommand): void {
    // References in the draft stop '/new', '/stop' and '/compact' with an error; the other two run
    // regardless.
    const isControl = command !== '/clone' && command !== '/create_skill'
    if (isControl && referenceCount(conversation.draft) > 0) conversation.error = t(...COMMAND_WITH_REFERENCES)
    else void page.attempt(actions[command])
  }
}
