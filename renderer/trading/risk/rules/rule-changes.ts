import type { ApiEnvelope } from '@/common/envelope'
import { runCommand, type Command, type Outcome } from '@/renderer/trading/shared/commands/run-command'
import { commandsUnderWay } from '@/renderer/trading/shared/commands/under-way'
import { removeToast } from '@/renderer/ui/overlays/toast-store'
import { LOCK_MS } from '@/renderer/ui/overlays/use-global-loading'

interface RuleChange extends Omit<Command, 'key' | 'send'> {
  send: () => Promise<ApiEnvelope>
}

interface Rule {
  newest?: RuleChange
  /** Of the newest change's command. */
  key: string
  /** What was sent last. */
  sent?: RuleChange
  /** Until then, the newest change waits for the one that was sent last. */
  free?: Promise<unknown>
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
export function changeRule(name: string, change: RuleChange): Promise<Outcome> {
  const rule = rules.get(name) ?? { key: '' }
  rules.set(name, rule)
  commandsUnderWay.get(rule.key)?.settle()
  // It speaks of an earlier change.
  removeToast(change.done())
  const key = `change ${++changeCount} of ${name}`
  Object.assign(rule, { key, newest: change })

  async function send(): Promise<ApiEnvelope> {
    await rule.free
    if (rule.key !== key) return noResponse()
    rule.sent = change
    const response = change.send()
    const end = response.catch(() => undefined)
    // One that hangs must not keep a new limit from being set.
    rule.free = Promise.race([end, new Promise((resolve) => setTimeout(resolve, LOCK_MS))])
    await end
    // If it is carried out only now, it has overwritten what was sent after it.
    if (rule.sent !== change) void changeRule(name, rule.newest!)
    return rule.key === key ? response : noResponse()
  }

  return runCommand({ ...change, key, send })
}
