import { mkdirSync } from 'node:fs'
import { join } from 'node:path'
import { pathToFileURL } from 'node:url'
import { portsFrom, type Ports } from '@/common/ports'
import { createAccountService } from './account/service'
import { createAgentService } from './agent/service'
import { registerMarketControls } from './research/market/controls'
import { OVERSEAS_PATH, QuoteFeed } from './research/market/feed'
import { Market } from './research/market/market'
import { registerSharePages, type SitePages } from './research/runs/share-pages'
import { listen, type Log } from './service'
import { createSiteService } from './site/service'
import { createStorageService } from './storage/service'
import { DEMO_LOGIN, Users } from './users'

interface SimulatorOptions {
  ports: Ports
  /** Holds the backend packages: linux/, macos/ and windows/, each with velko_trading.zip. */
  packagesFolder?: string
  /** Keeps registered users; without it they are lost when the simulator stops. */
  stateFolder?: string
  /** What the web site serves below "/yune/"; without it shared links do not open. */
  pages?: SitePages
  log?: Log
}

interface RunningSimulator {
  /** What a client needs in its environment to use the quote feeds. */
  clientEnv: Record<string, string>
  close(): Promise<void>
}

/** Every service outside the client, except the trading backend: the client installs and starts that itself. */
export async function startSimulator({
  ports,
  packagesFolder,
  stateFolder,
  pages,
  log = () => {},
}: SimulatorOptions): Promise<RunningSimulator> {
  if (stateFolder) mkdirSync(stateFolder, { recursive: true })
  const users = new Users(stateFolder && join(stateFolder, 'users.json'))
  const market = new Market()
  const feed = new QuoteFeed(market)
  const site = await createSiteService(users, market)
  registerMarketControls(site, market, feed)
  if (pages) registerSharePages(site, pages)
  const services = [
    { port: ports.storage, service: await createStorageService(packagesFolder) },
    { port: ports.account, service: await createAccountService(users, log) },
    { port: ports.site, service: site },
    { port: ports.agent, service: await createAgentService(ports.backend) },
  ]
  const close = async () => {
    await Promise.all([feed.close(), ...services.map(({ service }) => service.close())])
  }
  try {
    await Promise.all(services.map(({ service, port }) => listen(service, port)))
    await feed.listen(ports.quotes)
  } catch (error) {
    await close()
    throw error
  }
  log(`账户服务已就绪，演示手机号 ${DEMO_LOGIN.phone}，验证码 ${DEMO_LOGIN.code}，密码 ${DEMO_LOGIN.password}`)
  const clientEnv = {
    OVERSEAS_QUOTE_FEED_URL: `wss://127.0.0.1:${ports.quotes}${OVERSEAS_PATH}`,
    CORVANE_TRUSTED_KEY: feed.certificate.fingerprint,
  }
  return { clientEnv, close }
}

async function run(): Promise<void> {
  const simulator = await startSimulator({
    ports: portsFrom(process.env),
    packagesFolder: process.env.CORVANE_PACKAGES_FOLDER,
    stateFolder: process.env.CORVANE_SIMULATOR_FOLDER,
    log: console.log,
  })
  const end = () => void simulator.close().then(() => process.exit(0))
  process.once('SIGINT', end)
  process.once('SIGTERM', end)
}

if (process.argv[1] && import.meta.url === pathToFileURL(process.argv[1]).href) void run()
