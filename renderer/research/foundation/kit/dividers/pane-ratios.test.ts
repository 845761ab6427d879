/*
 * Checks which two panes a divider resizes for several sets of collapsed panes, including sets
 * that leave one side without an open pane.
 */
import { expect, test } from 'vitest'
import { panesAround, type NavigatorPane } from './pane-ratios'

test.each<[NavigatorPane, NavigatorPane[], [NavigatorPane, NavigatorPane] | undefined]>([
  ['factors', [], ['files', 'factors']],
  ['factors', ['factors'], ['files', 'strategies']],
  ['strategies', ['factors'], ['files', 'strategies']],
  ['factors', ['files'], undefined],
  ['strategies', ['strategies'], undefined],
])('the divider above %s, with %o collapsed, resizes %o', (pane, closed, expected) => {
  const collapsed = {
    files: closed.includes('files'),
    factors: closed.includes('factors'),
    strategies: closed.includes('strategies'),
  }
  // An undefined `expected` makes the `&&` yield undefined too, so those rows demand that no pair
  // is returned.
  expect(panesAround(pane, collapsed)).toEqual(expected && { before: expected[0], after: expected[1] })
})
