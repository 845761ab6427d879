import { fileURLToPath } from 'node:url'
import vue from '@vitejs/plugin-vue'
import { defineConfig } from 'vite'
import { readBuildInfo, sourceRevision } from './tools/build-info.js'
import { chartClicksPlugin } from './tools/vite/chart-clicks-plugin'
import { composerEditorPlugin } from './tools/vite/composer-editor-plugin'
import { gridRowsPlugin } from './tools/vite/grid-rows-plugin'
import { noEvalPlugin } from './tools/vite/no-eval-plugin'
import { pdfAssetsPlugin } from './tools/vite/pdf-assets-plugin'
import { popupLeakPlugin } from './tools/vite/popup-leak-plugin'
import { settingsPlugin } from './tools/vite/settings-plugin'
import { xhrOnlyPlugin } from './tools/vite/xhr-only-plugin'

const root = fileURLToPath(new URL('.', import.meta.url))

export default defineConfig({
  root: `${root}renderer`,
  // Packaged pages are loaded from files inside the install folder.
  base: './',
  plugins: [
    vue(),
    settingsPlugin(readBuildInfo()),
    pdfAssetsPlugin(),
    noEvalPlugin(),
    popupLeakPlugin(),
    gridRowsPlugin(),
    chartClicksPlugin(),
    composerEditorPlugin(),
    xhrOnlyPlugin(),
  ],
  define: {
    'import.meta.env.VITE_SOURCE_REVISION': JSON.stringify(sourceRevision()),
    // No component, ours or a library's, is written with Vue's options API.
    __VUE_OPTIONS_API__: 'false',
  },
  resolve: { alias: { '@': root.replace(/\/$/, '') } },
  build: {
    outDir: `${root}dist/renderer`,
    emptyOutDir: true,
    // Files on the own disk load as fast without lists of what each page will import, and every window would hold them.
    modulePreload: false,
    target: 'chrome138',
    chunkSizeWarningLimit: 2000,
    // Otherwise a page that imports one control from the research kit's index would load them all.
    rolldownOptions: {
      treeshake: { moduleSideEffects: [{ test: /\/foundation\/kit\/.*\.(?:ts|vue)$/, sideEffects: false }] },
    },
  },
})
