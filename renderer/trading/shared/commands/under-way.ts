import { computed, ref, shallowReactive } from 'vue'
import type { ApiEnvelope } from '@/common/envelope'
import { isEndedBy, type AttemptEnd, type Intent } from './intents'

/** Without a response, only the state has shown it. */
export interface Success {
  response?: ApiEnvelope
  /** What was created is the record of an earlier attempt, which had other contents. */
  isOther?: boolean
}

export interface Attempt {
  intent: Intent
  isLocked: boolean
  isBusy: boolean
  hasEnded: boolean
  /** The key of a start that waits for its end. */
  holdsBack?: string
  answer?: AttemptEnd
  /** Ends the attempt: with the success of an earlier one, or without a word, as its outcome no longer matters. */
  settle: (success?: Success) => void
  /** For a stop: the starts that were sent before it, by their keys. */
  starts: [string, Attempt][]
}

/** The window's commands by their keys. They belong to their records: a command outlives its dialog and its page. */
export const commandsUnderWay = shallowReactive(new Map<string, Attempt>())

/** Stops that may be sent again as nobody knows whether they were carried out: their keys, and what they end. */
const unconfirmedStops = shallowReactive(new Map<string, string | undefined>())

/** What was to be stopped may still go on: the user is to stop it again. */
export const isUnconfirmed = (key: string) => unconfirmedStops.has(key) && !isBusy(key)

/** The same for what this start began: its own stop may be meant, or one of several. */
export const isStopUnconfirmed = (startKey: string) =>
  [...unconfirmedStops].some(([stop, ends]) => isEndedBy(startKey, ends) && isUnconfirmed(stop))

export const markUnconfirmed = (key: string, ends?: string) => void unconfirmedStops.set(key, ends)
export const markConfirmed = (key: string) => void unconfirmedStops.delete(key)

/** An earlier attempt at the same ends without a word: this one tells the outcome of both. */
export function beginAttempt({ key, holdsBack }: { key: string; holdsBack?: string }, intent: Intent) {
  let settle: Attempt['settle'] = () => {}
  const settled = new Promise<Success | undefined>((resolve) => (settle = resolve))
  const starts = [...commandsUnderWay].filter(([started]) => isEndedBy(started, intent.ends))
  const attempt: Attempt = shallowReactive({
    intent,
    settle,
    starts,
    holdsBack,
    isLocked: true,
    isBusy: true,
    hasEnded: false,
  })
  Object.assign(intent, { latest: attempt, unanswered: intent.unanswered + 1, isTold: false })
  // What is started again needs another stop.
  for (const [stop, ends] of unconfirmedStops) {
    if (isEndedBy(key, ends) || (ends && isEndedBy(ends, key))) markConfirmed(stop)
  }
  commandsUnderWay.get(key)?.settle()
  commandsUnderWay.set(key, attempt)
  return { attempt, settled }
}

/** What was stopped is no longer waited for. */
export function endStarts({ starts }: Attempt): void {
  for (const [key, start] of starts) {
    start.settle()
    if (commandsUnderWay.get(key) === start) commandsUnderWay.delete(key)
  }
}

/** The controls of this command wait for its end, those of a stop only until it can be sent again. */
export const isBusy = (key: string) => commandsUnderWay.get(key)?.isBusy === true

/** For its first ten seconds, a stop of what this start began is waited for: its own one, or one of several. */
export const isBeingStopped = (startKey: string) =>
  [...commandsUnderWay.values()].some(
    ({ intent, isBusy, hasEnded }) => isBusy && !hasEnded && isEndedBy(startKey, intent.ends),
  )

/** The command has not ended, though it may be sent again. */
export const isUnderWay = (key: string) => commandsUnderWay.has(key)

/**
 * Whether this start, or one of those whose keys begin so, would overtake a change of its strategy. It is refused, never
 * queued: one that goes out later could follow an emergency stop. A stop never waits.
 */
export const isHeldBack = (startKey: string) =>
  [...commandsUnderWay.values()].some(
    ({ holdsBack, hasEnded }) => holdsBack !== undefined && !hasEnded && isEndedBy(holdsBack, startKey),
  )

/**
 * Whether the start and stop of a record wait for one of them. What runs can be stopped, also while its start still waits
 * for a response or an earlier stop hangs. What does not run is started only after its stop has ended.
 */
export const isSwitching = (startKey: string, stopKey: string, isRunning: boolean) =>
  isRunning ? isBusy(stopKey) : isUnderWay(startKey) || isUnderWay(stopKey)

/**
 * "取消" is disabled, as it would seem to cancel the command, for at most ten seconds. The dialog's "×" always works: a
 * command that hangs must not keep the user from the emergency stop.
 */
export const isLocked = (key: string) => commandsUnderWay.get(key)?.isLocked === true

export function unlock(key: string): void {
  const attempt = commandsUnderWay.get(key)
  if (attempt) attempt.isLocked = false
}

/**
 * The key of a form whose fields name the record that it creates. While the form's own command is under way the key
 * stays: a name that is edited meanwhile must not create a second record. A form that is opened again forgets the key: its
 * next record is another one, and must not wait for a command that hangs.
 */
export function useFormKey(fromFields: () => string) {
  const sentKey = ref('')
  const commandKey = computed(() => (isBusy(sentKey.value) ? sentKey.value : fromFields()))
  return { commandKey, takeKey: () => (sentKey.value = commandKey.value), forgetKey: () => (sentKey.value = '') }
}
