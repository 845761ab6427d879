import { shallowReactive } from 'vue'
import { afterSeen, onReturn } from '@/renderer/utils/user-presence'

export type ToastType = 'success' | 'error' | 'warning' | 'info'

const LEAST_MS = 3000
/** For one that can be pressed. */
const LEAST_WITH_ACTION_MS = 8000
/** For each character beyond those that are read at a glance. */
const READING_MS = 60
const GLANCE = 30
/** However long the text is. */
const MOST_MS = 30_000
/** In characters. Such a toast covers much of the page. */
const LONG_TEXT = 100

export const isLongText = (text: string): boolean => text.length > LONG_TEXT

export interface ToastAction {
  label: string
  run(): void
}

interface Toast {
  type: ToastType
  action?: ToastAction
  duration: number
  /** Ends its time. */
  cancel(): void
}

/** Keyed by text: repeating a text extends its toast instead of stacking a second one. */
export const toasts = shallowReactive(new Map<string, Toast>())

/** Before its time is over. */
export function removeToast(text: string): void {
  toasts.get(text)?.cancel()
  toasts.delete(text)
}

export function addToast(type: ToastType, text: string, action?: ToastAction): void {
  toasts.get(text)?.cancel()
  const least = action ? LEAST_WITH_ACTION_MS : LEAST_MS
  const duration = Math.min(MOST_MS, least + Math.max(0, text.length - GLANCE) * READING_MS)
  const after = waitsForUser(type) ? afterSeen : afterTime
  toasts.set(text, { type, action, duration, cancel: after(duration, () => toasts.delete(text)) })
}

/** What has gone wrong waits for a user who is at another program. */
const waitsForUser = (type: ToastType) => type === 'error' || type === 'warning'

// Nobody reads several at once: those that have waited end one after another.
onReturn(() => {
  let end = 0
  for (const [text, toast] of toasts) {
    if (!waitsForUser(toast.type)) continue
    end += toast.duration
    toast.cancel()
    toast.cancel = afterSeen(end, () => toasts.delete(text))
  }
})

function afterTime(ms: number, run: () => void): () => void {
  const timer = setTimeout(run, ms)
  return () => clearTimeout(timer)
}
