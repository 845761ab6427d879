import { sessionsApi } from '@/renderer/research/foundation/endpoints/sessions-api'
import { errorText, type SessionCore } from '../core'
import type { Opening } from '../opening'
import type { TurnPages } from './turn-pages'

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
      const isMoved = page.path_revision && page.path_revision !== state.session.path_revision
      if (isMoved) await opening.open(id)
      else turnPages.applyTurnPage(page, { isOlder: true })
    } catch (error) {
      if (isCurrent()) state.error = errorText(error)
    } finally {
      if (isCurrent()) state.loadingOlder = false
    }
  }

  async function jumpLatest(): Promise<void> {
    if (!state.session) return
    const isCurrent = core.captureSession()
    try {
      const page = await sessionsApi.turns(state.session.id)
      if (isCurrent()) turnPages.applyTurnPage(page, { forceLatest: true })
    } catch (error) {
      if (isCurrent()) state.error = errorText(error)
    }
  }

  return { loadOlder, jumpLatest }
}
