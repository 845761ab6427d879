/*
 * Loads the turns before those held, or returns to the latest ones, and hands each page to
 * turnPages. Both ways capture the open session before their first await and check it after each
 * one, so a late response cannot change another conversation.
 */
import { until } from '@vueuse/core'
import { sessionsApi } from '@/renderer/research/foundation/endpoints/sessions-api'
import { errorText, type SessionCore } from '../core'
import { acceptedMessages, dropReadBack } from '../messages/read-back'
import type { Opening } from '../opening'
import type { TurnPages } from './turn-pages'

/** A message whose response takes longer does not keep the latest turns away. */
const RESPONSE_LIMIT_MS = 15_000

/** Moves through the open session's turns. */
export function createPaging(core: SessionCore, turnPages: TurnPages, opening: Opening) {
  const { state, turnWindow } = core

  async function loadOlder(): Promise<void> {
    if (!state.session || !state.hasOlder || state.loadingOlder) return
    const { id } = state.session
    const isCurrent = core.captureSession()
    state.loadingOlder = true
    try {
      const page = await sessionsApi.turns(id, { before: turnWindow.getSnapshot().nextCursor })
      if (!isCurrent()) return
      // A page from another path does not fit the turns held, so the session is opened anew. A
      // page without a revision counts as unmoved.
      const isMoved = page.path_revision && page.path_revision !== state.session.path_revision
      if (isMoved) await opening.open(id)
      else turnPages.applyTurnPage(page, { isOlder: true })
    } catch (error) {
      if (isCurrent()) state.error = errorText(error)
    } finally {
      if (isCurrent()) state.loadingOlder = false
    }
  }

  // Resolves to true only once the latest page is applied; `isWanted` lets the caller withdraw
  // during the waits.
  async function jumpLatest(isWanted = () => true): Promise<boolean> {
    if (!state.session) return false
    const { id } = state.session
    const isCurrent = core.captureSession()
    state.loadingLatest = true
    try {
      // The latest turns may hold a message that is on its way, but only one that has been accepted is known there.
      const isSending = () => state.snapshots.some(({ status, sent_after }) => status === 'sending' && !sent_after)
      // The timeout does not throw: after 15 seconds the load goes on even if a message is still
      // sending.
      await until(isSending).toBe(false, { timeout: RESPONSE_LIMIT_MS })
      if (!isCurrent() || !isWanted()) return false
      // Taken before the request, because a message accepted while the page loads may be absent
      // from it and must not be dropped.
      const accepted = acceptedMessages(state)
      const page = await sessionsApi.turns(id)
      if (!isCurrent() || !isWanted()) return false
      turnPages.applyTurnPage(page, { forceLatest: true })
      dropReadBack(state, accepted)
      return true
    } catch (error) {
      if (isCurrent()) state.error = errorText(error)
      return false
    } finally {
      if (isCurrent()) state.loadingLatest = false
    }
  }

  return { loadOlder, jumpLatest }
}
