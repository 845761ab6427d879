/*
 * Builds the object through which the setup page talks to the setup program: methods become calls
 * on named channels, and progress comes back through a subscription.
 */
import type { ProgressReport, SystemPlatform } from '@/common/bridge'
import type { SetupApi, SetupChannels } from '@/common/setup-bridge'
import type { BridgeTransport } from '../bridge/desktop-api'

export function createSetupApi(
  transport: BridgeTransport<keyof SetupChannels>,
  { platform }: { platform: SystemPlatform },
): SetupApi {
  // Promise<never> fits the result type of each method, so SetupApi alone states what a channel
  // returns; nothing checks it at run time.
  const call =
    (channel: keyof SetupChannels) =>
    (...args: unknown[]) =>
      transport.invoke(channel, ...args) as Promise<never>
  return {
    platform,
    getDefaultInstallDir: call('get-default-install-dir'),
    selectInstallDir: call('select-install-dir'),
    minimizeWindow: call('minimize-window'),
    closeWindow: call('close-window'),
    startInstall: call('start-install'),
    launchMainApp: call('launch-main-app'),
    // Passes on what subscribe returns.
    onInstallProgress: (listener) =>
      transport.subscribe('install-progress', (report) => listener(report as ProgressReport)),
    // Without this signal the install starts after a timeout.
    notifyProgressReady: () => void transport.invoke('setup-progress-ready').catch(() => undefined),
  }
}
