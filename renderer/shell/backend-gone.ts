import { ref } from 'vue'

/** The local backend has ended for good: no retry succeeds before the client has started it again. */
export const isBackendGone = ref(false)

globalThis.desktopApi?.onBackendGone?.((isGone) => {
  isBackendGone.value = isGone
})
