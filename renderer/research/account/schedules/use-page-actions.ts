import { reactive, ref } from 'vue'
import { resolveErrorMessage } from '@/renderer/research/foundation/errors/resolve'
import { useFeedback } from '@/renderer/research/foundation/kit'
import { reasonOrUnknown, tellUnseen } from '@/renderer/research/foundation/unseen-failure'
import { loginSignal } from '@/renderer/shell/auth/login-signal'
import { useSignInGuard } from './use-sign-in-guard'

export interface Notice {
  tone: 'success' | 'info' | 'error'
  message: string
}

export type PageActions = ReturnType<typeof usePageActions>

/** Lets one write of the page run at a time, and shows its notices. */
export function usePageActions() {
  const feedback = useFeedback()
  const noteSignIn = useSignInGuard()
  const isBusy = ref(false)

  // The time makes the key unique, so that a repeated notice is shown again.
  const notify = (key: string, notice: Notice) => void feedback.notify({ ...notice, eventKey: `${key}:${Date.now()}` })

  /** Errors stay until they are closed, and would pass for the outcome of what the user does next. */
  const clearNotices = () => feedback.clear()

  /**
   * Ignored while another action runs. A failure that the action does not handle becomes an error notice, which names the
   * `command` if the page has been left.
   */
  async function perform(
    key: string,
    command: string,
    action: (isCurrent: () => boolean) => Promise<void>,
  ): Promise<void> {
    if (isBusy.value) return
    const isCurrent = noteSignIn()
    const login = loginSignal()
    clearNotices()
    isBusy.value = true
    try {
      await action(isCurrent)
    } catch (error) {
      const message = resolveErrorMessage(error)
      if (isCurrent()) notify(key, { tone: 'error', message: reasonOrUnknown(error, message) })
      else if (!login.aborted) tellUnseen(command, error, message)
    } finally {
      isBusy.value = false
    }
  }

  return reactive({ isBusy, notify, clearNotices, perform })
}
