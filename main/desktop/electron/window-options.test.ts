/*
 * Checks which keys `constructorOptions` passes on when most options are missing.
 */
import { expect, test } from 'vitest'
import { constructorOptions } from './window-options'

test('an option that was not given is left out, so that Electron uses its default', () => {
  const options = constructorOptions(
    { width: 1300, height: 890, frame: 'overlay', bridge: true, unthrottled: true },
    { preload: 'preload.cjs', isDev: false },
  )
  // Comparing the keys also catches one that is present but undefined, and fixes their order.
  expect(Object.keys(options)).toEqual(['width', 'height', 'show', 'titleBarStyle', 'webPreferences'])
  expect(options.webPreferences).toMatchObject({ sandbox: true, backgroundThrottling: false })
})
