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

/** Counts the calling component as an open dialog while it is mounted. */
export function useOpenDialog() {
  onMounted(() => changeCount(1))
  onUnmounted(() => changeCount(-1))
}
