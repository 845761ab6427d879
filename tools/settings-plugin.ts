/*
 * Serves the settings as a script of their own, which the entry page loads by a relative address.
 * A build emits it as an asset, while the development server answers requests for it.
 */
import type { Plugin } from 'vite'
import { SETTINGS_SCRIPT, settingsFrom, settingsScript, type BuildInfo } from '../common/settings'

/** Gives the pages their settings: beside the built entry page, and from the development page server. */
export function settingsPlugin(buildInfo: BuildInfo): Plugin {
  // Called per request or build, so it reads the environment as it is then.
  const script = () => settingsScript({ settings: settingsFrom(process.env), buildInfo })
  return {
    name: 'corvane-settings',
    transformIndexHtml: {
      order: 'post',
      // Placed first in the head so that it runs before the page's own scripts.
      handler: () => [{ tag: 'script', attrs: { src: `./${SETTINGS_SCRIPT}` }, injectTo: 'head-prepend' }],
    },
    configureServer(server) {
      server.middlewares.use(`/${SETTINGS_SCRIPT}`, (_, response) => {
        response.setHeader('content-type', 'text/javascript; charset=utf-8')
        response.end(script())
      })
    },
    generateBundle() {
      this.emitFile({ type: 'asset', fileName: SETTINGS_SCRIPT, source: script() })
    },
  }
}
