import type { ApiEnvelope } from '@/common/envelope'
import { isHttpRequestError } from '@/renderer/shell/http'
import { assertEnvelopeOk, describeRequestError, refusalCodeOf } from '@/renderer/trading/api/envelope'
import { textOf } from '@/renderer/trading/api/fields'
import { LOCK_MS } from '@/renderer/ui/overlays/use-global-loading'
import { toast } from '@/renderer/ui/overlays/toast'
import { removeToast } from '@/renderer/ui/overlays/toast-store'
import { withName, withSubject, type Subject } from './subject'
import {
  beginAttempt,
  commandsUnderWay,
  endStarts,
  isBeingStopped,
  isBusy,
  markConfirmed,
  markUnconfirmed,
  type Attempt,
  type Success,
} from './under-way'
import { doubtsAbout, fulfil, intentOf, isStopWanted, mayBeDone, noteAnswer, type Intent } from './intents'

/** In the question of a stop that `isUnconfirmed`. */
export const UNCONFIRMED_STOP = '尚未确认停止，策略可能仍在交易。请再次点击“确认”。'
/** Beside the button that stops the strategy. */
export const STOP_AGAIN = '尚未确认停止，策略可能仍在交易。请再次点击“停止”。'

const FOLLOW_UP_MS = 30_000
const READ_GAP_MS = 1000

export interface Command {
  /** The command and its record, such as "stop unit 3001". The record's controls wait for its end. */
  key: string
  /**
   * For a stop: the key of the start that it ends, or the first words of the keys of several. A stop does no harm twice, so
   * it can be sent again after ten seconds or a lost response.
   */
  ends?: string
  /** For a stop: what may go on until it is confirmed, and where to stop that again. */
  goesOn?: string
  /** Said while the outcome is not known, with what to do. */
  unknown?: string
  /** For a change of a strategy: the key of its start, which would overtake the change and trade as it was before. */
  holdsBack?: string
  /** For a start: its own stop, which is sent once more if the start takes effect although the user has stopped it since. */
  stoppedBy?: Command
  /** For a start of several: that of each, as they begin to run one after another. */
  parts?: () => Command[]
  /** For a creation: what is sent. It is repeated only if `check` does not find the record of the earlier attempt. */
  creates?: object | false
  /** For an order and the like: until its outcome is known, the same payload is sent again with the same id. */
  payload?: unknown
  /**
   * For an order that is wanted only once, such as the close of a position: what tells this position from the next one. While
   * the outcome is unknown, the user is asked before the same is ordered with another payload.
   */
  occasion?: string
  /** That question, where the command has its own words for it. */
  repeats?: string
  send: (intent: Intent) => Promise<ApiEnvelope>
  /**
   * The text of success; nothing is said if it is empty. It is given the backend's message, or undefined when only the state
   * has confirmed the success.
   */
  done: (message?: string) => string
  /** Ends in "失败"; its beginning names the command in the other messages. */
  failed: string
  /** For a refusal that says more than the command and the reason. */
  refusal?: (error: unknown) => string | undefined
  subject?: Subject
  /**
   * Reads the backend's state again: whether the command has taken effect, or why it never will. A failed read counts as
   * no news. Without a response (`isAccepted` is false) an old state may still be on show.
   */
  check?: (isAccepted: boolean) => Promise<boolean | string>
  /** For a command that is done only when `check` says so: the message when that takes too long. */
  late?: { text: string; afterMs?: number }
  /**
   * Brings the page up to date, also after a late response. After a success the record stays busy meanwhile: its old state
   * would offer the command again.
   */
  refresh?: (isDone: boolean) => Promise<unknown>
  describe?: (error: unknown, fallback: string) => string
  /** Returns true to show a failure itself, as an open form does. A refusal comes with the backend's code. */
  report?: (reason: string, code?: number) => boolean
}

/** "over" is a command that was not sent, or whose outcome another one has told or made irrelevant. */
export type Outcome = 'done' | 'failed' | 'unknown' | 'over'

type Answer = Promise<Success | undefined>

/** The first attempts at creations that may have been carried out. */
const doubtfulCreations = new Map<string, Pick<Command, 'creates' | 'check'>>()

/** The commands whose repetition is being asked about: a second press comes before the first question is shown. */
const asking = new Set<string>()

/** The last warning or error about each command. It waits for the user, so the next attempt or outcome takes it away. */
const warnings = new Map<string, string>()

/** By the time it is read, something else may be on the screen: it always names its record. */
function warn({ key, subject }: Pick<Command, 'key' | 'subject'>, text: string, say = toast.warning): void {
  const named = withName(subject, text)
  dropWarning(key)
  warnings.set(key, named)
  say(named)
}

export const dropWarning = (key: string) => removeToast(warnings.get(key) ?? '')

const nameOf = ({ failed }: Command) => failed.replace(/失败.*$/, '')

/** After a stop that was refused. */
const withRest = ({ goesOn }: Command, text: string) =>
  goesOn ? `${text.replace(/[，。；！,.;!]+$/, '')}。${goesOn}` : text

