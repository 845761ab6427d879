/*
 * Keeps the theme and the ids of the open dialogs in a closure and derives the window buttons'
 * colours from both. Each setter changes that state first and then pushes the result to the main
 * window. `overlay` computes the same value on demand, so it agrees with the last push.
 */
import type { TitleBarOverlay } from '../desktop/shell'
import type { Host } from '../host'

const OVERLAY_HEIGHT = 49

/** Colours of the window buttons over the main window's header: they follow the theme and the open dialogs. */
export interface TitleBar {
  overlay(): TitleBarOverlay
  setTheme(theme: unknown): void
  setDialogOpen(open: boolean, id: unknown): void
  forgetDialogs(): void
}

export function createTitleBar({ shell, state }: Host): TitleBar {
  let theme: 'dark' | 'light' = 'dark'
  const dialogs = new Set<string>()

  const overlay = () => ({ ...titleBarOverlayColors(theme, dialogs), height: OVERLAY_HEIGHT })

  function syncTitleBarOverlay(): void {
    const window = state.mainWindow
    // Electron has no overlay to set on macOS. A change made without a window is still kept and
    // shows in the next `overlay()`.
    if (shell.platform === 'darwin' || !window || window.isDestroyed()) return
    try {
      window.setTitleBarOverlay(overlay())
    } catch (error) {
      console.warn('[标题栏] 配色同步失败，保留当前窗口外观', error)
    }
  }

  return {
    overlay,
    setTheme(asked) {
      theme = asked === 'light' ? 'light' : 'dark'
      syncTitleBarOverlay()
    },
    setDialogOpen(open, id) {
      // An id that is no string, or only blanks, counts as `legacy`: 7 and "  " both do, while " a
      // " becomes "a".
      const dialog = (typeof id === 'string' && id.trim()) || 'legacy'
      if (open) dialogs.add(dialog)
      else dialogs.delete(dialog)
      syncTitleBarOverlay()
    },
    forgetDialogs() {
      dialogs.clear()
      syncTitleBarOverlay()
    },
  }
}

/** The research side dims the whole window behind its dialogs, the trading side only its page. */
export function titleBarOverlayColors(
  theme: 'dark' | 'light',
  dialogs: ReadonlySet<string>,
): Pick<TitleBarOverlay, 'color' | 'symbolColor'> {
  return { color: '#00000000', symbolColor: symbolColor(theme, dialogs) }
}

function symbolColor(theme: 'dark' | 'light', dialogs: ReadonlySet<string>): string {
  const isDimmed = dialogs.size > 0
  if (theme === 'dark') return isDimmed ? '#808080' : '#ffffff'
  // Comes before the dimmed case, so one `yune` dialog decides for all: `legacy` with `yune-embed`
  // gives white, `legacy` alone #1b1c1e.
  if ([...dialogs].some((id) => id.startsWith('yune'))) return '#ffffff'
  return isDimmed ? '#1b1c1e' : '#1a1a1a'
}
