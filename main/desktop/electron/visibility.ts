import type { BrowserWindow } from 'electron'

type NativeWindow = Pick<BrowserWindow, 'show' | 'hide' | 'isVisible' | 'isFullScreen' | 'setFullScreen' | 'on'>

/**
 * Shows and hides a window. On macOS a full-screen window has a desktop of its own, which stays behind as a black screen
 * unless the window leaves it first.
 */
export function createVisibility(native: NativeWindow, platform: NodeJS.Platform) {
  let leavingFullScreen = false
  let hidesAfterwards = false
  let isShown = false
  native.on('leave-full-screen', () => {
    leavingFullScreen = false
    if (hidesAfterwards) native.hide()
    hidesAfterwards = false
  })

  return {
    isVisible: () => native.isVisible() && !hidesAfterwards,
    show(): void {
      hidesAfterwards = false
      isShown = true
      native.show()
    },
    hide(): void {
      // For a modal window, macOS would end a sheet that never was one.
      if (!isShown) return
      isShown = false
      if (platform !== 'darwin' || !(leavingFullScreen || native.isFullScreen())) return native.hide()
      hidesAfterwards = true
      if (!leavingFullScreen) native.setFullScreen(false)
      leavingFullScreen = true
    },
  }
}
