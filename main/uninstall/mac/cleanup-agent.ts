/*
 * Writes a launchd job holding a bash script and loads it for the current user. The script has to
 * work without the client, so paths, inode and process pattern are baked into its text when it is
 * built. launchd runs it when the installed bundle's path changes, and it deletes data after
 * finding that very bundle in the Trash.
 */
import { mkdirSync, statSync, writeFileSync } from 'node:fs'
import { dirname, join } from 'node:path'
import { escapeHtml as escapeXml } from '@/common/html'
import { executableIn, getBackendRoot } from '../../backend/layout'
import { commandLinePattern } from '../../backend/process-state'
import type { Host } from '../../host'
import { shellLiteral } from '../../quoting'
import { AGENT_LABEL, agentFile, INSTALLED_BUNDLE, launchctl, residuePaths, runningBundle, userDomain } from './residue'

/** Installs the LaunchAgent that cleans up when the application is trashed while it is not running. */
export async function installMacCleanupAgent(host: Host): Promise<void> {
  const { shell } = host
  // For a client in another folder the watched path is always missing, which must not look like an uninstall.
  if (shell.platform !== 'darwin' || !shell.app.packaged || runningBundle(host) !== INSTALLED_BUNDLE) return
  const file = agentFile(host)
  try {
    mkdirSync(dirname(file), { recursive: true })
    writeFileSync(file, agentPlist(buildCleanupAgentScript(host, INSTALLED_BUNDLE)))
    // launchd refuses a label that is already loaded, so the old job goes first and the new script
    // takes effect. On a first install this fails, which launchctl ignores.
    await launchctl(host, 'bootout', `${userDomain()}/${AGENT_LABEL}`)
    await launchctl(host, 'bootstrap', userDomain(), file)
    console.log('[Mac 清理代理] LaunchAgent 已安装:', file)
  } catch (error) {
    console.error('[Mac 清理代理] 安装失败:', error)
  }
}

/** The inode identifies this very bundle: an older copy in the Trash must not trigger the cleanup. */
export function buildCleanupAgentScript(host: Host, bundle: string): string {
  const { shell } = host
  const home = shell.app.path('home')
  const backend = commandLinePattern(executableIn(getBackendRoot(shell), 'darwin'))
  const log = join(home, 'Library/Logs/Corvane/cleanup-agent.log')
  // The second check after five seconds spares a bundle that is missing just briefly, as while
  // being replaced. The pattern ends in a space so that inode 123 does not match 1234. The bundle
  // must exist when the script is built, or statSync throws. Bootout comes last because it ends
  // the job that is running the script.
  return `APP=${shellLiteral(bundle)}
TRASH=${shellLiteral(join(home, '.Trash'))}
[ -e "$APP" ] && exit 0
sleep 5
[ -e "$APP" ] && exit 0
# macOS may forbid listing the Trash, so the usual name is tried on its own.
if ! ls -di "$TRASH/Corvane.app" "$TRASH"/Corvane*.app 2>/dev/null | grep -q '^ *${statSync(bundle, { bigint: true }).ino} '; then
  mkdir -p ${shellLiteral(dirname(log))}
  echo "$(date) $APP is missing but not in the Trash; nothing was deleted" >>${shellLiteral(log)}
  exit 0
fi
pkill -f ${shellLiteral(backend)}
rm -rf ${[...residuePaths(host), agentFile(host)].map(shellLiteral).join(' ')}
launchctl bootout ${userDomain()}/${AGENT_LABEL}
`
}

/**
 * The script contains "&&" and ">>", so it must be escaped to keep the XML valid. RunAtLoad also
 * runs it when the agent is loaded at login, which covers a bundle trashed while the agent was not
 * loaded.
 */
function agentPlist(script: string): string {
  return `<?xml version="1.0" encoding="UTF-8"?>
<!DOCTYPE plist PUBLIC "-//Apple//DTD PLIST 1.0//EN" "http://www.apple.com/DTDs/PropertyList-1.0.dtd">
<plist version="1.0">
<dict>
  <key>Label</key><string>${AGENT_LABEL}</string>
  <key>ProgramArguments</key>
  <array><string>/bin/bash</string><string>-c</string><string>${escapeXml(script)}</string></array>
  <key>RunAtLoad</key><true/>
  <key>WatchPaths</key><array><string>${INSTALLED_BUNDLE}</string></array>
  <key>ThrottleInterval</key><integer>1</integer>
</dict>
</plist>
`
}
