/*
 * Builds the host that unit tests pass to main-process code, and holds small helpers for fake time
 * and files. Unlike fakeClient, it does not start the client.
 */
import { mkdirSync, writeFileSync } from 'node:fs'
import { dirname } from 'node:path'
import { onTestFinished, vi } from 'vitest'
import { settingsFrom } from '@/common/settings'
import { fakeProcesses } from '../backend/testing/fake-processes'
import { systemClock } from '../clock'
import { FakeShell, type FakeShellOptions } from '../desktop/testing/fake-shell'
import { createHost, type HostDependencies } from '../host'

/** A host on a desktop in memory, with a silent console. */
export function fakeHost(options: FakeShellOptions = {}, overrides: Partial<HostDependencies> = {}) {
  for (const method of ['log', 'warn', 'error'] as const) vi.spyOn(console, method).mockImplementation(() => undefined)
  const shell = new FakeShell(options)
  // The overrides are spread last, so a test can replace any dependency, for instance the process
  // runner whose calls it wants to inspect.
  const host = createHost({
    shell,
    settings: settingsFrom({}),
    buildInfo: { buildId: '2026-01-01 00:00:00', updatesEnabled: true },
    env: {},
    clock: systemClock,
    processes: fakeProcesses().runner,
    ...overrides,
  })
  return { host, shell }
}

/** Fakes the timers for the current test; returns the function that lets time pass. */
export function useFakeTime(): (milliseconds: number) => Promise<unknown> {
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout', 'setInterval', 'clearInterval', 'Date'] })
  // Restores real timers even when the test fails; it requires that useFakeTime is called while a
  // test is running.
  onTestFinished(() => void vi.useRealTimers())
  return (milliseconds) => vi.advanceTimersByTimeAsync(milliseconds)
}

export function writeFile(path: string, content: string | Uint8Array = ''): void {
  mkdirSync(dirname(path), { recursive: true })
  // The execute bit lets the stubs written by runWithStubs run as commands. The mode applies when
  // the file is created, not when it is overwritten.
  writeFileSync(path, content, { mode: 0o755 })
}
