import { sessionsApi } from '@/renderer/research/foundation/endpoints/sessions-api'
import type { SessionSnapshot, TurnPage } from '@/renderer/research/foundation/records/sessions'
import { sentence } from '../../sentences'

const MAX_ATTEMPTS = 3

/** Loads the session and its latest turns at the same path revision. */
export async function loadSessionPage(sessionId: string): Promise<{ snapshot: SessionSnapshot; page: TurnPage }> {
  for (let attempt = 0; attempt < MAX_ATTEMPTS; attempt++) {
    const [snapshot, page] = await Promise.all([sessionsApi.snapshot(sessionId), sessionsApi.turns(sessionId)])
    if (snapshot.session.id !== sessionId) throw new Error(sentence('otherSession'))
    if (!page.path_revision || page.path_revision === snapshot.session.path_revision) return { snapshot, page }
  }
  throw new Error(sentence('pathChanging'))
}
