/*
 * Unpacks a zip archive into a folder by starting a system program: unzip outside Windows, tar.exe
 * on Windows with Expand-Archive as the second attempt. A failure of the last attempt, or of
 * creating the folder, rejects with one message for the user and the original error as its cause.
 */
import { mkdir } from 'node:fs/promises'
import type { SystemPlatform } from '@/common/bridge'
import type { ProcessRunner } from '../../host'
import { powerShellLiteral } from '../../quoting'
import { runTool } from '../run-tool'

const LIMITS = { timeoutMs: 600_000, maxOutputBytes: 64 * 1024 * 1024 }

/** Unpacks with the system's own tools, whose output is for the log. */
export const extractZip = (...args: Parameters<typeof runUnpacker>) =>
  runUnpacker(...args).catch((cause) => {
    throw new Error('无法解压后端组件，请检查磁盘空间后重试', { cause })
  })

async function runUnpacker(
  processes: ProcessRunner,
  platform: SystemPlatform,
  zip: string,
  target: string,
): Promise<void> {
  // tar -C changes into the folder and fails if it is missing.
  await mkdir(target, { recursive: true })
  if (platform !== 'win32') {
    // -o overwrites without asking, since a prompt would have nobody to answer it.
    await runTool(processes, 'unzip', ['-o', '-q', zip, '-d', target], LIMITS)
    return
  }
  try {
    await runTool(processes, 'tar.exe', ['-xf', zip, '-C', target], LIMITS)
  } catch (error) {
    console.warn('[extractZip] tar.exe 失败，回退 Expand-Archive:', error)
    const script = [
      "$ProgressPreference = 'SilentlyContinue'",
      `Expand-Archive -LiteralPath ${powerShellLiteral(zip)} -DestinationPath ${powerShellLiteral(target)} -Force`,
    ].join('; ')
    const args = ['-NoProfile', '-NonInteractive', '-ExecutionPolicy', 'Bypass', '-Command', script]
    await runTool(processes, 'powershell.exe', args, LIMITS)
  }
}
