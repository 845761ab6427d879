import { computed, ref, shallowReactive } from 'vue'
import type { ApiEnvelope } from '@/common/envelope'
import { isHttpRequestError } from '@/renderer/shell/http'
import { assertEnvelopeOk, describeRequestError, isEnvelope } from '@/renderer/trading/api/envelope'
import { LOCK_MS } from '@/renderer/ui/overlays/use-global-loading'
import { toast } from '@/renderer/ui/overlays/toast'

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

class Undone extends Error {}

/** The window's commands under way. They belong to their records: a command outlives its dialog and its page. */
export const commandsUnderWay = shallowReactive(new Map<string, { isLocked: boolean; undo: () => void }>())

/** The controls of this command wait for its end. */
export const isBusy = (key: string) => commandsUnderWay.has(key)

/**
 * "取消" is disabled, as it would seem to cancel the command, for at most ten seconds. The dialog's "×" always works: a
 * command that hangs must not keep the user from the emergency stop.
 */
export const isLocked = (key: string) => commandsUnderWay.get(key)?.isLocked === true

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
 * not sent.
 */
export async function runCommand<Data>(command: Command<Data>): Promise<ApiEnvelope<Data> | undefined> {
  const { key, failed, undoes = '', describe = describeRequestError, report = toast.error } = command
  let { refresh } = command
  if (isBusy(key)) return undefined
  let undo = () => {}
  const undone = new Promise<never>((_resolve, reject) => (undo = () => reject(new Undone())))
  commandsUnderWay.set(key, { isLocked: true, undo })
  const lock = setTimeout(() => {
    if (!isLocked(key)) return
    unlock(key)
    toast.info(withSubject(command, '请求仍在处理，收到结果后会通知您'))
  }, LOCK_MS)
  try {
    const response = await Promise.race([answered(command), undone])
    if (response && command.late?.accepted) toast.success(withSubject(command, command.late.accepted))
    const success = response && !command.late ? response : await confirmed(command, undone, response)
    if (success) commandsUnderWay.get(undoes)?.undo()
    return success
  } catch (error) {
    // The command that undid this one reads the data.
    if (error instanceof Undone) refresh = undefined
    else report(withSubject(command, describe(error, failed)))
    return undefined
  } finally {
    clearTimeout(lock)
    unlock(key)
    // A refresh that hangs must not keep the record busy for good.
    await Promise.race([refresh?.().catch(console.error), wait(FOLLOW_UP_MS)])
    commandsUnderWay.delete(key)
  }
}

const wait = (ms: number) => new Promise<void>((resolve) => setTimeout(resolve, ms))

export function unlock(key: string): void {
  const underWay = commandsUnderWay.get(key)
  if (underWay) commandsUnderWay.set(key, { ...underWay, isLocked: false })
}

/** The response of success. Nothing when it was lost or is unreadable: the command may have been carried out. */
async function answered<Data>({
  send,
  failed,
  refused = failed,
  codes,
}: Command<Data>): Promise<ApiEnvelope<Data> | undefined> {
  try {
    const response = await send()
    return isEnvelope(response) ? assertEnvelopeOk(response, refused, codes) : undefined
  } catch (error) {
    if (isHttpRequestError(error) && error.outcome === 'unknown') return undefined
    throw error
  }
}

async function confirmed<Data>(command: Command<Data>, undone: Promise<never>, response?: ApiEnvelope<Data>) {
  const { key, failed, check, late, lost } = command
  const name = failed.replace(/失败.*$/, '')
  unlock(key)
  if (!response) {
    const unknown = `${name}结果未知，${check ? '正在核对实际状态' : '请核对实际状态后再操作'}`
    toast.warning(withSubject(command, lost ?? unknown))
    if (!check) return undefined
  }
  const outcome = await Promise.race([until(() => check!(!!response), response && late?.afterMs), undone])
  if (typeof outcome === 'string') throw new Error(outcome)
  if (outcome) return response ?? { code: 0 }
  toast.warning(withSubject(command, response ? late!.text : `${name}结果仍未确认，请核对实际状态后再操作`))
  return undefined
}

/** Reads once a second until the state shows the outcome; false when the time is up. */
async function until(read: () => Promise<boolean | string>, limitMs = FOLLOW_UP_MS): Promise<boolean | string> {
  const end = Date.now() + limitMs
  const timeUp = new Promise<false>((resolve) => setTimeout(resolve, limitMs, false))
  while (Date.now() < end) {
    const outcome = await Promise.race([read().catch(() => false), timeUp])
    if (outcome) return outcome
    await wait(READ_GAP_MS)
  }
  return false
}
