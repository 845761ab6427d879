/*
 * Builds the object through which a page calls the main process and hears its events, over a
 * transport that the desktop adapter supplies. A plain call passes its arguments to one channel
 * and returns the transport's promise; a plain subscription returns the function that removes the
 * listener. Title bar updates give the page no result. Job events and close listeners keep state
 * inside the API object, so subscribing and removing must go through the same one.
 */
import type { DesktopApi, EventChannel, InvokeChannel, SystemPlatform } from '@/common/bridge'

/** How a page reaches the main process; each desktop adapter supplies its own. */
export interface BridgeTransport<Channel extends string = InvokeChannel> {
  /**
   * The result is `unknown` because it depends on the channel; `createDesktopApi` gives it the
   * type that the page sees.
   */
  invoke(channel: Channel, ...args: unknown[]): Promise<unknown>
  /** Returns a function that removes the listener. */
  subscribe(channel: EventChannel, listener: (payload: unknown) => void): () => void
}

/** Builds a page's `desktopApi`; the client and the setup program each have their own. */
export type BridgeFactory = (
  transport: BridgeTransport<string>,
  facts: { platform: SystemPlatform; isDev: boolean },
) => object

/**
 * Has to run before the jobs start to report: the channels of `subscribeLate` are listened to from
 * here on, and an earlier event is not caught.
 */
export function createDesktopApi(
  transport: BridgeTransport,
  facts: { platform: SystemPlatform; isDev: boolean },
): DesktopApi {
  // `Promise<never>` fits whatever result `DesktopApi` declares, so the compiler does not notice
  // when a method is given the wrong channel. Check the pairs below by hand when changing them.
  const call =
    (channel: InvokeChannel) =>
    (...args: unknown[]) =>
      transport.invoke(channel, ...args) as Promise<never>
  // `never` lets one function serve listeners of every payload type. The payload itself is not
  // checked.
  const subscribe = (channel: EventChannel) => (listener: (payload: never) => void) =>
    transport.subscribe(channel, listener as (payload: unknown) => void)
  // macOS colours its own window buttons.
  const updateTitleBar = (channel: InvokeChannel, ...args: unknown[]) => {
    // The page gets no promise back, so a failure has to be caught here or it would be an
    // unhandled rejection.
    if (facts.platform !== 'darwin') transport.invoke(channel, ...args).catch(() => undefined)
  }
  // These jobs may report before their page subscribes: the last event is replayed to the first listener.
  const subscribeLate = (channel: EventChannel) => {
    // Wrapped in an object, so that an event whose payload is undefined still counts as one.
    let early: { payload: unknown } | undefined
    // Each event replaces the one before: after progress of 10 and then 50, the first listener is
    // given 50 alone.
    const stop = transport.subscribe(channel, (payload) => (early = { payload }))
    return (listener: (payload: never) => void) => {
      // Stops the collecting before the listener takes over. Otherwise `early` would fill again
      // with events already heard, and the next listener would get an old one. Later calls find it
      // stopped and empty and simply subscribe.
      stop()
      // The replay runs before the page has the function that removes its listener, so a listener
      // must not rely on having it in its first call.
      if (early) listener(early.payload as never)
      // Cleared so that a page that subscribes again is not told twice of the same end.
      early = undefined
      return transport.subscribe(channel, listener as (payload: unknown) => void)
    }
  }
  // Leads from a page's listener to the function that removes it, as the page takes a close
  // listener back by naming the listener itself.
  const closeListeners = new Map<() => void, () => void>()

  return {
    ...facts,
    getAppInfo: call('get-app-info'),
    openExternalUrl: call('open-external-url'),
    showNotification: call('show-notification'),
    exitApp: call('exit-app'),
    relaunchApp: call('relaunch-app'),
    closeWindow: call('close-window'),
    closeMainWindow: call('close-main-window'),
    minimizeWindow: call('minimize-window'),
    getWindowDisplayState: call('get-window-display-state'),
    sendCloseAction: call('window-close-action'),
    updateDialogState: (open, id) => updateTitleBar('update-dialog-state', open, id),
    setTitleBarTheme: (theme) => updateTitleBar('set-title-bar-theme', theme),

    launchApp: call('launch-app'),
    retryDownload: call('retry-download'),
    loginSuccess: call('login-success'),
    logout: call('logout'),
    setLoginWindowMode: call('set-login-window-mode'),
    continueStartupUpdate: call('continue-startup-update'),

    getPendingUpdate: call('get-pending-update'),
    getVersionUpdateState: call('get-version-update-state'),
    openUpdateDialog: call('open-update-dialog'),
    showUpdateFromMain: call('show-update-from-main'),
    continueRunningUpdate: call('continue-running-update'),
    updateBackend: call('update-backend'),
    downloadClientUpdate: call('download-client-update'),

    getRiskDisclosure: call('risk-disclosure:get'),
    setRiskDisclosure: call('risk-disclosure:set'),
    getSavedCredentials: call('credentials:get'),
    setSavedCredentials: call('credentials:set'),
    clearSavedCredentials: call('credentials:clear'),
    getAuthToken: call('auth-token:get'),
    setAuthToken: call('auth-token:set'),
    clearAuthToken: call('auth-token:clear'),
    getClosePref: call('close-pref:get'),
    setClosePref: call('close-pref:set'),
    clearClosePref: call('close-pref:clear'),

    sendBackendCommand: call('send-backend-command'),

    sendAgentMessage: call('send-agent-message'),
    readAgentReply: call('read-agent-reply'),
    stopAgentReply: call('stop-agent-reply'),

    saveReportFile: call('save-report-file'),
    saveYuneDownload: call('save-yune-download'),

    getLiveCliGuide: call('live-cli:guide'),
    readLiveCli: call('live-cli:read'),
    reconcileLiveCli: call('live-cli:reconcile'),

    startUninstall: call('start-uninstall'),
    confirmUninstall: call('confirm-uninstall'),
    cancelUninstall: call('cancel-uninstall'),

    onWindowDisplayStateChange: subscribe('window-display-state-change'),
    onWindowShown: subscribe('window-shown'),
    // Returns nothing, unlike the other subscriptions. The listener is called without the event's
    // payload.
    onBeforeWindowClose(listener) {
      closeListeners.set(
        listener,
        transport.subscribe('cleanup-before-close', () => listener()),
      )
    },
    // Needs the very function that was registered; an equal-looking new one is not found, and
    // nothing happens.
    removeBeforeWindowCloseListener(listener) {
      closeListeners.get(listener)?.()
      closeListeners.delete(listener)
    },
    onRequestCloseAction: subscribe('request-close-action'),
    onDownloadProgress: subscribeLate('download-progress'),
    onDownloadDone: subscribeLate('download-done'),
    onUpdateBackendProgress: subscribe('update-backend-progress'),
    onClientUpdateProgress: subscribe('client-update-progress'),
    onVersionUpdateState: subscribe('version-update-state'),
    onBackendGone: subscribe('backend-gone'),
    onUninstallProgress: subscribeLate('uninstall-progress'),
  }
}
