import { computed, ref, watch } from 'vue'

const KEY_PREFIX = 'yune-next.shown-preview:'
/** A page that lives on for so long has drawn the preview well. */
const SAFE_AFTER_MS = 60_000

const marks = new Set<string>()

function removeMark(key: string): void {
  marks.delete(key)
  localStorage.removeItem(key)
}

/** A page that is left or closed has not crashed. */
const removeMarks = () => marks.forEach(removeMark)
window.addEventListener('pagehide', removeMarks)
globalThis.desktopApi?.onBeforeWindowClose(removeMarks)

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
      marks.add(key)
      try {
        localStorage.setItem(key, '')
      } catch {
        // Without room for a mark, the preview is drawn each time.
      }
      const timer = setTimeout(() => removeMark(key), SAFE_AFTER_MS)
      onCleanup(() => {
        clearTimeout(timer)
        removeMark(key)
      })
    },
    { immediate: true },
  )

  return {
    isHeld: computed(() => drawn.value !== path()),
    draw: () => (drawn.value = path()),
  }
}
