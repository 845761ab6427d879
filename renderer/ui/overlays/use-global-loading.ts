import { computed, ref } from 'vue'
import { defineStore } from 'pinia'

const DEFAULT_TEXT = '处理中…'

/** For how long a request may keep the user from anything else: one that hangs must not lock the window. */
export const LOCK_MS = 10_000

/** The number of requests that need the loading overlay, and its text. */
export const useGlobalLoading = defineStore('globalLoading', () => {
  const count = ref(0)
  const text = ref(DEFAULT_TEXT)
  const visible = computed(() => count.value > 0)

  /** Covers the page until the returned function is called, at most for `LOCK_MS`. */
  function show(newText?: string): () => void {
    if (newText) text.value = newText
    count.value += 1
    const timeUp = setTimeout(hide, LOCK_MS)
    let isShown = true

    function hide(): void {
      if (!isShown) return
      isShown = false
      clearTimeout(timeUp)
      count.value -= 1
      if (count.value === 0) text.value = DEFAULT_TEXT
    }
    return hide
  }

  return { count, text, visible, show }
})
