import type { BrowserWindowConstructorOptions } from 'electron'
import type { WindowOptions } from '../shell'
import { FACTS } from './channels'

export interface PageFacts {
  /** Path of the bridge script. */
  preload: string
  isDev: boolean
}

const FRAMES: Record<WindowOptions['frame'], BrowserWindowConstructorOptions> = {
  frameless: { frame: false },
  overlay: { titleBarStyle: 'hidden' },
  inset: { titleBarStyle: 'hiddenInset' },
}

export function constructorOptions(
  options: WindowOptions,
  { preload, isDev }: PageFacts,
): BrowserWindowConstructorOptions {
  const { width, height, title, icon, minimum, resizable, centered, backgroundColor, alwaysOnTop } = options
  return withoutUndefined({
    width,
    height,
    show: false,
    title,
    icon: icon && readableIcon(icon),
    minWidth: minimum?.width,
    minHeight: minimum?.height,
    resizable,
    center: centered,
    backgroundColor,
    alwaysOnTop,
    ...FRAMES[options.frame],
    titleBarOverlay: options.overlay,
    trafficLightPosition: options.buttonsAt,
    ...(options.vibrancy && { vibrancy: 'under-window', visualEffectState: 'active' }),
    webPreferences: {
      contextIsolation: true,
      sandbox: true,
      nodeIntegration: false,
      ...(options.unthrottled && { backgroundThrottling: false }),
      ...(options.fixedZoom && { zoomFactor: 1 }),
      ...(options.bridge && { preload, additionalArguments: [`${FACTS}${JSON.stringify({ isDev })}`] }),
    },
  })
}

/** On Linux Electron reads no Windows icon, and shows nothing in its place. The client has each as a picture too. */
export function readableIcon(path: string): string {
  return process.platform === 'linux' ? path.replace(/\.ico$/, '.png') : path
}

/** Electron reads a key that is present but undefined as false, not as its default. */
function withoutUndefined(options: BrowserWindowConstructorOptions): BrowserWindowConstructorOptions {
  return Object.fromEntries(Object.entries(options).filter(([, value]) => value !== undefined))
}