/** What failed, and why. Many reasons name the command themselves. */
function refusalOf(command: Command, reason: string): string {
  const name = nameOf(command)
  const colon = /失败[。！!]?$/.test(reason) ? '：' : '失败，'
  return withRest(command, reason.startsWith(name) ? reason : `${name}${colon}${reason}`)
}

const wait = (ms: number) => new Promise<void>((resolve) => setTimeout(resolve, ms))

/**
 * Sends a command and says how it ended. After some 40 seconds a missing response counts as lost, but the request goes on:
 * what it has done in the end is told as well.
 */
export async function runCommand(command: Command): Promise<Outcome> {
  const { key, failed, refusal, describe = describeRequestError, report } = command
  if (isBusy(key)) return 'over'
  const intent = intentOf(command)
  const doubts = doubtsAbout(intent)
  if (doubts.length > 0) {
    if (asking.has(key)) return 'over'
    asking.add(key)
    const isSure = await confirmRepetition(command).finally(() => asking.delete(key))
    if (!isSure) return 'over'
    doubts.forEach(fulfil)
    return runCommand(command)
  }
  dropWarning(key)
  const { attempt, settled } = beginAttempt(command, intent)
  const answer = answerTo(command, attempt)
  let outcome: Outcome = 'over'
  try {
    const success = await Promise.race([successOf(command, attempt, answer), settled])
    dropWarning(key)
    if (typeof success === 'string') {
      outcome = 'unknown'
      warn(command, success)
    } else if (success) {
      outcome = 'done'
      tellSuccess(command, attempt, success)
    }
  } catch (error) {
    dropWarning(key)
    const isUnknown = isHttpRequestError(error) && error.outcome === 'broke'
    outcome = isUnknown ? 'unknown' : 'failed'
    const text = describe(error, failed)
    const reason = isUnknown ? `${noteUnknown(command)}（${text}）` : text
    const isShown = report?.(reason, refusalCodeOf(error))
    if (!isShown && isUnknown) warn(command, reason)
    else if (!isShown) warn(command, refusal?.(error) ?? refusalOf(command, reason), toast.error)
  }
  const { creates, check } = command
  if (outcome === 'unknown' && creates && !doubtfulCreations.has(key)) doubtfulCreations.set(key, { creates, check })
  end(command, attempt, outcome)
  if (outcome === 'over' || outcome === 'done') void keepStopped(command)
  if (!attempt.answer) void tellLate(command, attempt, answer, outcome)
  return outcome
}

/** For an order that may have been carried out, and whose next attempt gets an id that the backend does not know. */
async function confirmRepetition(command: Command): Promise<boolean> {
  const { confirmDialog } = await import('@/renderer/ui/overlays/confirm')
  const question = `较早的${nameOf(command)}请求结果未知，可能已经生效。再次提交可能会重复执行，请先核对实际状态。`
  return confirmDialog({
    title: '仍要再次提交？',
    message: withName(command.subject, command.repeats ?? question),
    confirmText: '再次提交',
    danger: true,
  })
}

function tellSuccess(command: Command, attempt: Attempt, { response, isOther }: Success): void {
  const { key, subject, done } = command
  const text = done(response && textOf(response.message))
  const say = response ? toast.success : toast.info
  if (isStopWanted(key) || isOther) tellOvertaken(command)
  else if (text) say(withSubject(subject, text))
  attempt.intent.isTold = true
  markConfirmed(key)
  if (!response) fulfil(attempt.intent)
  doubtfulCreations.delete(key)
  endStarts(attempt)
}

/** For a success that comes when the user has gone on. */
function tellOvertaken(command: Command): void {
  if (!stopAgain(command)) warnOfLate(command, '可能影响之后的操作，请核对当前状态')
}

function warnOfLate(command: Command, consequence: string, key = command.key): void {
  warn({ ...command, key }, `较早的${nameOf(command)}请求刚刚完成，${consequence}`)
}

/** False for what is not to be stopped, or is being stopped already. */
function stopAgain(command: Command): boolean {
  const { key, stoppedBy } = command
  if (!stoppedBy || !isStopWanted(key) || isBusy(stoppedBy.key)) return false
  void runCommand(stoppedBy)
  // After the attempt has begun, so that only its outcome takes the warning away.
  warnOfLate(command, '正在再次叫停', stoppedBy.key)
  return true
}

/** The last watch over what each start has begun: two would both stop it again. */
const watches = new Map<string, object>()

/**
 * The backend may go on with a start that it took before a stop. So what was started is watched until it runs, for half a
 * minute at most: if that comes only after a stop, it is stopped once more.
 */
async function keepStopped(command: Command): Promise<void> {
  const { key, stoppedBy, parts, check } = command
  if (parts) return parts().forEach((start) => void keepStopped(start))
  if (!stoppedBy) return
  const watch = {}
  watches.set(key, watch)
  const read = async () => {
    // What is read while a stop is under way may be older than its effect, or come after it: the next read tells.
    const isLate = isStopWanted(key) && !isBeingStopped(key)
    return (await check?.(false)) === true && (isLate ? stopAgain(command) : !isStopWanted(key))
  }
  await until(read, () => watches.get(key) !== watch)
}

