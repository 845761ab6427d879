import { shallowReactive } from 'vue'

export type ToastType = 'success' | 'error' | 'warning' | 'info'

const LEAST_MS = 3000
/** For each character beyond those that are read at a glance. */
const READING_MS = 60
const GLANCE = 30

/** Keyed by text: repeating a text extends its toast instead of stacking a second one. */
export const toasts = shallowReactive(new Map<string, { type: ToastType; timer: ReturnType<typeof setTimeout> }>())

export function addToast(type: ToastType, text: string): void {
  clearTimeout(toasts.get(text)?.timer)
  const duration = LEAST_MS + Math.max(0, text.length - GLANCE) * READING_MS
  toasts.set(text, { type, timer: setTimeout(() => toasts.delete(text), duration) })
}
