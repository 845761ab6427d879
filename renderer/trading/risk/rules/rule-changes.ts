import type { ApiEnvelope } from '@/common/envelope'
import { runCommand, type Command } from '@/renderer/trading/shared/commands/run-command'
import { LOCK_MS } from '@/renderer/ui/overlays/use-global-loading'

/** The last change of each rule. They belong to their rules: a change outlives its dialog and its page. */
const lastChanges = new Map<string, { sent: Promise<unknown>; repeat: () => unknown }>()
let changeCount = 0

interface RuleChange extends Omit<Command, 'key' | 'send'> {
  send: () => Promise<ApiEnvelope>
}

/**
 * Changes a rule. No control waits for the response: leaving a field saves it, and a press on the switch beside it is
 * simply the rule's next change. They are sent one after another, as the backend must end with the last one.
 */
export function changeRule(rule: string, command: RuleChange) {
  const earlier = Promise.resolve(lastChanges.get(rule)?.sent).catch(() => undefined)
  // One that hangs must not keep a new limit from being set.
  let isOverdue = false
  const timeUp = new Promise((resolve) => setTimeout(resolve, LOCK_MS)).then(() => (isOverdue = true))
  const change = Promise.race([earlier, timeUp]).then(command.send)
  const isLast = () => lastChanges.get(rule)?.sent === change
  lastChanges.set(rule, { sent: change, repeat: () => changeRule(rule, command) })
  // If the hanging change is carried out after all, it has overwritten the later ones: the last one is sent again.
  void earlier.then(() => isOverdue && lastChanges.get(rule)?.repeat())
  return { isLast, outcome: runCommand({ ...command, key: `change ${++changeCount} of ${rule}`, send: () => change }) }
}