/** Frees the record, after a success once the page is up to date. */
function end({ key, refresh }: Pick<Command, 'key' | 'refresh'>, attempt: Attempt, outcome: Outcome): void {
  const free = () => void (commandsUnderWay.get(key) === attempt && commandsUnderWay.delete(key))
  const isDone = outcome === 'done'
  Object.assign(attempt, { hasEnded: true, isLocked: false, isBusy: isDone })
  if (!isDone) free()
  if (outcome === 'over') return
  // A refresh that hangs must not keep the record busy for good.
  void Promise.race([refresh?.(isDone).catch(console.error), wait(FOLLOW_UP_MS)]).then(free)
}

/** The response of success; nothing when it was lost. */
async function answerTo(command: Command, attempt: Attempt): Answer {
  const { key, creates, send, describe = describeRequestError } = command
  const { intent } = attempt
  try {
    const earlier = creates && doubtfulCreations.get(key)
    if (earlier && (await earlier.check?.(false)) === true) {
      return { isOther: JSON.stringify(creates) !== JSON.stringify(earlier.creates) }
    }
    const response = assertEnvelopeOk(await send(intent), '')
    attempt.answer = 'accepted'
    return { response }
  } catch (error) {
    attempt.answer = isHttpRequestError(error) ? error.outcome : 'refused'
    // A backend that broke may say why.
    if (attempt.answer === 'unknown' || (attempt.answer === 'broke' && !describe(error, ''))) return undefined
    throw error
  } finally {
    noteAnswer(intent, attempt, attempt.answer)
  }
}

/** Returns what to say. A stop is in doubt from then on. */
function noteUnknown(command: Command): string {
  const { key, ends, goesOn, unknown } = command
  if (ends) markUnconfirmed(key, ends)
  if (goesOn) return `${nameOf(command)}尚未确认，${goesOn}`
  return unknown ?? `${nameOf(command)}结果未知，可能已经生效，请核对后再操作`
}

/** Waits for the response and for the state that shows the effect; resolves to a warning when neither tells of success. */
async function successOf(command: Command, attempt: Attempt, answer: Answer) {
  const { ends, check = async () => false, late, subject } = command
  let success = await Promise.race([answer, wait(LOCK_MS)])
  if (attempt.hasEnded) return undefined
  attempt.isLocked = false
  if (!success) {
    if (ends) attempt.isBusy = false
    const isLost = mayBeDone(attempt.answer)
    const unknown = noteUnknown(command)
    if (isLost && !command.check) return unknown
    if (command.goesOn) warn(command, unknown)
    else if (isLost) warn(command, `${nameOf(command)}结果未知，正在核对实际状态`)
    else toast.info(withSubject(subject, '请求仍在处理，收到结果后会通知您'))
    const isOver = () => attempt.hasEnded || attempt.answer === 'accepted'
    const shown = until(() => check(false), isOver).then((is) => (is ? {} : undefined))
    success = await Promise.race([answer.then((answered) => answered ?? shown), shown])
    if (!success) return unknown
  }
  if (!late || !success.response) return success
  const isDone = await until(
    () => check(true),
    () => attempt.hasEnded,
    late.afterMs,
  )
  return isDone ? success : late.text
}

/** Tells what has become of a request whose response comes only after the end of its command. */
async function tellLate(command: Command, attempt: Attempt, answer: Answer, outcome: Outcome) {
  const { intent } = attempt
  const { key, ends, subject, done, failed, refusal, refresh, describe = describeRequestError } = command
  try {
    const success = await answer
    if (!success) return
    const latest = commandsUnderWay.get(key)
    if (latest?.intent === intent && !latest.hasEnded) return latest.settle(success)
    endStarts(attempt)
    doubtfulCreations.delete(key)
    if (intent.isTold) return
    markConfirmed(key)
    dropWarning(key)
    // A stop that is still wanted has just done what the user waits for.
    if (ends && isStopWanted(ends)) toast.success(withName(subject, done(textOf(success.response?.message))))
    else tellOvertaken(command)
    void keepStopped(command)
    refresh?.(true).catch(console.error)
  } catch (error) {
    if (outcome !== 'unknown' || intent.isTold || mayBeDone(attempt.answer)) return
    const text = `较早的${nameOf(command)}请求未成功：${refusal?.(error) ?? describe(error, failed)}`
    warn(command, ends && isStopWanted(ends) ? withRest(command, text) : text)
  }
}

/** Reads the state once a second until it shows what is wanted, or why that will not come. False when it is over before. */
export async function until(
  read: () => Promise<boolean | string>,
  isOver = () => false,
  limitMs = FOLLOW_UP_MS,
): Promise<boolean> {
  let isTimeUp = false
  const timeUp = wait(limitMs).then(() => {
    isTimeUp = true
  })
  while (!isTimeUp && !isOver()) {
    const outcome = await Promise.race([read().catch(() => false), timeUp])
    if (typeof outcome === 'string') throw new Error(outcome)
    if (outcome) return true
    await wait(READ_GAP_MS)
  }
  return false
}
