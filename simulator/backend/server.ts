/*
 * Starts the simulated trading backend and keeps its world running and saved. One world object is
 * handed to the route modules, so requests and the timers work on the same state. Startup opens
 * the database, builds the service, brings an old world up to the current day and only then
 * listens. Building the service is separate from starting it, so it can also run without a port or
 * timers, as the test helper does.
 */
import { mkdirSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import type { FastifyInstance } from 'fastify'
import type { Ports } from '@/common/ports'
import { createService, listen } from '../service'
import { openWorld } from './demo/demo'
import { handleErrors, ok } from './responses'
import { accountingRoutes } from './routes/accounting'
import { accountRoutes } from './routes/accounts'
import { agentChatRoutes } from './routes/agent-chats'
import { cliRoutes } from './routes/cli'
import { clientRoutes } from './routes/client'
import { controlRoutes } from './routes/control'
import { hierarchyRoutes } from './routes/hierarchy'
import { nettingRoutes } from './routes/netting'
import { reportRoutes } from './routes/reports'
import { researchVersionRoutes } from './routes/research-versions'
import { reviewRoutes } from './routes/review/routes'
import { riskRoutes } from './routes/risk'
import { signalMonitorRoutes } from './routes/signal-monitor'
import { strategyRoutes } from './routes/strategies'
import { activityRoutes } from './routes/units/activity'
import { unitCommandRoutes } from './routes/units/commands'
import { unitOverviewRoutes } from './routes/units/overview'
import { positionRoutes } from './routes/units/positions'
import { tick } from './world/tick'
import { dayText } from './world/time'
import type { World } from './world/world'

/**
 * Changes made by ticks alone are saved at this interval, so a sudden kill loses about ten seconds
 * of them at most.
 */
const SAVE_EVERY_MS = 10_000

export interface BackendOptions {
  ports: Ports
  /** Holds "velko_trading.db" and the version marker. */
  folder: string
}

export interface RunningBackend {
  version: string
  /** Saves the state before it exits. */
  close(): Promise<void>
}

export async function startBackend({ ports, folder }: BackendOptions): Promise<RunningBackend> {
  // The folder must exist before the database in it is opened. With recursive set, an existing
  // folder is not an error.
  mkdirSync(folder, { recursive: true })
  const version = readVersion(folder)
  const world = openWorld(join(folder, 'velko_trading.db'))
  const service = await createBackendService(world, version, ports)
  // Tells a start whether the backend on this port is its own.
  service.get('/simulator/folder', async () => ok(folder))
  // A saved world may be from an earlier day.
  if (dayText(world.now()) !== world.state.day) tick(world)
  // Listening comes after the catch-up tick, so the first client does not see the earlier day.
  await listen(service, ports.backend)
  // If listening fails, the start rejects before this save and before any timer exists.
  world.save()

  // One tick a second matches the test clock, which also advances 1000 ms for each tick.
  const timers = [setInterval(() => tick(world), 1000), setInterval(() => world.save(), SAVE_EVERY_MS)]
  return {
    version,
    // The order matters: timers stop first so that no tick runs during shutdown, and the save
    // comes last so that it includes what requests changed while the service was closing.
    async close() {
      timers.forEach((timer) => clearInterval(timer))
      await service.close()
      world.save()
    },
  }
}

/**
 * Registers the routes on a new service without listening. The caller owns the world and must
 * close the service.
 */
export async function createBackendService(world: World, version: string, ports: Ports): Promise<FastifyInstance> {
  const service = await createService()
  handleErrors(service)
  clientRoutes(service, world, version, ports)
  accountRoutes(service, world)
  hierarchyRoutes(service, world)
  strategyRoutes(service, world)
  researchVersionRoutes(service, world, ports.site)
  reportRoutes(service, world)
  agentChatRoutes(service, world)
  unitOverviewRoutes(service, world)
  positionRoutes(service, world)
  activityRoutes(service, world)
  unitCommandRoutes(service, world)
  signalMonitorRoutes(service, world)
  riskRoutes(service, world)
  nettingRoutes(service, world)
  accountingRoutes(service, world)
  reviewRoutes(service, world)
  cliRoutes(service, world)
  controlRoutes(service, world)
  // The client may kill this program at any time, so a write is saved before its response is sent.
  service.addHook('onSend', async ({ method }) => {
    // Methods that only read skip the save. Other methods save whatever the outcome, so a refused
    // write is saved too. The hook returns nothing, which leaves the response body as it was.
    if (!['GET', 'HEAD', 'OPTIONS'].includes(method)) world.save()
  })
  return service
}

/**
 * Surrounding whitespace is trimmed, so a trailing newline in the marker does no harm. Any read
 * error, not just an absent file, gives the default.
 */
function readVersion(folder: string): string {
  try {
    return readFileSync(join(folder, '.version'), 'utf8').trim()
  } catch {
    // Started outside an installed package, as in tests.
    return '1.0.0'
  }
}
