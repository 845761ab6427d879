import { computed, ref } from 'vue'
import { defineStore } from 'pinia'

const DEFAULT_TEXT = '处理中…'

/** The number of requests that need the loading overlay, and its text. */
export const useGlobalLoading = defineStore('globalLoading', () => {
  const count = ref(0)
  const text = ref(DEFAULT_TEXT)
  const visible = computed(() => count.value > 0)

  function show(newText?: string) {
    if (newText) text.value = newText
    count.value += 1
  }

  function hide() {
    if (count.value > 0) count.value -= 1
    if (count.value === 0) text.value = DEFAULT_TEXT
  }

  return { count, text, visible, show, hide }
})
