import { reactive } from 'vue'
import type { UserInputRequest } from '@/renderer/research/foundation/records/sessions'

const keyOf = (userId: string, { session_id, id, version }: UserInputRequest) =>
  `yune-next.input-failure:${userId}:${session_id}:${id}:${version}`

function isStored(key: string): boolean {
  try {
    return sessionStorage.getItem(key) === '1'
  } catch {
    return false // Without storage the notice reappears after a reload.
  }
}

/** Tracks which notices about undelivered answers the user has dismissed. */
export function createInputFailures(userId: () => string) {
  const dismissed = reactive(new Set<string>())
  return {
    isDismissed(request: UserInputRequest): boolean {
      const key = keyOf(userId(), request)
      return dismissed.has(key) || isStored(key)
    },
    dismissInputFailure(request: UserInputRequest): void {
      const key = keyOf(userId(), request)
      dismissed.add(key)
      try {
        sessionStorage.setItem(key, '1')
      } catch {
        // The in-memory set still applies until the page reloads.
      }
    },
  }
}
