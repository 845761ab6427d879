/*
 * Starts the real client code in a test, with the desktop, processes, port check, fetch and timers
 * replaced. The fakes agree because they share one record: start and stop commands move
 * backend.readyAt, and the port, the process list and fetch are answered from it. Files are still
 * written to disk under the backend root. Call `end` afterwards to restore timers and globals.
 */
import { mkdirSync, writeFileSync } from 'node:fs'
import { dirname, join } from 'node:path'
import { vi } from 'vitest'
import { settingsFrom } from '@/common/settings'
import { executableIn, getBackendRoot } from '../backend/layout'
import { systemClock } from '../clock'
import { FakeShell, type FakeShellOptions } from '../desktop/testing/fake-shell'
import type { ProcessRunner } from '../host'
import { startClient } from '../main'

/**
 * Vitest moves vi.mock above the imports, so the object its factory uses must be hoisted as well.
 * Each fakeClient call replaces isTaken, so the newest client decides.
 */
const port = vi.hoisted(() => ({ isTaken: (): boolean => false }))
vi.mock(import('../backend/health'), async (original) => ({
  ...(await original()),
  isPortTaken: async () => port.isTaken(),
}))

export interface FakeClientOptions extends FakeShellOptions {
  env?: Record<string, string>
  installed?: boolean
  /** How long the backend takes until it responds. */
  backendStartMs?: number
}

/** The whole main process on a desktop in memory, with a fake backend, on fake time. */
export function fakeClient({ env = {}, installed = true, backendStartMs = 500, ...options }: FakeClientOptions = {}) {
  // Promises and setImmediate are not on the list and stay real.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout', 'setInterval', 'clearInterval', 'Date'] })
  const shell = new FakeShell(options)
  const root = getBackendRoot(shell)
  const executable = executableIn(root, shell.platform)

  // readyAt holds the whole state: Infinity means stopped, a future time starting, a past one
  // responding. Started at 1,000 with startMs 500, the backend is listed as a process at once but
  // takes the port at 1,500.
  const backend = { startMs: backendStartMs, readyAt: Infinity, starts: 0, stops: 0 }
  /** Another user's backend holds the port, and responds. */
  let otherRuns = false
  port.isTaken = () => otherRuns || Date.now() >= backend.readyAt
  const processes: ProcessRunner = {
    isRunning: () => backend.readyAt < Infinity,
    start(command, args) {
      const line = [command, ...args].join(' ')
      // Tested before the start commands, because a stop command that names launcher.exe would
      // match that pattern too.
      if (/taskkill|stop\.sh|pkill/.test(line)) {
        backend.stops++
        backend.readyAt = Infinity
      } else if (/launcher\.exe|start\.sh/.test(line) || command === executable) {
        backend.starts++
        backend.readyAt = Date.now() + backend.startMs
      }
      // With another user's backend on the port, lsof lists nothing although the port is taken.
      const isListed = command === 'lsof' ? !otherRuns : /tasklist|pgrep/.test(command)
      const output = isListed && backend.readyAt < Infinity ? '"velko_trading.exe" 42' : ''
      return { pid: 42, ended: Promise.resolve({ code: 0, signal: null, output }) }
    },
  }
  vi.stubGlobal('fetch', async () => {
    // Node's fetch also rejects with a TypeError when it cannot connect.
    if (!port.isTaken()) throw new TypeError('fetch failed')
    return Response.json({ code: 0, data: null })
  })

  return {
    shell,
    backend,
    setOtherUser: (runs: boolean) => (otherRuns = runs),
    installBackend() {
      mkdirSync(dirname(executable), { recursive: true })
      writeFileSync(executable, '')
      writeFileSync(join(root, '.version'), '1.0.0')
    },
    /** Returns at once; time passes through `wait`. */
    start() {
      // Needs `this`, so call start on the returned object rather than destructuring it.
      if (installed) this.installBackend()
      return startClient({
        shell,
        settings: settingsFrom({}),
        buildInfo: { buildId: '2026-01-01 00:00:00', updatesEnabled: true },
        env,
        clock: systemClock,
        processes,
      })
    },
    wait: (milliseconds: number) => vi.advanceTimersByTimeAsync(milliseconds),
    end() {
      vi.useRealTimers()
      vi.unstubAllGlobals()
    },
  }
}
