import { computed, ref, shallowReactive } from 'vue'
import type { ApiEnvelope } from '@/common/envelope'
import { isHttpRequestError } from '@/renderer/shell/http'
import { assertEnvelopeOk, describeRequestError } from '@/renderer/trading/api/envelope'
import { LOCK_MS } from '@/renderer/ui/overlays/use-global-loading'
import { toast } from '@/renderer/ui/overlays/toast'
import { steadyNow } from '@/renderer/utils/steady-now'

const FOLLOW_UP_MS = 30_000
const READ_GAP_MS = 1000

/**
 * Reads the backend's state again: whether the command has taken effect, or why it never will. A failed read counts as
 * no news. After a lost response (`isAccepted` is false) an old state may still be on show.
 */
type Check = (isAccepted: boolean) => Promise<boolean | string>

export interface Command<Data> {
  /** The command and its record, such as "stop 3001". Until it has ended, it is not sent again for that record. */
  key: string
  /** The key of the command that this one undoes, as a stop does a start. It is over once this one has succeeded. */
  undoes?: string
  /** For a stop, which does no harm twice: after a lost response or ten seconds it can be sent again, as a new request. */
  isRepeatable?: boolean
  /**
   * For a start and other changes that the state shows, as for every stop: should the response never come, `check` ends
   * the command. Otherwise its record could never be changed again.
   */
  isSeen?: boolean
  send: () => Promise<ApiEnvelope<Data>>
  /** Ends in "失败"; its beginning names the command in the other messages. */
  failed: string
  /** The record's name when another one is on the screen: a message must not seem to speak of that. */
  subject?: () => string | undefined
  /** For a refusal without a message of its own. */
  refused?: string
  /** The codes of success. */
  codes?: readonly number[]
  check?: Check
  /** For a command that is done only when `check` says so: the messages on its acceptance and when it takes too long. */
  late?: { accepted?: string; text: string; afterMs?: number }
  /** The message after a lost response, for a command whose effect no read can show. */
  lost?: string
  /** Reads the page's data again, whatever the outcome; the record stays busy until then. */
  refresh?: () => Promise<unknown>
  describe?: (error: unknown, fallback: string) => string
  report?: (text: string) => void
}

export function withSubject({ subject }: Pick<Command<unknown>, 'subject'>, text: string): string {
  const name = subject?.()
  return name ? `${name}：${text}` : text
}

/** Ends an attempt whose own outcome no longer matters. */
class Settled extends Error {
  constructor(readonly success?: ApiEnvelope) {
    super()
  }
}

interface Attempt {
  isLocked: boolean
  mayRepeat: boolean
  isAnswered: boolean
  hasEnded: boolean
  /** Another attempt has succeeded, or another command has undone this one. With the success, this one tells of it. */
  settle: (success?: ApiEnvelope) => void
}

/**
 * The window's commands under way, each with its attempts. They belong to their records: a command outlives its dialog
 * and its page.
 */
export const commandsUnderWay = shallowReactive(new Map<string, readonly Attempt[]>())

const latestAttempt = (key: string) => commandsUnderWay.get(key)?.at(-1)

/** The controls of this command wait for its end, those of a stop only until it can be sent again. */
export const isBusy = (key: string) => latestAttempt(key)?.mayRepeat === false

/** The command has not ended, though it may be sent again. */
export const isUnderWay = (key: string) => commandsUnderWay.has(key)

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
export const isLocked = (key: string) => latestAttempt(key)?.isLocked === true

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

/**
 * Sends a command once and reports its failure. Resolves to the response of success, or to `{ code: 0 }` when the
 * response was lost but the state shows success; to nothing when the command failed, is not confirmed, was undone or was
 * not sent, or when a later attempt tells of the success.
 */
