import { until } from '@vueuse/core'
import { onMounted, onUnmounted, ref } from 'vue'

/** Dialogs open in this window; the main process colours the window buttons by it. */
const openDialogs = ref(0)

function changeCount(by: 1 | -1) {
  openDialogs.value = Math.max(0, openDialogs.value + by)
  globalThis.desktopApi?.updateDialogState(openDialogs.value > 0)
}

export const isDialogOpen = () => openDialogs.value > 0
export const allDialogsClosed = () => until(openDialogs).toBe(0)

let lastId = 0

/**
 * Counts the calling component as an open dialog while it is mounted. Returns an id of its own: those of `useId` begin
 * anew in a dialog that is rendered beside the app, and would name an element of the page.
 */
export function useOpenDialog(): string {
  onMounted(() => changeCount(1))
  onUnmounted(() => changeCount(-1))
  return `dialog-${++lastId}`
}
