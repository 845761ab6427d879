/*
 * Exercises the scrollbar layer against real layout in a browser. Each test hands markup to a
 * helper that fills a fixed root and acquires the layer, and the teardown releases it again. The
 * layer works in animation frames, so assertions wait or poll until a frame has brought the
 * expected state. Tests about hiding, fading or resting fake the timeouts but keep real frames,
 * and move the time on by hand.
 */
import { afterEach, beforeEach, expect, onTestFinished, test, vi } from 'vitest'
import { userEvent } from 'vitest/browser'
import { SCROLLBAR_FADE_MS, SCROLLBAR_HIDE_MS } from './geometry'
import { acquireOverlayScrollbars } from './shared-layer'

let root: HTMLElement
let release: () => void

/**
 * The teardown calls the release function stored here, so each test has to open something.
 */
function open(html: string) {
  root.innerHTML = html
  release = acquireOverlayScrollbars(root)
}

beforeEach(() => {
  root = document.createElement('main')
  // Fixed to the window's edges, the root puts the first box at 0, 0, and tests can expect plain
  // client coordinates.
  root.style.cssText = 'position: fixed; inset: 0'
  document.body.append(root)
})
afterEach(() => {
  release()
  root.remove()
})

/**
 * The inner style decides the scrolling axis: a width of 800px overflows the 200px box sideways, a
 * height of 800px overflows it downwards.
 */
const box = (id: string, inner: string, style = '') =>
  `<div id="${id}" style="width: 200px; height: 100px; overflow: auto; ${style}"><div style="${inner}">x</div></div>`
const find = (selector: string) => root.querySelector<HTMLElement>(selector)!
/**
 * Before the track exists this gives null despite the assertion, and reading from it throws, which
 * vi.waitFor takes as a reason to try again.
 */
const trackOf = (id: string) => find(`[aria-controls="${id}"]`)
/** Slow frames must not let a box come to rest, or its bar fade, before the test has seen it. */
function stopTimers() {
  // Only timeouts are faked: requestAnimationFrame must go on running, or frameThat would never
  // return.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
  onTestFinished(() => void vi.useRealTimers())
}
async function frameThat(isDone: () => boolean) {
  while (!isDone()) await new Promise(requestAnimationFrame)
}
const thumbs = () => [...root.querySelectorAll<HTMLElement>('.yune-scrollbar-thumb')]

test('a box that scrolls sideways has its bar, and a cover of any kind hides it', async () => {
  open(
    box('wide', 'width: 800px') +
      box('tall', 'height: 800px') +
      `<div style="height: 60px; overflow: hidden">${box('cut', 'width: 800px')}</div>`,
  )
  await vi.waitFor(() => expect(trackOf('wide').hidden).toBe(false))
  const track = trackOf('wide').getBoundingClientRect()
  // The bar stays 8px away from both ends of the 200px box: 200 - 2 × 8 = 184.
  expect({ left: track.left, width: track.width, bottom: track.bottom }).toEqual({ left: 8, width: 184, bottom: 100 })
  // The bottom of this box, where its bar would be, is clipped by its parent.
  expect(trackOf('cut').hidden).toBe(true)
  // These belong to the two wide boxes, the clipped one included. The tall box has not scrolled
  // yet, so it has no bar.
  expect(thumbs()).toHaveLength(2)

  const cover = document.createElement('div')
  cover.role = 'menu'
  // This covers x from 20 to 50. The bar from 8 to 192 is hit-tested at 8.5, 100 and 191.5, so the
  // cover misses all three points.
  cover.style.cssText = 'position: fixed; inset: 80px auto auto 20px; width: 30px; height: 30px'
  root.append(cover)
  await vi.waitFor(() => expect(trackOf('wide').hidden).toBe(false))
  // Now it reaches from 20 to 170 and includes the middle point at 100.
  cover.style.width = '150px'
  await vi.waitFor(() => expect(trackOf('wide').hidden).toBe(true))
  cover.remove()
  await vi.waitFor(() => expect(trackOf('wide').hidden).toBe(false))
})

test('a list shows its bar while it scrolls and a little longer', async () => {
  stopTimers()
  open(box('tall', 'height: 800px'))
  // An undefined state matches a thumb without the attribute as well as no thumb at all.
  const frameWith = (state: string | undefined) => frameThat(() => thumbs()[0]?.dataset.visible === state)
  find('#tall').scrollTop = 100
  await frameWith('true')
  vi.advanceTimersByTime(SCROLLBAR_HIDE_MS)
  await frameWith('false')
  vi.advanceTimersByTime(SCROLLBAR_FADE_MS)
  await frameWith(undefined)
  expect(find('#tall').hasAttribute('aria-controls')).toBe(false)
})

