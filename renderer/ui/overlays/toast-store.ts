import { shallowReactive } from 'vue'
import { isUserHere, onUserReturn } from '@/renderer/utils/user-presence'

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
  durationMs: number
  timer?: ReturnType<typeof setTimeout>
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
  const toast: Toast = { type, action, durationMs: least + Math.max(0, text.length - GLANCE) * READING_MS }
  toasts.set(text, toast)
  startTime(text, toast)
}

/** What has gone wrong waits for a user who is at another program, and can then be read in full. */
const waitsForUser = ({ type }: Toast) => type === 'error' || type === 'warning'

function startTime(text: string, toast: Toast): void {
  clearTimeout(toast.timer)
  toast.timer = setTimeout(() => {
    if (waitsForUser(toast) && !isUserHere()) startTime(text, toast)
    else toasts.delete(text)
  }, toast.durationMs)
}

onUserReturn(() => {
  for (const [text, toast] of toasts) if (waitsForUser(toast)) startTime(text, toast)
})
