import { isPortTaken } from '../backend/health'
import { findWindowsListeners } from '../backend/port-owner'
import { runQuery } from '../backend/process-state'
import type { Host } from '../host'

const TEST_MS = 1000
/** Windows may name nobody, or a program that has ended: then it is not asked every second. */
const RETRY_MS = 60_000
const SERVICES = '0'

/**
 * Tells whether another person's program listens on the agent service's port. The service may run as the system, whose
 * processes only an administrator can tell from a stranger's. But Windows also names a process's session: that of the
 * services, or that of a person at the computer. Found out in advance, so that no message waits for it.
 */
export function watchAgentPort(host: Host): () => boolean {
  const { shell, settings, state, clock, processes } = host
  const port = settings.ports.agent
  let listeners: string[] = []
  let strangers: string[] = []

  async function watch(): Promise<void> {
    while (!state.isQuitting) {
      await clock.sleep(TEST_MS)
      if (listeners.some(processes.isRunning) || !(await isPortTaken(host, port))) continue
      const found = await findWindowsListeners(host, port)
      const [own, ...sessions] = await Promise.all([String(process.pid), ...found].map((id) => sessionOf(host, id)))
      strangers = found.filter((_id, at) => own && sessions[at] && ![own, SERVICES].includes(sessions[at]))
      listeners = found
      if (!found.some(processes.isRunning)) await clock.sleep(RETRY_MS)
    }
  }
  if (shell.platform === 'win32') void watch()

  return () => strangers.some(processes.isRunning)
}

async function sessionOf(host: Host, id: string): Promise<string | undefined> {
  const end = await runQuery(host, 'tasklist', ['/FI', `PID eq ${id}`, '/FO', 'CSV', '/NH'])
  // "node.exe","4711","Console","1","50,000 K"
  return end?.output.match(new RegExp(`","${id}","[^"]*","(\\d+)"`))?.[1]
}
