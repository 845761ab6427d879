import { onBeforeUnmount, onMounted, ref, type Ref } from 'vue'

interface WindowControlsOverlay extends EventTarget {
  visible: boolean
  getTitlebarAreaRect(): DOMRect
}

/** On macOS the window buttons are on the left, where the header already leaves room. */
export function isMac(): boolean {
  return globalThis.desktopApi?.platform === 'darwin' || /mac/i.test(navigator.platform)
}

/** Width that the system's window buttons cover in the page's top right corner. */
export function useWindowButtonsWidth(): Ref<number> {
  const width = ref(0)
  const overlay = (navigator as { windowControlsOverlay?: WindowControlsOverlay }).windowControlsOverlay

  const measure = () => {
    const covered = overlay?.visible && !isMac()
    width.value = covered ? Math.max(0, window.innerWidth - overlay.getTitlebarAreaRect().right) : 0
  }

  onMounted(() => {
    measure()
    overlay?.addEventListener('geometrychange', measure)
    window.addEventListener('resize', measure)
  })
  onBeforeUnmount(() => {
    overlay?.removeEventListener('geometrychange', measure)
    window.removeEventListener('resize', measure)
  })
  return width
}
