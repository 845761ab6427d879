import { shallowReactive } from 'vue'

export type ToastType = 'success' | 'error' | 'warning' | 'info'

const DURATION_MS = 3000

/** Keyed by text: repeating a text extends its toast instead of stacking a second one. */
export const toasts = shallowReactive(new Map<string, { type: ToastType; timer: ReturnType<typeof setTimeout> }>())

export function pauseToast(text: string): void {
  clearTimeout(toasts.get(text)?.timer)
}

export function addToast(type: ToastType, text: string): void {
  pauseToast(text)
  toasts.set(text, { type, timer: setTimeout(() => toasts.delete(text), DURATION_MS) })
}

export function restartToast(text: string): void {
  const shown = toasts.get(text)
  if (shown) addToast(shown.type, text)
}
