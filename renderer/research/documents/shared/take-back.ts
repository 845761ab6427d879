import { abortableDelay } from '@/renderer/research/foundation/requests/core'
import { dropUnsavedText, keepUnsavedText } from '@/renderer/research/foundation/unsaved-texts'
import { loginSignal } from '@/renderer/shell/auth/login-signal'
import { httpStatusOf, isUncertainStatus } from './asset-api'

/** The save may hang. */
const PATIENCE_MS = 10_000

/** By the places of their texts. */
const underway = new Map<string, Promise<void>>()

/**
 * The user has discarded a text of which a save had begun. `restore` gives the service back what it had before, also
 * when the text is no longer shown. Should that fail, or the page end first, `draft` lets whoever opens the text next
 * finish it.
 */
export function takeBack(place: string, draft: object, restore: (signal: AbortSignal) => Promise<void>): void {
  keepUnsavedText(place, draft)
  const restoring = restore(loginSignal()).then(
    () => true,
    // Otherwise the service has refused: somebody else has changed the text, or it is gone.
    (error: unknown) => !isUncertainStatus(httpStatusOf(error)),
  )
  const ended = restoring.then((isDone) => {
    if (underway.get(place) !== ended) return
    underway.delete(place)
    if (isDone) dropUnsavedText(place)
  })
  underway.set(place, ended)
}

/** Whoever copies, moves or downloads texts waits for this, to get nothing of what was discarded. */
export async function allTakenBack(isWanted: (place: string) => boolean): Promise<void> {
  const wanted = [...underway].filter(([place]) => isWanted(place)).map(([, ended]) => ended)
  if (wanted.length > 0) await Promise.race([Promise.all(wanted), abortableDelay(PATIENCE_MS)])
}

/** Whoever shows the text waits for this, to show neither what was discarded nor its restoration. */
export async function takenBack(place: string, signal: AbortSignal): Promise<void> {
  await allTakenBack((other) => other === place)
  // From now on the reader looks after what is kept, unless it has gone.
  if (!signal.aborted) underway.delete(place)
}
