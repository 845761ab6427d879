import { labelled, t } from '@/renderer/research/foundation/i18n'
import { saveForAgent } from '@/renderer/research/foundation/open-texts'
import { abortableDelay } from '@/renderer/research/foundation/requests/core'
import { dropUnsavedText, keepUnsavedText } from '@/renderer/research/foundation/unsaved-texts'
import { loginSignal } from '@/renderer/shell/auth/login-signal'
import { toast } from '@/renderer/ui/overlays/toast'
import { httpStatusOf, isUncertainStatus } from './asset-api'

// What is written to the service of documents and files goes on when their tab or panel closes.

/** A write may hang. */
const PATIENCE_MS = 10_000
const LEAVING_PATIENCE_MS = 2000

interface Write {
  ended: Promise<boolean>
  /** Ends a write that takes several requests after the one under way. */
  stop?: () => void
}

/** The latest write of each text, by the text's place, until it ends or somebody takes the text over. */
const underway = new Map<string, Write>()
saveForAgent(() => (underway.size > 0 ? writesEnded(() => true) : undefined))

/** What is kept of the text goes once the service has it. */
function follow(place: string, write: Promise<boolean>, onFailed?: () => void, stop?: () => void): void {
  const login = loginSignal()
  const ended = write.then((isDone) => {
    if (underway.get(place)?.ended !== ended) return isDone
    underway.delete(place)
    if (login.aborted) return isDone
    if (isDone) dropUnsavedText(place)
    else onFailed?.()
    return isDone
  })
  underway.set(place, { ended, stop })
}

/** `save` resolves to true when nothing is left unsaved. Otherwise the text stays kept, and whoever has left it is told. */
export function followSave(
  place: string,
  name: string,
  save: Promise<boolean>,
  { isLeft = () => true, stop }: { isLeft?: () => boolean; stop?: () => void } = {},
): void {
  const tell = () => {
    const text = t(
      '保存未确认，草稿已保留，重新打开即可继续。',
      '儲存未確認，草稿已保留，重新開啟即可繼續。',
      'The save is not confirmed. Your draft is kept: open it again to go on.',
    )
    if (isLeft()) toast.error(labelled(name, text))
  }
  follow(place, save, tell, stop)
}

/**
 * For whoever leaves the page, who may be in a hurry. When it is false, the save goes on without the page, and what it
 * leaves unsaved stays kept.
 */
export const savedSoon = (save: Promise<boolean>): Promise<boolean> =>
  Promise.race([save, abortableDelay(LEAVING_PATIENCE_MS).then(() => false)])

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
  follow(place, restoring)
}

/**
 * Whoever copies, moves or downloads texts waits for this, to get what the user has saved and nothing discarded. False when
 * the service may not have it.
 */
export async function writesEnded(isWanted: (place: string) => boolean): Promise<boolean> {
  const wanted = [...underway].filter(([place]) => isWanted(place)).map(([, { ended }]) => ended)
  if (wanted.length === 0) return true
  const results = await Promise.race([Promise.all(wanted), abortableDelay(PATIENCE_MS)])
  return !!results?.every(Boolean)
}

/** Whoever opens the text waits for this, to show what the service has then. */
export async function takeOver(place: string, signal: AbortSignal): Promise<void> {
  await writesEnded((other) => other === place)
  // From now on the reader looks after what is kept, unless it has gone.
  if (!signal.aborted) giveUp(place)
}

function giveUp(place: string): void {
  underway.get(place)?.stop?.()
  underway.delete(place)
}

/** The user has deleted what the text belongs to. */
export function forgetText(place: string): void {
  giveUp(place)
  dropUnsavedText(place)
}
