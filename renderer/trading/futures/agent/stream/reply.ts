/*
 * Turns the events of a reply into chat messages while they arrive. Log and analysis text is
 * appended to segment buffers; `render` binds a segment to a message and writes its HTML there, at
 * a rate the pacer sets. Once a newer segment has sealed an older one, `completeSealed` draws the
 * older one a last time. Call `handle` for the events in order, then `finish` when the body has
 * ended, and `flush` even after a failure so that no postponed drawing is left waiting.
 */
import type { Ref } from 'vue'
import { escapeHtml } from '@/common/html'
import { renderAnalysisHtml } from '../analysis/render-analysis'
import { sideOf, type AgentChatMessage } from '../message'
import type { AgentStreamEvent } from './events'
import { createRenderPacer } from './render-pacer'
import { ensureAnalysisSegment, ensureLogSegment, sealSegment, segmentHtml, type AgentStreamSegment } from './segments'

export interface AgentStreamContext {
  messages: Ref<AgentChatMessage[]>
  updateMessage(index: number, fields: Partial<AgentChatMessage>): void
  scrollToBottom(): void
  /** The agent reports an error. It may still go on. */
  onError(reason: string): void
  allMessagesOnLeft: Readonly<Ref<boolean>>
}

/** Turns the events of one reply into messages. `currentIndex` starts at the placeholder and follows the segments. */
export function createReply(context: AgentStreamContext, currentIndex: { value: number }, turnIndex: number) {
  const { messages, updateMessage, scrollToBottom } = context
  const segments: AgentStreamSegment[] = []
  const pacer = createRenderPacer()
  // The placeholder's index until the first segment claims it; later segments add messages of
  // their own.
  let spareIndex: number | undefined = currentIndex.value
  let replyText = ''
  let isDone = false

  const addMessage = (fields: Partial<AgentChatMessage> = {}) =>
    messages.value.push({ type: 'assistant', content: '', turnIndex, ...fields }) - 1

  function bind(segment: AgentStreamSegment): number {
    if (segment.messageIndex !== undefined) return segment.messageIndex
    // Without a spare index the lookup at -1 finds nothing. The type check also keeps a segment
    // from overwriting a user message at that position.
    const placeholder = messages.value[spareIndex ?? -1]?.type === 'assistant' ? spareIndex : undefined
    spareIndex = undefined
    segment.messageIndex = placeholder ?? addMessage()
    currentIndex.value = segment.messageIndex
    return segment.messageIndex
  }

  function render(segment: AgentStreamSegment) {
    updateMessage(bind(segment), {
      content: segmentHtml(segment),
      loading: !segment.sealed,
      view_effect: segment.viewEffect,
      msgType: segment.kind,
      log_pair_id: segment.logPairId,
      agent_name: segment.agentName,
      turnIndex,
    })
    scrollToBottom()
  }

  function completeSealed() {
    for (const segment of segments) {
      if (!segment.sealed || segment.completed) continue
      // The pacer holds one waiting drawing for the whole reply. Running it now keeps it from
      // firing after the final rendering, and ends the pause so that the next segment's first
      // piece shows at once.
      pacer.flush()
      render(segment)
      segment.completed = true
    }
  }

  function append(segment: AgentStreamSegment, text: string) {
    completeSealed()
    // A segment without text gets no message yet; it is bound at the latest when it is completed.
    if (!text) return
    segment.buffer += text
    // The drawing reads the buffer when it runs, so one that replaces a waiting one still shows
    // all the text.
    pacer.request(() => render(segment), segment.buffer.length)
  }

  function addLog({ text, viewEffect, category, logPairId, agentName }: AgentStreamEvent) {
    const side = context.allMessagesOnLeft.value ? 'left' : sideOf(viewEffect)
    append(ensureLogSegment(segments, { side, viewEffect, category, logPairId, agentName }, turnIndex), text)
  }

  function addAnalysis(text: string) {
    if (!text) return
    // Kept beside the segment buffers so that "done" can tell whether its own text is the whole
    // reply or a repetition.
    replyText += text
    append(ensureAnalysisSegment(segments, turnIndex), text)
  }

  function updateCurrent(fields: Partial<AgentChatMessage>) {
    // A drawing still waiting would otherwise run later and overwrite these fields.
    pacer.flush()
    updateMessage(currentIndex.value, { ...fields, turnIndex })
  }

  const showReplyText = (loading: boolean, viewEffect = 'left') =>
    updateCurrent({ content: renderAnalysisHtml(replyText), loading, msgType: 'analysis', view_effect: viewEffect })

  function finishSegments() {
    const index = currentIndex.value
    // Copied before the final rendering, which may overwrite this very message; an error shown
    // there is added again from the copy.
    const { msgType, content } = { ...messages.value[index] }
    segments.forEach(sealSegment)
    completeSealed()
    // Reached when the text came in events of other types, which fill `replyText` but start no
    // segment.
    if (segments.length === 0 && replyText.trim()) showReplyText(false)
    // The final rendering restores the text that an error replaced. The error must outlive it, or the reply would look complete.
    if (msgType === 'error' && messages.value[index].msgType !== 'error') addMessage({ msgType, content })
  }

  function handle(event: AgentStreamEvent) {
    switch (event.type) {
      case 'started':
        return
      case 'log':
        return addLog(event)
      case 'analysis':
        return addAnalysis(event.text)
      case 'error': {
        const reason = event.message || '服务异常'
        context.onError(reason)
        // Nothing is sealed here, so text that follows still grows the current segment and
        // replaces the error until the reply is finished.
        return updateCurrent({ content: escapeHtml(reason), loading: false, msgType: 'error' })
      }
      case 'done':
        // The whole reply may arrive in this event.
        if (!replyText.trim() && event.text.trim()) addAnalysis(event.text)
        finishSegments()
        isDone = true
        return
      default:
        if (!event.text) return
        replyText += event.text
        showReplyText(true, event.viewEffect)
        scrollToBottom()
    }
  }

  /** The body has ended without a failure. */
  function finish() {
    // Covers a body that ends without "done" and segments that were started after it. Segments
    // already completed are skipped.
    if (!isDone || segments.some(({ completed }) => !completed)) finishSegments()
    for (const [index, message] of messages.value.entries()) {
      // Releases a placeholder that no segment claimed, and leaves other turns alone.
      if (message.loading && message.turnIndex === turnIndex) updateMessage(index, { loading: false })
    }
  }

  return { handle, finish, flush: pacer.flush }
}
