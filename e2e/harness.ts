import { mkdtempSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { portsFrom, type ServiceName } from '@/common/ports'
import { freePorts } from '@/tools/free-ports.js'
import { startSimulated } from '@/tools/services.js'
import { buildFolder } from './build'
import { JourneyClient } from './client'
import { installBackend, saveLogin } from './prepared-home'

export interface LaunchOptions {
  /** The backend is installed before the first start. */
  installed?: boolean
  /** A login is saved and the backend installed: the client opens with its main window. */
  loggedIn?: boolean
  /** Runs the build of the overseas edition, whose research languages are English and Traditional Chinese. */
  edition?: 'zwk'
  env?: Record<string, string>
  args?: string[]
}

/** The demo's signals, orders and risk events are today's, and would vanish under a client that ran over midnight. */
function keepAwayFromMidnight(): void {
  const now = new Date()
  if (now.getHours() !== 23 && now.getHours() !== 0) return
  const isNearShanghai = Math.abs(now.getTimezoneOffset() + 8 * 60) < 3 * 60
  process.env.TZ = isNearShanghai ? 'UTC' : 'Asia/Shanghai'
}

/** Starts the real client with its own simulator, ports and home folder. */
export async function launchClient({ installed, loggedIn, edition, env: extra, args = [] }: LaunchOptions = {}) {
  keepAwayFromMidnight()
  const home = mkdtempSync(join(tmpdir(), 'corvane-journey-'))
  const env = {
    ...process.env,
    ...(await freePorts()),
    CORVANE_HOME: home,
    CORVANE_HEADLESS: '1',
    // The client has it from its build, the simulated backend from here.
    YUNE_EDITION: edition ?? '',
    ...extra,
  }
  const services = Object.fromEntries(
    Object.entries(portsFrom(env)).map(([name, port]) => [name, `http://127.0.0.1:${port}`]),
  ) as Record<ServiceName, string>

  const build = buildFolder(edition ?? 'corvane')
  const simulator = await startSimulated(env, () => undefined, build)
  if (installed || loggedIn) installBackend(home)
  if (loggedIn) await saveLogin(home, services.account)
  return new JourneyClient({ home, build, services, env, args, closeSimulator: simulator.close })
}
