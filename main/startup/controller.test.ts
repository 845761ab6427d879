/*
 * Drives the startup controller through its phases with fake timers and stubbed options. Each
 * callback writes to the shared events list, so one comparison proves both what happened and in
 * which order. The list and the timers are renewed before each test.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { systemClock } from '../clock'
import { createStartupController, type StartupOptions } from './controller'

let events: string[]

beforeEach(() => {
  vi.useFakeTimers()
  events = []
})
afterEach(() => vi.useRealTimers())

/**
 * The defaults describe a start without an update; a test overrides just the callback it is about.
 */
const controllerWith = (options: Partial<StartupOptions<string>>) =>
  createStartupController<string>({
    clock: systemClock,
    check: async () => undefined,
    showUpdate: (offer) => events.push(`offer ${offer}`),
    openApplication: () => events.push('open'),
    canContinue: async () => undefined,
    log: (message) => events.push(message),
    ...options,
  })

test('a slow check is cut short and its late response changes nothing', async () => {
  let aborted = false
  const controller = controllerWith({
    async check(signal) {
      signal.addEventListener('abort', () => (aborted = true))
      // Ignores the signal on purpose, so the answer still arrives at 9000 ms, after the limit.
      await systemClock.sleep(9000)
      return 'late'
    },
  })
  void controller.start()
  // One millisecond before the default limit of 8000 nothing has happened yet.
  await vi.advanceTimersByTimeAsync(7999)
  expect(events).toEqual([])
  // Now at 12999 ms, past both the limit and the late answer: 'late' must not become an offer.
  await vi.advanceTimersByTimeAsync(5000)
  expect(events).toEqual(['启动版本检查超时，继续启动', 'open'])
  expect({ phase: controller.phase, offer: controller.offer, aborted }).toEqual({
    phase: 'ready',
    offer: undefined,
    aborted: true,
  })
})

test('a failing check opens the application', async () => {
  const controller = controllerWith({ check: () => Promise.reject(new Error('broken')) })
  await controller.start()
  expect(events).toEqual(['启动版本检查失败，继续启动', 'open'])
})

test('an offer is held until the start may continue', async () => {
  let reason: string | undefined = '更新正在进行，请等待完成。'
  const controller = controllerWith({ check: async () => '2.0.0', canContinue: async () => reason })
  // Before start() the phase is idle, so there is no offer to continue past.
  expect(await controller.continueStartup()).toEqual({
    continued: false,
    message: '当前无法继续启动，请稍后重试。',
  })
  await controller.start()
  expect(controller.phase).toBe('offered')
  expect(await controller.continueStartup()).toEqual({ continued: false, message: reason })
  // The refusal left the phase at offered, so the same controller can be asked again.
  reason = undefined
  // Both calls share one attempt, hence the single 'open' at the end.
  expect(await Promise.all([controller.continueStartup(), controller.continueStartup()])).toEqual([
    { continued: true },
    { continued: true },
  ])
  // In phase ready the answer is a plain success without opening again.
  expect(await controller.continueStartup()).toEqual({ continued: true })
  expect(events).toEqual(['offer 2.0.0', 'open'])
})

test('a failed opening may be tried again', async () => {
  let broken = true
  const controller = controllerWith({
    openApplication() {
      if (broken) throw new Error('no window')
      events.push('open')
    },
  })
  await expect(controller.start()).rejects.toThrow('no window')
  expect(controller.phase).toBe('idle')
  broken = false
  // The failed run was forgotten, so these two calls join one new run.
  await Promise.all([controller.start(), controller.start()])
  expect(controller.phase).toBe('ready')
  expect(events).toEqual(['open'])
})

test('stopped stays stopped, whatever was running', async () => {
  // This check never settles; start() can end only because stop() aborts the wait.
  const checking = controllerWith({ check: () => new Promise(() => undefined) })
  const start = checking.start()
  checking.stop()
  await start
  const opening = controllerWith({ openApplication: () => systemClock.sleep(1000) })
  void opening.start()
  await vi.advanceTimersByTimeAsync(500)
  // Stops halfway through an opening of 1000 ms; its completion must not turn the phase to ready.
  opening.stop()
  await vi.advanceTimersByTimeAsync(1000)
  expect({ checkingPhase: checking.phase, openingPhase: opening.phase, events }).toEqual({
    checkingPhase: 'stopped',
    openingPhase: 'stopped',
    events: [],
  })
})
