import { onMounted, onUnmounted } from 'vue'

/** Dialogs open in this window; the main process colours the window buttons by it. */
let openDialogs = 0

function changeCount(by: 1 | -1) {
  openDialogs = Math.max(0, openDialogs + by)
  globalThis.desktopApi?.updateDialogState(openDialogs > 0)
}

/** Counts the calling component as an open dialog while it is mounted. */
export function useOpenDialog() {
  onMounted(() => changeCount(1))
  onUnmounted(() => changeCount(-1))
}
