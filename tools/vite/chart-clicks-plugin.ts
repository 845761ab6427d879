import type { Plugin } from 'vite'

const START_CLICK = 'if (this._clickTimeoutId === null) {'
const FORGET_DISTANT_CLICK = `if (
  this._mouseTouchMoveWithDownInfo(this._getCoordinate(downEvent), this._clickCoordinate).manhattanDistance >=
  ManhattanDistance.DoubleClick
) this._resetClickTimeout();`

/**
 * klinecharts takes every second click within half a second for the end of a double click, and drops it when it was made
 * elsewhere. So a line that is drawn quickly would stick to the pointer. A click elsewhere is a first click again.
 */
export function chartClicksPlugin(): Plugin {
  return {
    name: 'corvane-chart-clicks',
    transform: {
      filter: { id: /klinecharts[\\/]dist[\\/]index\.esm\.js/ },
      handler(code) {
        const isKnown = code.split(START_CLICK).length === 2 && code.includes('_resetClickTimeout = function ()')
        if (!isKnown) throw new Error('klinecharts has changed: update tools/vite/chart-clicks-plugin.ts')
        return { code: code.replace(START_CLICK, FORGET_DISTANT_CLICK + START_CLICK), map: null }
      },
    },
  }
}
