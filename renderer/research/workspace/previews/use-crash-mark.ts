import { computed, ref, watch } from 'vue'

const KEY_PREFIX = 'yune-next.shown-preview:'
/** A page that lives on for so long has drawn the preview well. */
const SAFE_AFTER_MS = 60_000

/**
 * A file too large for the memory crashes the page, which then opens at the same file again. So a preview leaves a mark
 * while it is being drawn, and a file with a mark from before waits until the user asks for it.
 */
export function useCrashMark(path: () => string) {
  const drawn = ref<string>()
  const hasMark = (file: string) => localStorage.getItem(KEY_PREFIX + file) !== null

  watch(path, (file) => (drawn.value = hasMark(file) ? undefined : file), { immediate: true })
  watch(
    drawn,
    (file, _, onCleanup) => {
      if (file === undefined) return
      const key = KEY_PREFIX + file
      const removeMark = () => localStorage.removeItem(key)
      try {
        localStorage.setItem(key, '')
      } catch {
        // Without room for a mark, the preview is drawn each time.
      }
      const timer = setTimeout(removeMark, SAFE_AFTER_MS)
      window.addEventListener('pagehide', removeMark)
      globalThis.desktopApi?.onBeforeWindowClose(removeMark)
      onCleanup(() => {
        clearTimeout(timer)
        window.removeEventListener('pagehide', removeMark)
        globalThis.desktopApi?.removeBeforeWindowCloseListener(removeMark)
        removeMark()
      })
    },
    { immediate: true },
  )

  return {
    isHeld: computed(() => drawn.value !== path()),
    draw: () => (drawn.value = path()),
  }
}
