/*
 * Sends a repair request into the conversation that was current when it was made, or drops it
 * quietly once that is no longer so. A request runs through navigation, a fresh read of the
 * agent's questions and two readiness checks, and is then handed to the sending module with a last
 * check to run there. Obstacles the user can act on are thrown as translated errors, while a
 * changed place or a duplicate simply ends the call. The guard must be taken before the first
 * wait, because it compares with the values of that moment.
 */
import { sessionsApi } from '@/renderer/research/foundation/endpoints/sessions-api'
import { t } from '@/renderer/research/foundation/i18n'
import { researchApiBase } from '@/renderer/research/foundation/requests/api-url'
import { readToken } from '@/renderer/research/foundation/requests/core'
import type { RepairRequest } from '../contract'
import type { SessionCore } from '../core'
import type { Sending } from './sending'

const REFUSALS = {
  noUser: [
    '当前会话暂不可用，请稍后重试。',
    '目前對話暫時無法使用，請稍後重試。',
    'The conversation is temporarily unavailable. Try again shortly.',
  ],
  noModel: [
    '当前模型尚未准备好，请稍后重试。',
    '目前模型尚未準備好，請稍後重試。',
    'The current model is not ready. Try again shortly.',
  ],
  question: [
    '请先完成会话中的选择，再发送请求。',
    '請先完成對話中的選擇，再傳送請求。',
    'Answer the conversation’s question before sending the request.',
  ],
  uploads: [
    '请等待文件保存完成，或移除失败的上传项后再发送。',
    '請等待檔案儲存完成，或移除失敗的上傳項目後再傳送。',
    'Wait for files to finish saving, or remove failed uploads before sending.',
  ],
  sending: [
    '当前消息正在发送，请稍后重试。',
    '目前訊息正在傳送，請稍後重試。',
    'A message is being sent. Try again shortly.',
  ],
  unknownState: [
    '暂时无法确认会话状态，请稍后重试。',
    '暫時無法確認對話狀態，請稍後重試。',
    'The conversation state could not be confirmed. Try again shortly.',
  ],
} as const

function refuse(reason: keyof typeof REFUSALS): never {
  const [zhCN, zhTW, en] = REFUSALS[reason]
  throw new Error(t(zhCN, zhTW, en))
}

/** Handles repair requests from result pages: opens the conversation first and never sends to a different one. */
export function createRepair(core: SessionCore, sending: Sending) {
  const { state, derived } = core
  const inFlight = new Set<string>()

  async function submitRepair(request: RepairRequest): Promise<void> {
    if (!core.userId) refuse('noUser')
    const { composerSessionId: sessionId, draftId } = state
    // A conversation without a session is told apart by its draft. With a session the draft is
    // left out, so that a new draft id does not make the same request look like another one.
    const place = JSON.stringify([core.userId, sessionId, sessionId === null ? draftId : null])
    const key = JSON.stringify([place, request.referenceKey])
    if (inFlight.has(key)) return
    inFlight.add(key)
    try {
      const guard = placeGuard()
      const isHere = () => guard() && request.isOnChat()
      if (!guard()) return
      // Checked before navigating as well, so that a request that cannot be sent does not move the
      // user to the chat.
      checkReadiness(request)
      if (!(await request.navigate(guard)) || !isHere()) return
      core.page.showEnd()
      if (state.session && !(await readInputs(state.session.id, isHere))) return
      // Navigation and the read took time, and the read may have brought a question, so the first
      // check no longer counts.
      checkReadiness(request)
      const canSubmit = () => {
        if (!isHere()) return false
        checkReadiness(request)
        return true
      }
      const { text } = request
      // An attempt whose outcome is unknown is sent again as the same message; a fresh one could
      // put the request into the conversation twice.
      const uncertain = state.snapshots.find(
        (snapshot) =>
          snapshot.status === 'uncertain' &&
          snapshot.text === text &&
          snapshot.delivery_mode === 'queue' &&
          // One that was taken back from the queue cannot be sent again yet.
          !snapshot.queue_id,
      )
      const { model_id, thinking_level } = state.config
      const sendConfig = { model_id, ...(thinking_level && { thinking_level }) }
      const options = { text, preserveDraft: true, sendConfig, canSubmit, researchRepair: true }
      await sending.submit('queue', uncertain, options)
    } finally {
      inFlight.delete(key)
    }
  }

  /** True while the user, service and conversation are unchanged. */
  function placeGuard(): () => boolean {
    const isCurrent = core.capture()
    const values = () => {
      const { composerSessionId, draftId, session } = state
      const path = session && [session.id, session.current_path_id, session.path_revision]
      // The path counts too: when the revision of the open session changes, the guard turns false
      // even though the session id is the same. Without a session the draft id takes its place.
      return JSON.stringify([readToken(), researchApiBase(), composerSessionId, path ?? draftId])
    }
    const before = values()
    return () => isCurrent() && values() === before
  }

  function checkReadiness({ isTransitioning }: RepairRequest): void {
    const isModelKnown = state.models.some(({ id }) => id === state.config.model_id)
    if (state.loading || derived.sessionUnavailable || !isModelKnown) refuse('noModel')
    if (derived.needsInputAnswer) refuse('question')
    if (!state.session && state.uploadDrafts.some(({ status }) => status !== 'ready')) refuse('uploads')
    if (isTransitioning() || core.derived.busyAction === 'send' || derived.operationBusy) refuse('sending')
  }

  /** False when the page has moved on. The agent may have asked something since the last refresh. */
  async function readInputs(sessionId: string, isHere: () => boolean): Promise<boolean> {
    const before = core.inputChanges
    let result
    try {
      result = await sessionsApi.userInputs(sessionId)
    } catch (error) {
      if (isHere()) throw error
      return false
    }
    if (!isHere()) return false
    if (!Array.isArray(result?.requests) || typeof result.blocked !== 'boolean') refuse('unknownState')
    // Inputs that changed during the read are newer than its result, which is then dropped. If two
    // reads both start at 4, the first to finish stores its result and makes it 5, and the second
    // leaves the state alone.
    if (before === core.inputChanges) {
      state.inputs = result.requests
      state.isHeldForInput = result.blocked
      core.inputChanges++
    }
    return true
  }

  return { submitRepair }
}
