import { shallowRef } from 'vue'
import { isAbortError } from '@/renderer/research/foundation/errors/api-error'
import { normalizeWorkspaceError } from '@/renderer/research/foundation/errors/workspace-errors'
import { labelled } from '@/renderer/research/foundation/i18n'
import { toast } from '@/renderer/ui/overlays/toast'

export type StatusTone = 'success' | 'info' | 'error'

export const failureText = (error: unknown): string => normalizeWorkspaceError(error).message

export type StatusLine = ReturnType<typeof createStatusLine>

/** The panel's one line of feedback. It stays until it is replaced or closed. */
export function createStatusLine(isShown: () => boolean) {
  const current = shallowRef<{ text: string; tone: StatusTone } | null>(null)

  function show(text: string, tone: StatusTone = 'info'): void {
    current.value = text ? { text, tone } : null
  }

  /** Says what is under way. The returned function puts the outcome in its place, unless the line says something newer. */
  function showProgress(text: string): (outcome?: string) => void {
    show(text)
    return (outcome = '') => {
      if (current.value?.text === text) show(outcome, 'success')
    }
  }

  function fail(error: unknown): void {
    if (!isAbortError(error)) show(failureText(error), 'error')
  }

  /** Tells whoever has left the panel why work that went on without it has stopped. */
  function notifyAbsent(name: string, text: string): void {
    if (!isShown()) toast.error(labelled(name, text))
  }

  function failWork(name: string, error: unknown): void {
    fail(error)
    if (!isAbortError(error)) notifyAbsent(name, failureText(error))
  }

  return { current, isShown, show, showProgress, fail, notifyAbsent, failWork }
}