test('the bar of the conversation can be pressed, dragged and used by keyboard', async () => {
  // A string pattern replaces only the first match, so the class goes to the scrolling box and not
  // to its content.
  open(
    `<div class="conversation-viewport">${box('', 'height: 1000px').replace('<div', '<div class="conversation"')}</div>`,
  )
  const list = find('.conversation')
  await vi.waitFor(() => expect(root.querySelector('[role="scrollbar"]')).not.toBeNull())
  const track = find('[role="scrollbar"]')
  // The maximum is the content's height less the box's: 1000 - 100 = 900.
  expect({ ariaControls: track.getAttribute('aria-controls'), ariaValueMax: track.ariaValueMax }).toEqual({
    ariaControls: list.id,
    ariaValueMax: '900',
  })
  expect(list.id).toMatch(/^yune-scroll-\d+$/)

  const { left, top, height } = track.getBoundingClientRect()
  // Moves and releases go to the window by default, because that is where a drag listens for them.
  const point = (type: string, clientY: number, target: EventTarget = window) =>
    target.dispatchEvent(
      new PointerEvent(type, { clientX: left + 2, clientY, pointerId: 1, bubbles: true, cancelable: true }),
    )
  // A press in the middle of the track centres the thumb there, which is half of the range: 900 /
  // 2 = 450.
  point('pointerdown', top + height / 2, track)
  expect(list.scrollTop).toBeCloseTo(450, 0)
  point('pointermove', top + height / 2 + 15)
  // The thumb is 24px long, so the rest of the track's height stands for the whole range of 900.
  expect(list.scrollTop).toBeCloseTo(450 + (15 / (height - 24)) * 900, 0)
  point('pointerup', 0)
  // If the drag were still running, this move to the top of the track would scroll to less than
  // 450.
  point('pointermove', top)
  expect(list.scrollTop).toBeGreaterThan(450)

  track.focus()
  await userEvent.keyboard('{Home}{PageDown}{ArrowDown}')
  // Home gives 0, a page adds the box's 100px and an arrow key 40.
  expect(list.scrollTop).toBe(140)
  track.dispatchEvent(new WheelEvent('wheel', { deltaY: 2, deltaMode: 1 }))
  // Delta mode 1 counts lines, and two lines of 40px take 140 to 220.
  expect(list.scrollTop).toBe(220)
})

test('a wheel event over the bar of a table keeps scrolling the page', async () => {
  open(
    `<div id="page" style="height: 300px; overflow: auto">${box('table', 'width: 800px')}<p style="height: 900px"></p></div>`,
  )
  await vi.waitFor(() => expect(trackOf('table').hidden).toBe(false))
  // It must be cancelable, or defaultPrevented would stay false whatever the track does.
  const wheel = new WheelEvent('wheel', { deltaY: 30, cancelable: true })
  trackOf('table').dispatchEvent(wheel)
  expect({
    scrollTop: find('#page').scrollTop,
    scrollLeft: find('#table').scrollLeft,
    defaultPrevented: wheel.defaultPrevented,
  }).toEqual({ scrollTop: 30, scrollLeft: 0, defaultPrevented: true })
})

test('the bars hide while their boxes keep moving, but do not blink at a single jump', async () => {
  stopTimers()
  open(`<div id="notice"></div>${box('wide', 'width: 800px')}`)
  await frameThat(() => trackOf('wide')?.hidden === false)
  // Lets the rest timer run out, so that movements during the first drawing do not count as jumps
  // below.
  vi.advanceTimersByTime(1000)
  const layer = find('.yune-scrollbar-layer')
  const grow = async () => {
    const { top } = trackOf('wide').getBoundingClientRect()
    find('#notice').style.height = `${find('#notice').offsetHeight + 10}px`
    await frameThat(() => trackOf('wide').getBoundingClientRect().top === top + 10)
    return layer.dataset.moving
  }
  const states = [await grow(), await grow(), await grow()]
  // Two jumps are tolerated and the third hides the bars. With timeouts stopped, no rest comes
  // between them to reset the count.
  expect(states).toEqual([undefined, undefined, 'true'])
  vi.advanceTimersByTime(1000)
  expect(layer.dataset.moving).toBeUndefined()
})

test('one layer is shared by all users, and leaves nothing behind', async () => {
  open(box('', 'width: 800px'))
  await vi.waitFor(() => expect(find('[role="scrollbar"]').hidden).toBe(false))
  const second = acquireOverlayScrollbars()
  release()
  // Releasing the same hold twice counts once; otherwise the second user would lose the layer
  // here.
  release()
  expect(root.querySelectorAll('.yune-scrollbar-layer')).toHaveLength(1)
  second()
  // Ids given to scrolled elements must go as well, not just the layer.
  expect(root.querySelector('.yune-scrollbar-layer, [id]')).toBeNull()
  expect(root.dataset.overlayScrollbars).toBeUndefined()
})

test('an animated element is not rescanned on every frame, but a box that its class makes scrollable is found', async () => {
  open(`<style>.scrolls p { overflow: auto }</style>
    <div id="moving"><p id="late" style="width: 200px; height: 80px">${'w'.repeat(200)}</p></div>`)
  const nextFrame = () => new Promise(requestAnimationFrame)
  // The first scan has to be over before getComputedStyle is spied on, since it inspects every
  // element.
  await nextFrame()
  // With the clock stopped the element never counts as settled, however slow the frames are.
  const clock = vi.spyOn(performance, 'now').mockReturnValue(performance.now())
  const readStyle = vi.spyOn(window, 'getComputedStyle')
  find('#moving').className = 'scrolls'
  for (let frame = 0; frame < 5; frame++) {
    find('#moving').style.translate = `${frame}px`
    await nextFrame()
  }
  // The changed element itself may be inspected in each frame. Its child shows up here only if the
  // whole subtree was scanned.
  const inspected = readStyle.mock.calls.map(([element]) => element.id)
  clock.mockRestore()
  readStyle.mockRestore()
  expect(inspected).not.toContain('late')
  await vi.waitFor(() => expect(trackOf('late').hidden).toBe(false))
})
