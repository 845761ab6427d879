import type { Plugin } from 'vite'

const MARK = '?composer'
const EDITOR_PACKAGES = /^@(?:codemirror|lezer)\//

/**
 * Gives the chat composer a copy of CodeMirror of its own. Each package is a single module, so a shared copy would make
 * the chat's first page load everything that the source editor uses: gutters, tooltips, parsers and highlighting.
 * Extensions made with one copy do not work in an editor of the other.
 */
export const composerEditorPlugin = (): Plugin => ({
  name: 'composer-editor',
  apply: 'build',
  enforce: 'pre',
  resolveId: {
    filter: { id: EDITOR_PACKAGES },
    async handler(source, importer = '') {
      if (!importer.includes('/research/composer/') && !importer.endsWith(MARK)) return null
      const resolved = await this.resolve(source, undefined, { skipSelf: true })
      return resolved && { id: resolved.id + MARK, moduleSideEffects: false }
    },
  },
})
