import { shallowReactive } from 'vue'

export type ToastType = 'success' | 'error' | 'warning' | 'info'

const LEAST_MS = 3000
/** For one that can be pressed. */
const LEAST_WITH_ACTION_MS = 8000
/** For each character beyond those that are read at a glance. */
const READING_MS = 60
const GLANCE = 30

export interface ToastAction {
  label: string
  run(): void
}

interface Toast {
  type: ToastType
  action?: ToastAction
  timer: ReturnType<typeof setTimeout>
}

/** Keyed by text: repeating a text extends its toast instead of stacking a second one. */
export const toasts = shallowReactive(new Map<string, Toast>())

/** Before its time is over. */
export function removeToast(text: string): void {
  clearTimeout(toasts.get(text)?.timer)
  toasts.delete(text)
}

export function addToast(type: ToastType, text: string, action?: ToastAction): void {
  clearTimeout(toasts.get(text)?.timer)
  const least = action ? LEAST_WITH_ACTION_MS : LEAST_MS
  const duration = least + Math.max(0, text.length - GLANCE) * READING_MS
  toasts.set(text, { type, action, timer: setTimeout(() => toasts.delete(text), duration) })
}
