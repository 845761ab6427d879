import { rm } from 'node:fs/promises'
import { join, resolve } from 'node:path'
import { appId } from '@/electron-builder.json'
import { runTool } from '../../backend/run-tool'
import type { Host } from '../../host'
import { removeBundles } from '../../updates/client/mac-bundle'

export const INSTALLED_BUNDLE = '/Applications/Corvane.app'
export const AGENT_LABEL = 'client_corvane_1.0.cleanup'

/** Below the home folder. "resources/mac/Uninstall Corvane.command" deletes the same list. */
const MAC_RESIDUE_PATHS = [
  'Library/Application Support/Corvane',
  'Library/Logs/Corvane',
  'Library/Caches/Corvane',
  // macOS names these after the bundle id: that of earlier clients, and the current one.
  ...['client_corvane_1.0', appId].flatMap((id) => [
    `Library/Preferences/${id}.plist`,
    `Library/Saved Application State/${id}.savedState`,
    `Library/Caches/${id}`,
  ]),
]

export const residuePaths = ({ shell }: Host) => MAC_RESIDUE_PATHS.map((path) => join(shell.app.path('home'), path))
export const agentFile = ({ shell }: Host) => join(shell.app.path('home'), `Library/LaunchAgents/${AGENT_LABEL}.plist`)
export const userDomain = () => `gui/${process.getuid?.()}`

/** The executable is in the bundle's "Contents/MacOS". */
export const runningBundle = ({ shell }: Host) => resolve(shell.app.executablePath, '../../..')

/** Failures are ignored: usually they only mean that the agent is not loaded, or is loaded already. */
export async function launchctl({ processes }: Host, ...args: string[]): Promise<void> {
  await runTool(processes, 'launchctl', args).catch(() => undefined)
}

export async function cleanupMacResidue(host: Host): Promise<void> {
  for (const path of residuePaths(host)) {
    // An update that failed has left a bundle among the caches.
    await removeBundles(host.processes, path).catch((error) => console.error('[Mac 清理] 失败:', path, error))
  }
  // A development run has a home folder of its own, but would share the agent with an installed client.
  if (host.shell.app.packaged) await launchctl(host, 'bootout', `${userDomain()}/${AGENT_LABEL}`)
  await rm(agentFile(host), { force: true }).catch((error) => console.error('[Mac 清理] LaunchAgent 卸载失败:', error))
}
