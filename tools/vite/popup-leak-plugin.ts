import type { Plugin } from 'vite'

const LOOKUP = 'context.layersWithOutsidePointerEventsDisabled.has(layer)'
const SCAN = '[...context.layersWithOutsidePointerEventsDisabled].includes(layer)'

/**
 * Reka UI looks up each popup's element in a global reactive set, inside a computed value. Vue keeps such a key for
 * good, so every select or menu that was ever opened stays in memory with its page. A scan tracks no key.
 */
export function popupLeakPlugin(): Plugin {
  return {
    name: 'corvane-popup-leak',
    transform: {
      filter: { id: /reka-ui[\\/]dist[\\/]DismissableLayer[\\/]DismissableLayer\.js/ },
      handler(code) {
        if (!code.includes(LOOKUP)) throw new Error('reka-ui has changed: update tools/vite/popup-leak-plugin.ts')
        return { code: code.replace(LOOKUP, SCAN), map: null }
      },
    },
  }
}
