import { readFileSync } from 'node:fs'
import { join } from 'node:path'
import type { Ports } from '@/common/ports'
import { createService, listen } from '../service'

export interface BackendOptions {
  ports: Ports
  /** Where "velko_trading.db" and the version marker lie. */
  folder: string
}

export interface RunningBackend {
  version: string
  /** Saves the state before it ends. */
  close(): Promise<void>
}

export async function startBackend({ ports, folder }: BackendOptions): Promise<RunningBackend> {
  const version = readVersion(folder)
  const service = await createService()
  service.get('/api/v1/health', async () => ({ code: 0, message: 'ok', data: { version } }))
  await listen(service, ports.backend)
  return { version, close: () => service.close() }
}

function readVersion(folder: string): string {
  try {
    return readFileSync(join(folder, '.version'), 'utf8').trim()
  } catch {
    // Started outside an installed package, as in tests.
    return '1.0.0'
  }
}
