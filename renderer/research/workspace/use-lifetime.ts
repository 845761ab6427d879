import { onScopeDispose } from 'vue'

/** Aborted on unmount. The panel is recreated per user and conversation, so this ends all work for the old one. */
export function useLifetime(): AbortSignal {
  const controller = new AbortController()
  onScopeDispose(() => controller.abort())
  return controller.signal
}
