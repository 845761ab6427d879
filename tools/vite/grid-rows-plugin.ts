import type { Plugin } from 'vite'

const PLACE_ROWS = 'if (rowsToPlace !== null) {'
const DETACH_STALE_ROWS =
  'for (const { drawnRowComp: row } of prevRowCtrls) if (row && row.drawnInPass < pass) row.getGui().remove();'

/**
 * AG Grid puts its rows in document order before it removes those that scrolled out at the top. So on the way down it
 * moves every remaining row in front of them, and the browser lays out the whole grid in each frame.
 */
export function gridRowsPlugin(): Plugin {
  return {
    name: 'corvane-grid-rows',
    transform: {
      filter: { id: /ag-grid-community[\\/]dist[\\/]package[\\/]main\.esm\.mjs/ },
      handler(code) {
        const isKnown = code.split(PLACE_ROWS).length === 2 && code.includes('rowComp.drawnInPass < pass')
        if (!isKnown) throw new Error('ag-grid-community has changed: update tools/vite/grid-rows-plugin.ts')
        return { code: code.replace(PLACE_ROWS, DETACH_STALE_ROWS + PLACE_ROWS), map: null }
      },
    },
  }
}
