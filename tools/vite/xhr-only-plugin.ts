import type { Plugin } from 'vite'

/** In a page, axios always uses XMLHttpRequest. Its fetch adapter would only add to the scripts of every window. */
export const xhrOnlyPlugin = (): Plugin => ({
  name: 'corvane-xhr-only',
  apply: 'build',
  load: {
    filter: { id: /axios[\\/]lib[\\/]adapters[\\/]fetch\.js$/ },
    handler: () => 'export const getFetch = () => false; export const isFetchAdapter = () => false',
  },
})
