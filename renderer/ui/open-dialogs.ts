import { onMounted, onUnmounted, ref } from 'vue'

/** Dialogs open in this window; the main process colours the window buttons by it. */
export const openDialogCount = ref(0)

function changeCount(by: 1 | -1) {
  openDialogCount.value = Math.max(0, openDialogCount.value + by)
  globalThis.desktopApi?.updateDialogState(openDialogCount.value > 0)
}

export const dialogOpened = () => changeCount(1)
export const dialogClosed = () => changeCount(-1)

/** Counts the calling component as an open dialog while it is mounted. */
export function useOpenDialog() {
  onMounted(dialogOpened)
  onUnmounted(dialogClosed)
}
