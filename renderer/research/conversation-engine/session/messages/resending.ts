/*
 * Sends an earlier message again, either with new text or, when a failed run is given, as a retry
 * of it. The attempt is described at the press and then waits its turn among the session's other
 * requests. It goes out under a stored intent that holds its request id and configuration, which
 * is cleared on success and marked when the service refuses. The result either starts a run in the
 * same session or names another one, which is opened if the user is still waiting for it and
 * otherwise offered in a toast. Since the page can change during any wait, the conversation on
 * screen is looked up again after the response.
 */
import { sessionsApi } from '@/renderer/research/foundation/endpoints/sessions-api'
import { askAgent } from '@/renderer/research/foundation/open-texts'
import { readToken } from '@/renderer/research/foundation/requests/core'
import {
  clearMessageIntent,
  markIntentRefused,
  messageIntentFor,
  readMessageIntent,
  type SendConfig,
} from '../../drafts/message-intents'
import type { ConversationMessage } from '@/renderer/research/foundation/records/sessions'
import type { ConversationRun } from '@/renderer/research/foundation/records/conversation-run'
import { collectReferences } from '../../references/message-references'
import { normalizeAssetReferences, normalizeWorkspaceReferences } from '../../references/reference-lists'
import { holdBusy, type BusyActions } from '../busy-actions'
import { isRefused, type SessionCore } from '../core'
import { toast } from '@/renderer/ui/overlays/toast'
import { conversationOnScreen, conversationShowing, wayTo, type ShownConversation } from '../on-screen'
import { noteStop } from './abort-run'
import type { ModelConfig } from './model-config'
import { inTurn } from './turns'
import { sentence } from '../../sentences'

export function createResending(core: SessionCore, busyActions: BusyActions, modelConfig: ModelConfig) {
  const { state } = core

  async function edit(message: ConversationMessage, newText: string, failed?: ConversationRun): Promise<boolean> {
    const { session } = state
    const { userId } = core
    const text = newText.trim()
    const isSending = core.derived.busyAction === 'resend' || core.derived.busyAction === 'retry'
    if (!session || !userId || text === '' || isSending) return false
    core.page.showEnd()
    // These captures, the token and the stop note must be taken before the first wait. Later they
    // would describe whatever is current by then and would find no change.
    const isCurrent = core.captureSession()
    const isAwaited = core.captureWaiting()
    const token = readToken()
    const mode = failed ? 'retry' : 'resend'
    // A retry is told apart by the last run it covers: included runs r1 and r2 give r2, so a retry
    // that failed again is a new attempt and not a repeat of the first.
    const wanted = {
      mode,
      sessionId: session.id,
      messageId: message.id,
      text,
      config: configOf(message, text, failed !== undefined),
      failedRunId: failed?.included_run_ids?.at(-1) ?? failed?.id,
    } as const
    // It may have to wait, so the text is kept from the press on.
    if (!failed && unsentEdit(message) !== text) markIntentRefused(userId, messageIntentFor(userId, wanted))
    const isStopped = noteStop(session.id)
    // Set within the send but kept out here, because the busy action's options and the final
    // result need it as well.
    let target: string | undefined

    const send = async (saved?: Promise<unknown>) => {
      await saved
      // Everything from here to the request is checked when the turn comes, as a stop, an unsaved
      // model or another sign-in may have come up during the wait.
      if (isStopped()) throw new Error(sentence('notSent'))
      if (!(await modelConfig.configSaved())) throw new Error(sentence('modelNotSaved'))
      if (readToken() !== token) return false
      const intent = messageIntentFor(userId, wanted)
      // The configuration comes from the intent and not from the current choice. A repeat after an
      // unclear failure must match the first request, even if another model has been chosen since.
      const { messageId, requestId, config } = intent
      const result = await sessionsApi[mode](session.id, messageId, text, requestId, config).catch((error: unknown) => {
        // Marked only on a clear refusal. After any other failure the request may have been
        // carried out, so its id has to be used again.
        if (isRefused(error)) markIntentRefused(userId, intent)
        throw error
      })
      clearMessageIntent(userId, intent)
      const shown = conversationShowing(session.id)
      target = result?.target_session_id
      if (target && target !== session.id) {
        if (shown && isAwaited()) await openTarget(shown, target)
        else tellContinuation(target)
        return false
      }
      if (shown?.core.state.session && result?.run_id) shown.runStreams.openRunStream(result.run_id)
      return true
    }
    const release = holdBusy(session.id, mode)
    const isDone = await askAgent((saved) =>
      busyActions.runBusyAction(mode, mode, () => inTurn(session.id, () => send(saved)), {
        isUrgent: true,
        isDone: () => state.session?.path_revision !== session.path_revision,
        // The session in which it goes on says why that could not be opened.
        isTold: () => target !== undefined && conversationShowing(target) !== null,
      }),
    )
    release()
    // Opening the target ends the captured session, so that case is accepted by its id. An edit in
    // a that goes on in b is done when b is the open session.
    return isDone && (isCurrent() || (target !== undefined && state.session?.id === target))
  }

  /** A retry keeps the original message's references. */
  function configOf(message: ConversationMessage, text: string, isRetry: boolean): SendConfig {
    const { model_id, thinking_level } = state.config
    const { workspaceReferences, assetReferences } = collectReferences(text)
    // An empty list of a retried message counts as none, and the references found in the text are
    // used. An edit takes them from the text alone, as its references may have changed along with
    // it.
    const ownOr = <T>(own: readonly T[] | undefined, ofText: readonly T[]) => (isRetry && own?.length ? own : ofText)
    return {
      model_id,
      ...(thinking_level && { thinking_level }),
      workspace_references: normalizeWorkspaceReferences(ownOr(message.workspace_references, workspaceReferences)),
      asset_references: normalizeAssetReferences(ownOr(message.asset_references, assetReferences)),
    }
  }

  function unsentEdit({ id: messageId }: ConversationMessage): string | undefined {
    // Looks for edits alone, so a retry that did not get through is not offered as unsent text.
    const sessionId = state.session?.id
    const { userId } = core
    return sessionId && userId ? readMessageIntent(userId, { mode: 'resend', sessionId, messageId })?.text : undefined
  }

  return { edit, unsentEdit }
}

function tellContinuation(target: string): void {
  toast.info(sentence('continuedElsewhere'), wayTo(target))
  void conversationOnScreen()?.sessionList.loadSessions()
}

/**
 * Navigates only after the session has really opened. Otherwise it throws, so that the edit ends
 * as failed although the service has accepted it.
 */
async function openTarget({ core, opening, sessionList }: ShownConversation, target: string): Promise<void> {
  const { state } = core
  await opening.open(target)
  if (state.session?.id === target) {
    core.page.navigate(target)
    void sessionList.loadSessions()
    return
  }
  // The failed action belongs to the previous session, so it does not show its error here.
  if (state.composerSessionId === target) state.error = sentence('targetNotOpen')
  throw new Error(sentence('targetNotOpen'))
}
