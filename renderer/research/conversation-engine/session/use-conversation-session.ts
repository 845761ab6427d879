import { onScopeDispose, reactive, toRefs } from 'vue'
import { createBusyActions } from './busy-actions'
import { createContextRecovery } from './context-recovery'
import type { ConversationPage, ConversationSession } from './contract'
import { createCopyStreams } from './copy-streams'
import { SessionCore } from './core'
import { createFeedback } from './feedback'
import { createPaging } from './history/paging'
import { createProcessLoading } from './history/process-loading'
import { createTurnPages } from './history/turn-pages'
import { persistUploads } from './messages/composer'
import { createModelConfig } from './messages/model-config'
import { createQueue } from './messages/queue'
import { createRepair } from './messages/repair'
import { createResending } from './messages/resending'
import { createSending } from './messages/sending'
import { putOnScreen } from './on-screen'
import { createOpening } from './opening'
import { createReadAcknowledgement } from './read-acknowledgement'
import { createRefreshing } from './refreshing'
import { createResume } from './resume'
import { createRunStreams } from './run-streams'
import { createSessionCopies } from './session-copies'
import { createSessionList } from './session-list'
import { createUserInputs } from './user-inputs'

/**
 * Owns the conversation page's state and all requests for its open session. Each module gets the modules that it calls.
 * Two of them also report back to one that calls them: run streams to the refresh (`onNews`), and copy streams to the
 * session copies (`onEnd`).
 */
export function useConversationSession(page: ConversationPage): ConversationSession {
  const core = new SessionCore(page)

  // Showing a conversation and keeping it up to date.
  const sessionList = createSessionList(core)
  const feedback = createFeedback(core)
  const acknowledgement = createReadAcknowledgement(core, sessionList)
  const turnPages = createTurnPages(core, feedback, acknowledgement)
  const copyStreams = createCopyStreams(core)
  const runStreams = createRunStreams(core, sessionList, copyStreams)
  const refreshing = createRefreshing(core, turnPages, runStreams, acknowledgement)
  const opening = createOpening(core, sessionList, turnPages, copyStreams, runStreams, refreshing, acknowledgement)
  const paging = createPaging(core, turnPages, opening)
  const processLoading = createProcessLoading(core)
  const contextRecovery = createContextRecovery(core, refreshing)

  // The user's commands. They report to the conversation that is on the screen when the response arrives.
  const leaveScreen = putOnScreen({ core, sessionList, runStreams, refreshing, opening })
  const busyActions = createBusyActions(core, refreshing)
  const modelConfig = createModelConfig(core)
  const sending = createSending(core, modelConfig)
  const repair = createRepair(core, sending)
  const queue = createQueue(core, busyActions, modelConfig)
  const resending = createResending(core, busyActions, modelConfig)
  const userInputs = createUserInputs(core, busyActions, runStreams)
  const copies = createSessionCopies(core, busyActions, copyStreams, sessionList, refreshing, opening)
  const resume = createResume(core, sessionList, refreshing, opening, copies)

  const leaveWindow = acknowledgement.watchWindow()
  onScopeDispose(() => {
    leaveScreen()
    core.dispose()
    copyStreams.closeCopyStreams()
    leaveWindow()
  })
  return reactive({
    ...toRefs(core.state),
    ...toRefs(core.derived),
    ...sessionList,
    ...opening,
    ...paging,
    ...processLoading,
    ...contextRecovery,
    ...sending,
    ...repair,
    ...queue,
    ...resending,
    ...userInputs,
    ...copies,
    ...resume,
    refresh: refreshing.refresh,
    dismissConnectionError: runStreams.dismissConnectionError,
    sendFeedback: feedback.sendFeedback,
    setConfig: modelConfig.setConfig,
    persistUploads,
  })
}
