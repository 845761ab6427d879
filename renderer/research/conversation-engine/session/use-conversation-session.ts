import { onScopeDispose, reactive, toRefs } from 'vue'
import { createBusyActions } from './busy-actions'
import { createComposer } from './messages/composer'
import { createContextRecovery } from './context-recovery'
import type { ConversationPage, ConversationSession } from './contract'
import { SessionCore } from './core'
import { createDelivery } from './messages/delivery'
import { createFeedback } from './feedback'
import { createModelConfig } from './messages/model-config'
import { createOpening } from './opening'
import { createProcessLoading } from './history/process-loading'
import { createQueue } from './messages/queue'
import { createReadAcknowledgement } from './read-acknowledgement'
import { createRefresh } from './refresh'
import { createRepair } from './messages/repair'
import { createResending } from './messages/resending'
import { createResume } from './resume'
import { createRunStreams } from './run-streams'
import { createSending } from './messages/sending'
import { createSessionCopies } from './session-copies'
import { createSessionList } from './session-list'
import { createTurnPages } from './history/turn-pages'
import { createUserInputs } from './user-inputs'

/** Owns the conversation page's state and all requests for its open session. */
export function useConversationSession(page: ConversationPage): ConversationSession {
  const core = new SessionCore(page)
  const { watchWindow, ...acknowledgement } = createReadAcknowledgement(core)
  const operations = {
    ...createBusyActions(core),
    ...createSessionList(core),
    ...createComposer(core),
    ...createOpening(core),
    ...createTurnPages(core),
    ...createProcessLoading(core),
    ...createRefresh(core),
    ...acknowledgement,
    ...createRunStreams(core),
    ...createModelConfig(core),
    ...createSending(core),
    ...createDelivery(core),
    ...createRepair(core),
    ...createQueue(core),
    ...createResending(core),
    ...createUserInputs(core),
    ...createContextRecovery(core),
    ...createSessionCopies(core),
    ...createFeedback(core),
    ...createResume(core),
  }
  core.operations = operations

  const leaveWindow = watchWindow()
  onScopeDispose(() => {
    operations.storeComposer()
    core.dispose()
    operations.closeOperationStreams()
    leaveWindow()
  })
  return reactive({ ...toRefs(core.state), ...toRefs(core.derived), ...operations })
}
