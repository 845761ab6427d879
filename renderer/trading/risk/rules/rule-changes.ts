import type { ApiEnvelope } from '@/common/envelope'
import { getToken, getUserId } from '@/renderer/shell/auth/session'
import type { RequestOptions } from '@/renderer/shell/http'
import { describeRequestError } from '@/renderer/trading/api/envelope'
import { mayBeDone } from '@/renderer/trading/shared/commands/intents'
import { dropWarning, runCommand, type Command, type Outcome } from '@/renderer/trading/shared/commands/run-command'
import { withSubject } from '@/renderer/trading/shared/commands/subject'
import { commandsUnderWay } from '@/renderer/trading/shared/commands/under-way'
import { removeToast } from '@/renderer/ui/overlays/toast-store'
import { LOCK_MS } from '@/renderer/ui/overlays/use-global-loading'

interface RuleChange extends Pick<Command, 'subject' | 'done' | 'check' | 'refresh'> {
  /** Names the rule in the messages. */
  label: string
  /** The dialog that shows what is in force. */
  dialog: string
  /** What stays in force if this is refused, where that is known. */
  inForce: () => string | undefined
  /** As the user who made the change, who may sign out before it is sent. */
  send: (operator: string, login: RequestOptions) => Promise<ApiEnvelope>
}

interface Rule {
  /** Undefined once the user was told that it was refused. */
  newest?: RuleChange
  /** Of the newest change's command. */
  key: string
  /** What was sent last. */
  sent?: RuleChange
  /** Until then, the newest change waits for the one that was sent last. */
  free?: Promise<unknown>
  /** How many of the changes that were sent may have been carried out, or may still be, although no response says so. */
  doubts: number
}

/** The rules that were changed. Their changes belong to them: a change outlives its dialog and its page. */
const rules = new Map<string, Rule>()
let changeCount = 0

/** The response to a change that a newer one has followed: nobody waits for it. */
const noResponse = () => new Promise<never>(() => {})

/**
 * Changes a rule. No control waits for the response: leaving a field saves it, and a press on the switch beside it is
 * simply the rule's next change. The backend must end with the newest one: it is sent once the one before it has ended, in
 * place of those that still wait, and tells the outcome of them all. It must go out at once then: a quit waits for a command
 * that begins within 100 ms of the last one's end, and stops the backend (`commandsEnd` in the main process).
 */
export async function changeRule(name: string, change: RuleChange): Promise<Outcome> {
  const rule = rules.get(name) ?? { key: '', doubts: 0 }
  rules.set(name, rule)
  commandsUnderWay.get(rule.key)?.settle()
  // They speak of an earlier change.
  removeToast(withSubject(change.subject, change.done()))
  dropWarning(rule.key)
  const key = `change ${++changeCount} of ${name}`
  Object.assign(rule, { key, newest: change })
  const operator = getUserId()
  const login = { headers: { Authorization: getToken() } }
  const unsaved = `${change.label}未保存`
  const lookThere = `请重新打开“${change.dialog}”核对`

  function noteAnswer(): void {
    rule.doubts -= 1
  }

  async function send(): Promise<ApiEnvelope> {
    await rule.free
    if (rule.key !== key) return noResponse()
    rule.sent = change
    rule.doubts += 1
    const response = change.send(operator, login)
    const end = response.then(noteAnswer, (error) => mayBeDone(error.outcome) || noteAnswer())
    // One that hangs must not keep a new limit from being set.
    rule.free = Promise.race([end, new Promise((resolve) => setTimeout(resolve, LOCK_MS))])
    await end
    // If it is carried out only now, it has overwritten what was sent after it.
    if (rule.sent !== change && rule.newest) void changeRule(name, rule.newest)
    return rule.key === key || !rule.newest ? response : noResponse()
  }

  function refusal(error: unknown): string {
    const reason = describeRequestError(error, unsaved)
    const text = reason.startsWith(unsaved) ? reason : `${unsaved}：${reason}`
    if (rule.doubts > 0) return `${text}，较早的修改可能已生效，${lookThere}`
    const inForce = change.inForce()
    return inForce ? `${text}，仍为${inForce}` : text
  }

  const outcome = await runCommand({
    ...change,
    key,
    send,
    failed: `${change.label}保存失败`,
    unknown: `${change.label}是否已保存未知，${lookThere}`,
    refusal,
  })
  if (outcome === 'failed' && rule.newest === change) rule.newest = undefined
  return outcome
}
