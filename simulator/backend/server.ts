import { mkdirSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import type { FastifyInstance } from 'fastify'
import type { Ports } from '@/common/ports'
import { createService, listen } from '../service'
import { answerRefusals } from './responses'
import { accountRoutes } from './routes/accounts'
import { cliRoutes } from './routes/cli'
import { clientRoutes } from './routes/client'
import { controlRoutes } from './routes/control'
import { hierarchyRoutes } from './routes/hierarchy'
import { reportRoutes } from './routes/reports'
import { strategyRoutes } from './routes/strategies'
import { advance } from './world/course'
import { World } from './world/world'

const SAVE_EVERY_MS = 10_000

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
  mkdirSync(folder, { recursive: true })
  const version = readVersion(folder)
  const world = new World(join(folder, 'velko_trading.db'))
  const service = await createBackendService(world, version, ports)
  await listen(service, ports.backend)
  world.save()

  const timers = [setInterval(() => advance(world), 1000), setInterval(() => world.save(), SAVE_EVERY_MS)]
  return {
    version,
    async close() {
      timers.forEach((timer) => clearInterval(timer))
      await service.close()
      world.save()
    },
  }
}

export async function createBackendService(world: World, version: string, ports: Ports): Promise<FastifyInstance> {
  const service = await createService()
  answerRefusals(service)
  clientRoutes(service, world, version, ports)
  accountRoutes(service, world)
  hierarchyRoutes(service, world)
  strategyRoutes(service, world)
  reportRoutes(service, world)
  cliRoutes(service, world)
  controlRoutes(service, world)
  // The client may end this program without a word at any time: what a user changed is on disk before he reads of it.
  service.addHook('onSend', async ({ method }) => {
    if (!['GET', 'HEAD', 'OPTIONS'].includes(method)) world.save()
  })
  return service
}

function readVersion(folder: string): string {
  try {
    return readFileSync(join(folder, '.version'), 'utf8').trim()
  } catch {
    // Started outside an installed package, as in tests.
    return '1.0.0'
  }
}
