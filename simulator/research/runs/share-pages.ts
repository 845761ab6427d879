import { readFile } from 'node:fs/promises'
import { extname, resolve, sep } from 'node:path'
import type { FastifyInstance } from 'fastify'
import { SETTINGS_SCRIPT, settingsOfRun, settingsScript } from '@/common/settings'

const TYPES: Record<string, string> = {
  '.html': 'text/html; charset=utf-8',
  '.js': 'text/javascript; charset=utf-8',
  '.css': 'text/css; charset=utf-8',
  '.svg': 'image/svg+xml',
  '.png': 'image/png',
  '.woff2': 'font/woff2',
}

export interface SitePages {
  /** The client's built pages. */
  folder: string
  /** Says where the services are. */
  env: NodeJS.ProcessEnv
}

/** The web site serves the client's own pages below "/yune/", so that a shared link opens in any browser. */
export function registerSharePages(site: FastifyInstance, { folder, env }: SitePages): void {
  const root = resolve(folder)

  for (const kind of ['factor', 'backtest']) {
    // The pages route by the URL's fragment.
    site.get(`/yune/share/${kind}/:token`, async (request, reply) => {
      const { token } = request.params as { token: string }
      return reply.redirect(`/yune/#/share/${kind}/${encodeURIComponent(token)}`)
    })
  }

  site.get(`/yune/${SETTINGS_SCRIPT}`, async (_request, reply) => {
    const built: Parameters<typeof settingsScript>[0] = JSON.parse(
      await readFile(resolve(root, 'settings.json'), 'utf8'),
    )
    return reply.type(TYPES['.js']).send(settingsScript({ ...built, settings: settingsOfRun(built.settings, env) }))
  })

  site.get('/yune/*', async (request, reply) => {
    const file = resolve(root, (request.params as { '*': string })['*'] || 'index.html')
    // Whatever cannot be read is not there.
    const content = file.startsWith(root + sep) && (await readFile(file).catch(() => undefined))
    if (!content) return reply.code(404).send('Not found')
    return reply.type(TYPES[extname(file)] ?? 'application/octet-stream').send(content)
  })
}
