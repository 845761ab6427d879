/*
 * Pins the button symbols' colour for both themes with no dialog, a `legacy` one and a `yune` one,
 * over a fully transparent background.
 */
import { expect, test } from 'vitest'
import { titleBarOverlayColors } from './title-bar'

test.each([
  ['dark', [], '#ffffff'],
  ['dark', ['legacy'], '#808080'],
  ['dark', ['yune-embed'], '#808080'],
  ['light', [], '#1a1a1a'],
  ['light', ['legacy'], '#1b1c1e'],
  ['light', ['legacy', 'yune-embed'], '#ffffff'],
] as const)('%s with dialogs %j has window buttons in %s', (theme, dialogs, symbolColor) => {
  expect(titleBarOverlayColors(theme, new Set(dialogs))).toEqual({ color: '#00000000', symbolColor })
})
