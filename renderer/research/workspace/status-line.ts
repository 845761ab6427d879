import { shallowRef } from 'vue'
import { isAbortError } from '@/renderer/research/foundation/errors/api-error'
import { normalizeWorkspaceError } from '@/renderer/research/foundation/errors/workspace-errors'

export type StatusTone = 'success' | 'info' | 'error'

export const failureText = (error: unknown): string => normalizeWorkspaceError(error).message

export type StatusLine = ReturnType<typeof createStatusLine>

/** The panel's one line of feedback. It stays until it is replaced or closed. */
export function createStatusLine() {
  const current = shallowRef<{ text: string; tone: StatusTone } | null>(null)

  function show(text: string, tone: StatusTone = 'info'): void {
    current.value = text ? { text, tone } : null
  }

  function fail(error: unknown): void {
    if (!isAbortError(error)) show(failureText(error), 'error')
  }

  return { current, show, fail }
}
