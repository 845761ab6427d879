/*
 * Replays sequences of hide, show and leaving full screen against `createVisibility`, over a fake
 * native window that logs its calls, and compares the log with the expected order. The fake's
 * `setFullScreen` only logs, so the window stays in full screen until a "left" step.
 */
import { EventEmitter } from 'node:events'
import { expect, test } from 'vitest'
import { createVisibility } from './visibility'

type Step = 'hide' | 'show' | 'left'

test.each<[NodeJS.Platform, Step[], string[]]>([
  ['darwin', ['hide'], ['leave full screen']],
  ['darwin', ['hide', 'hide', 'left'], ['leave full screen', 'hide']],
  ['darwin', ['hide', 'show', 'left'], ['leave full screen', 'show']],
  ['darwin', ['hide', 'show', 'hide', 'left'], ['leave full screen', 'show', 'hide']],
  ['darwin', ['left', 'hide'], ['hide']],
  ['win32', ['hide'], ['hide']],
])('on %s a full-screen window after %j', (platform, steps, expected) => {
  const done: string[] = []
  let fullScreen = true
  const native = Object.assign(new EventEmitter(), {
    show: () => done.push('show'),
    hide: () => done.push('hide'),
    isVisible: () => !done.includes('hide'),
    isFullScreen: () => fullScreen,
    setFullScreen: () => done.push('leave full screen'),
  })
  const window = createVisibility(native as unknown as Parameters<typeof createVisibility>[0], platform)
  // Nothing happens to a window that was never shown.
  for (const step of ['hide', 'show', ...steps] as const) {
    if (step !== 'left') window[step]()
    else {
      // The state changes before the event, so a hide after "left" goes straight to the native
      // window.
      fullScreen = false
      native.emit('leave-full-screen')
    }
  }
  expect(done).toEqual(['show', ...expected])
  // The last request counts: after a lone "hide" the fake is still visible, yet this is false.
  expect(window.isVisible()).toBe(steps.findLast((step) => step !== 'left') === 'show')
})
