import type { Plugin } from 'vite'
import { SETTINGS_SCRIPT, settingsFrom, settingsScript, type BuildInfo } from '../../common/settings'

/** Gives the pages their settings: beside the built entry page, and from the development page server. */
export function settingsPlugin(buildInfo: BuildInfo): Plugin {
  const given = () => ({ settings: settingsFrom(process.env), buildInfo })
  return {
    name: 'corvane-settings',
    transformIndexHtml: {
      order: 'post',
      handler: () => [{ tag: 'script', attrs: { src: `./${SETTINGS_SCRIPT}` }, injectTo: 'head-prepend' }],
    },
    configureServer(server) {
      server.middlewares.use(`/${SETTINGS_SCRIPT}`, (_, response) => {
        response.setHeader('content-type', 'text/javascript; charset=utf-8')
        response.end(settingsScript(given()))
      })
    },
    generateBundle() {
      this.emitFile({ type: 'asset', fileName: SETTINGS_SCRIPT, source: settingsScript(given()) })
      // The packaged client's main process reads the same values.
      this.emitFile({ type: 'asset', fileName: 'settings.json', source: JSON.stringify(given()) })
    },
  }
}