export async function runCommand<Data>(command: Command<Data>): Promise<ApiEnvelope<Data> | undefined> {
  const { key, failed, undoes = '', isRepeatable, describe = describeRequestError, report = toast.error } = command
  const { isSeen = isRepeatable } = command
  let { refresh } = command
  if (isBusy(key)) return undefined
  let settle: Attempt['settle'] = () => {}
  const settled = new Promise<never>((_resolve, reject) => (settle = (success) => reject(new Settled(success))))
  const attempt: Attempt = shallowReactive({
    isLocked: true,
    mayRepeat: false,
    isAnswered: false,
    hasEnded: false,
    settle,
  })
  commandsUnderWay.set(key, [...(commandsUnderWay.get(key) ?? []), attempt])
  const lock = setTimeout(() => {
    if (isRepeatable) attempt.mayRepeat = true
    if (!attempt.isLocked) return
    attempt.isLocked = false
    toast.info(withSubject(command, '请求仍在处理，收到结果后会通知您'))
  }, LOCK_MS)
  try {
    const ends = [answered(command), settled]
    if (isSeen) ends.push(seen(command, attempt))
    const response = await Promise.race(ends)
    attempt.isAnswered = true
    attempt.isLocked = false
    if (!response && isRepeatable) attempt.mayRepeat = true
    const isOver = response === SEEN || (response && !command.late)
    if (response && !isOver && command.late?.accepted) toast.success(withSubject(command, command.late.accepted))
    const success = isOver ? response : await confirmed(command, settled, response)
    if (!success) return undefined
    for (const undone of commandsUnderWay.get(undoes) ?? []) undone.settle()
    const attempts = commandsUnderWay.get(key) ?? []
    const latest = attempts.findLast(({ hasEnded }) => !hasEnded)
    for (const other of attempts) other.settle(other === latest ? success : undefined)
    return latest === attempt ? success : undefined
  } catch (error) {
    // The command that settled this one reads the data.
    if (error instanceof Settled) {
      refresh = undefined
      return error.success as ApiEnvelope<Data> | undefined
    }
    report(withSubject(command, describe(error, failed)))
    return undefined
  } finally {
    attempt.isLocked = false
    attempt.hasEnded = true
    // A refresh that hangs must not keep the record busy for good.
    await Promise.race([refresh?.().catch(console.error), wait(FOLLOW_UP_MS)])
    clearTimeout(lock)
    const others = commandsUnderWay.get(key)?.filter((other) => other !== attempt)
    if (others?.length) commandsUnderWay.set(key, others)
    else commandsUnderWay.delete(key)
  }
}

const wait = (ms: number) => new Promise<void>((resolve) => setTimeout(resolve, ms))

export function unlock(key: string): void {
  const attempt = latestAttempt(key)
  if (attempt) attempt.isLocked = false
}

/** The response of success. Nothing when it was lost: the command may have been carried out. */
async function answered<Data>({
  send,
  failed,
  refused = failed,
  codes,
}: Command<Data>): Promise<ApiEnvelope<Data> | undefined> {
  try {
    return assertEnvelopeOk(await send(), refused, codes)
  } catch (error) {
    if (isHttpRequestError(error) && error.outcome === 'unknown') return undefined
    throw error
  }
}

/** Stands for a response that has not come. */
const SEEN = { code: 0 }

/** Reads the state until it shows the outcome of a command that still has no response. Only the latest attempt reads. */
async function seen<Data>({ key, check }: Command<Data>, attempt: Attempt): Promise<ApiEnvelope<Data>> {
  await wait(LOCK_MS)
  while (check && !attempt.isAnswered && !attempt.hasEnded) {
    const outcome = attempt === latestAttempt(key) && (await check(false).catch(() => false))
    if (typeof outcome === 'string') throw new Error(outcome)
    if (outcome) return SEEN
    await wait(READ_GAP_MS)
  }
  return new Promise(() => undefined)
}

async function confirmed<Data>(command: Command<Data>, settled: Promise<never>, response?: ApiEnvelope<Data>) {
  const { failed, check, late, lost } = command
  const name = failed.replace(/失败.*$/, '')
  if (!response) {
    const unknown = `${name}结果未知，${check ? '正在核对实际状态' : '请核对实际状态后再操作'}`
    toast.warning(withSubject(command, lost ?? unknown))
    if (!check) return undefined
  }
  const outcome = await until(() => check!(!!response), settled, response && late?.afterMs)
  if (typeof outcome === 'string') throw new Error(outcome)
  if (outcome) return response ?? { code: 0 }
  toast.warning(withSubject(command, response ? late!.text : `${name}结果仍未确认，请核对实际状态后再操作`))
  return undefined
}

/** Reads once a second until the state shows the outcome; false when the time is up. */
async function until(read: () => Promise<boolean | string>, settled: Promise<never>, limitMs = FOLLOW_UP_MS) {
  const end = steadyNow() + limitMs
  const timeUp = new Promise<false>((resolve) => setTimeout(resolve, limitMs, false))
  while (steadyNow() < end) {
    const outcome = await Promise.race([read().catch(() => false), timeUp, settled])
    if (outcome) return outcome
    await wait(READ_GAP_MS)
  }
  return false
}
