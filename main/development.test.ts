/*
 * Checks that trustSimulator, given a key, sets an engine switch for an unpackaged client and none
 * for a packaged one.
 */
import { expect, test, vi } from 'vitest'
import { trustSimulator } from './development'

test.each([
  [false, 1],
  [true, 0],
])("packaged %s: the simulator's certificate is trusted %i times", (packaged, times) => {
  const setEngineSwitch = vi.fn()
  trustSimulator({ packaged, setEngineSwitch }, { CORVANE_TRUSTED_KEY: 'key' })
  expect(setEngineSwitch).toHaveBeenCalledTimes(times)
})
