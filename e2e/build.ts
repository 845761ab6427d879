import { spawn } from 'node:child_process'
import { once } from 'node:events'
import { join } from 'node:path'
import { dist, root } from '@/tools/build-info.js'

/** Each edition has its own production build of the client, the setup program and the pages. They share a simulator. */
const EDITIONS = {
  corvane: { folder: dist, targets: ['client', 'pages', 'simulator'], settings: {} },
  zwk: {
    folder: join(dist, 'zwk'),
    targets: ['client', 'pages'],
    settings: { YUNE_EDITION: 'zwk', ZWK_ACCOUNT_API_BASE: '/zwkApi' },
  },
}
const NO_EDITION = { YUNE_EDITION: '', YUNE_ACCOUNT_API_BASE: '', ZWK_ACCOUNT_API_BASE: '' }

export type Edition = keyof typeof EDITIONS

export const buildFolder = (edition: Edition) => EDITIONS[edition].folder

/** A build gets its own process: this one may have loaded Vue's compiler in test mode. */
export async function buildEdition(edition: Edition): Promise<void> {
  const { folder, targets, settings } = EDITIONS[edition]
  const env = { ...process.env, ...NO_EDITION, ...settings, CORVANE_DIST: folder }
  const build = spawn(process.execPath, [join(root, 'tools/build.js'), ...targets], { env, stdio: 'inherit' })
  const [code] = await once(build, 'exit')
  if (code !== 0) throw new Error(`The build of the ${edition} edition failed.`)
}

/** Runs once before the journeys. */
export default async function buildEditions(): Promise<void> {
  await Promise.all([buildEdition('corvane'), buildEdition('zwk')])
}
