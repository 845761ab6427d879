import type { HttpRequestError } from '@/renderer/shell/http'

/** What the response tells of an attempt; "unknown" when it was lost. */
export type AttemptEnd = 'accepted' | HttpRequestError['outcome']

export const mayBeDone = (end?: AttemptEnd) => end === 'unknown' || end === 'broke'

/** What the user wants, however often it is asked for. */
export interface Intent {
  /** The backend knows a repetition by it. */
  id: string
  /** When it was first asked for. */
  time: number
  /** The user knows that it is done. */
  isTold?: boolean
  ends?: string
  /** The same for all orders of which only one is wanted, whatever their figures. */
  occasion?: string
  /** The attempt that was made last. */
  latest?: object
  /** How many attempts have no response yet. */
  unanswered: number
  /** An attempt may have been carried out, although no response says so. */
  hasLost?: boolean
  /**
   * Its repetition was refused all the same. The backend may refuse this id from now on, but a new one could order twice:
   * the user decides.
   */
  isDoubtful?: boolean
}

/** Those that may be repeated. They belong to the window: a repetition carries the same id also after the page was left. */
const intents = new Map<string, Intent>()

interface Asked {
  key: string
  ends?: string
  payload?: unknown
  occasion?: string
}

/** Whether a stop concerns this command: it names the whole key, or the first words of several. */
export const isEndedBy = (key: string, ends?: string) => ends !== undefined && `${key} `.startsWith(`${ends} `)

/** What was last asked for, in its order: the keys of starts, and with true what stops end. */
const lastWords = new Map<string, boolean>()

function noteWord(word: string, isStop: boolean): void {
  for (const earlier of lastWords.keys()) if (isEndedBy(earlier, word)) lastWords.delete(earlier)
  lastWords.set(word, isStop)
}

/**
 * Whether a stop has followed this start and is the user's last word on it, whatever else was started since. That on all
 * of them says no more once one of them was started anew.
 */
export function isStopWanted(key: string): boolean {
  let isWanted = false
  for (const [word, isStop] of lastWords) {
    if (isEndedBy(key, word) || (!isStop && isEndedBy(word, key))) isWanted = isStop
  }
  return isWanted
}

/** The intent behind a command: an earlier one when this only repeats it. */
export function intentOf({ key, ends, payload, occasion }: Asked): Intent {
  noteWord(ends ?? key, ends !== undefined)
  for (const [name, intent] of intents) {
    if (!isEndedBy(key, intent.ends)) continue
    // After this start, the next stop is another one, and a late response to the earlier one is news.
    intents.delete(name)
    intent.isTold = false
  }
  const only = occasion === undefined ? undefined : JSON.stringify([key, occasion])
  const name = JSON.stringify([key, payload, occasion])
  const intent = intents.get(name) ?? { id: crypto.randomUUID(), time: Date.now(), ends, occasion: only, unanswered: 0 }
  if (ends || payload) intents.set(name, intent)
  return intent
}

/** What may have been carried out already, though the backend would not know this order for its repetition. */
export function doubtsAbout(intent: Intent): Intent[] {
  return [...intents.values()].filter((earlier) => {
    if (earlier === intent) return intent.isDoubtful
    const isForTheSame = intent.occasion !== undefined && earlier.occasion === intent.occasion
    return isForTheSame && (earlier.hasLost || earlier.unanswered > 0)
  })
}

/** The outcome of an order is known: the next one is another. */
export function fulfil(intent: Intent): void {
  for (const [name, each] of intents) if (each === intent && !intent.ends) intents.delete(name)
}

/**
 * A refusal tells of its own attempt only: another one may have been carried out, or may still be. An attempt that never
 * reached the backend tells nothing.
 */
export function noteAnswer(intent: Intent, attempt: object, answer?: AttemptEnd): void {
  intent.unanswered -= 1
  const isLatest = intent.latest === attempt
  const isLast = intent.unanswered === 0
  const wasLost = intent.hasLost
  if (mayBeDone(answer)) intent.hasLost = true
  if (answer === 'accepted' && (isLatest || isLast)) fulfil(intent)
  if ((answer !== 'refused' && answer !== 'broke') || !isLatest || !isLast) return
  // A stop does no harm twice, and must never wait for an answer of the user.
  if (wasLost && !intent.ends) intent.isDoubtful = true
  else if (answer === 'refused') fulfil(intent)
}
