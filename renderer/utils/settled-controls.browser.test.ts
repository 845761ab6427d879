/*
 * Sends mouse and key input through the browser's debugging protocol and checks which presses come
 * through as clicks on marked rows. Before each test the four rows are built anew and left to
 * settle; the test then changes the page and presses, mostly at one fixed spot inside the scroll
 * area, whatever lies there by then. A click that arrives adds the row's mark to `presses`, and
 * `press-refused` events add to `refusals`. The watcher runs on from test to test, so the order of
 * change, pause and press decides each outcome.
 */
import { afterEach, beforeAll, beforeEach, expect, onTestFinished, test } from 'vitest'
import { cdp } from 'vitest/browser'
import { watchControls } from './settled-controls'

const input = cdp() as unknown as { send: (method: string, parameters: object) => Promise<void> }
/**
 * Must exceed the 400 ms for which a place is remembered plus the 100 ms between two looks. The
 * other 200 ms are slack for a slow machine.
 */
const SETTLED_MS = 700
const list = document.createElement('div')
let presses: string[] = []
let refusals = 0
window.addEventListener('press-refused', () => refusals++)

beforeAll(watchControls)
beforeEach(async () => {
  presses = []
  refusals = 0
  // The area shows two rows of 40 px. When the first goes, "2" slides under the same spot.
  list.innerHTML =
    '<style>#rows { height: 80px; overflow: auto } #rows > * { display: block; height: 40px; width: 200px }</style>' +
    `<div id="rows">${['start 1', '2', '3', '4'].map(row).join('')}</div>`
  document.body.prepend(list)
  // The listener sits on the container, so it still hears rows that a test draws anew. It reads
  // the mark at the click, not at the press.
  rows().addEventListener('click', ({ target }) => presses.push((target as HTMLElement).dataset.means!))
  await pause(SETTLED_MS)
})
afterEach(() => list.remove())

const pause = (ms: number) => new Promise((resolve) => setTimeout(resolve, ms))
const row = (means: string) => `<button data-means="${means}">${means}</button>`
const rows = () => list.querySelector<HTMLElement>('#rows')!
const first = () => rows().firstElementChild as HTMLElement

async function pointer(
  type: 'mousePressed' | 'mouseReleased' | 'mouseWheel',
  more: object,
  on: Element,
  // On a busy machine it arrives much later.
  at = Date.now(),
): Promise<void> {
  const frame = frameElement!.getBoundingClientRect()
  // The tests run in a frame that may be drawn scaled, while the protocol counts from the outer
  // page. With the frame at x = 100 and half size, a point 10 px inside it is sent as 105.
  const scale = frame.width / innerWidth
  const { x, y } = on.getBoundingClientRect()
  await input.send('Input.dispatchMouseEvent', {
    type,
    timestamp: at / 1000,
    x: frame.x + (x + 10) * scale,
    y: frame.y + (y + 10) * scale,
    ...more,
  })
}

/**
 * The default target is the scroll area and not a row, so the spot stays the same when rows go. A
 * given `at` stamps both press and release.
 */
async function press(clickCount = 1, whileDown?: () => void, on: Element = rows(), at?: number): Promise<void> {
  await pointer('mousePressed', { button: 'left', clickCount }, on, at)
  whileDown?.()
  await pointer('mouseReleased', { button: 'left', clickCount }, on, at)
}

function cover(): HTMLElement {
  const mask = document.createElement('div')
  mask.className = 'dialog-mask'
  mask.style.cssText = 'position: fixed; inset: 0'
  document.body.append(mask)
  return mask
}

test.each<[string, () => unknown, string[]]>([
  ['another record has moved there', () => first().remove(), []],
  ['it now does something else', () => (first().dataset.means = 'delete 1'), []],
  [
    'it was drawn anew with another text',
    () => (first().outerHTML = row('start 1').replace('>start', '>启动')),
    ['start 1'],
  ],
  ['it has moved a little', () => (first().style.marginTop = '5px'), ['start 1']],
  ['it now is a stop', () => (first().dataset.means = 'stop 1'), ['stop 1']],
])('a press right after a change: %s', async (_what, change, pressed) => {
  change()
  // No pause before this: the latest looks must still hold the old state. After the removal they
  // have "start 1" where "2" now lies, so the press is refused; a margin of 5 px leaves the spot
  // at 10 px inside the same row.
  await press()
  expect(presses).toEqual(pressed)
  expect(refusals).toBe(pressed.length ? 0 : 1)
})

test.each([
  ['the user', '', ['5']],
  ['itself', 'data-unasked', []],
])('a press on what has just come by %s, where nothing was', async (_who, more, pressed) => {
  first().outerHTML = '<p></p>'
  // The empty paragraph keeps the 40 px free, and the pause lets the looks forget "start 1".
  // Otherwise the new button would count as a replacement.
  await pause(SETTLED_MS)
  first().outerHTML = row('5').replace('>', ` ${more}>`)
  await press()
  expect(presses).toEqual(pressed)
})

test.each([
  ['chooses it', '<button>持仓</button>', ['2']],
  ['gives a command', '<button data-means="delete 1">删除</button>', []],
  ['answers a question', '<p aria-modal="true"><button>确认</button></p>', []],
])('a press on what has replaced another one when the user %s', async (_how, markup, pressed) => {
  const other = document.createElement('div')
  list.append(other)
  other.innerHTML = markup
  // The same removal follows in all three cases. Only the plain button outside a dialog counts as
  // a choice, which excuses what lay there before.
  other.addEventListener('click', () => first().remove())
  await press(1, undefined, other.querySelector('button')!)
  await press()
  expect(presses).toEqual(pressed)
})

test.each([
  ['480 ms later', [480], []],
  ['600 ms later', [600], ['2']],
  ['every 450 ms', [450, 900], ['2']],
])('a press that follows a refused one %s', async (_when, times, pressed) => {
  first().remove()
  const refusedAt = Date.now()
  await press(1, undefined, rows(), refusedAt)
  // The hold after a refusal ends between 480 and 600 ms and is not renewed by a further press:
  // the one at 900 ms passes, though another was blocked 450 ms before. Times count from
  // `refusedAt`, so delays do not add up.
  for (const [index, time] of times.entries()) {
    await pause(refusedAt + time - Date.now())
    await press(index + 2, undefined, rows(), refusedAt + time)
  }
  expect(presses).toEqual(pressed)
  expect(refusals).toBe(1)
})

test('a start is refused where its own stop has just been, also if the user chose that a moment before', async () => {
  const other = document.createElement('button')
  other.textContent = '五号'
  list.append(other)
  other.addEventListener('click', () => (first().dataset.means = 'stop 5'))
  await press(1, undefined, other)
  // Long enough for a look to record "stop 5". The check for the own stop comes before the excuse
  // of a choice, so the press is still refused.
  await pause(200)
  first().dataset.means = 'start 5'
  await press()
  expect(presses).toEqual([])
})

test('a change is noticed at once also after a long rest, and forgotten as soon', async () => {
  // After a second without changes, looks come only once a second. The last one, though old, must
  // still tell what lay here.
  await pause(2500)
  first().remove()
  await press()
  expect(presses).toEqual([])
  await pause(SETTLED_MS)
  await press()
  expect(presses).toEqual(['2'])
})

test('a press reaches no control that changes while the pointer is down, or that a dialog has just uncovered', async () => {
  await press(1, () => (first().dataset.means = 'delete 1'))
  const mask = cover()
  // Also takes the last press more than 250 ms back, so that the mask's going is not put down to
  // the user.
  await pause(SETTLED_MS)
  mask.remove()
  await press()
  expect(presses).toEqual([])
})

test.each<[string, () => unknown, string[]]>([
  ['gone', () => first().remove(), []],
  ['been drawn anew', () => (first().outerHTML = row('start 1')), ['start 1']],
])('a second click after the control of the first has %s while the pointer was down', async (_how, change, pressed) => {
  const pressedAt = Date.now()
  await press(1, change, rows(), pressedAt)
  await pause(pressedAt + 470 - Date.now())
  await press(2, undefined, rows(), pressedAt + 470)
  expect(presses).toEqual(pressed)
})

test('a press above a dialog counts', async () => {
  const mask = cover()
  list.style.cssText = 'position: relative; z-index: 1'
  // `list` is one element for all tests and only its content is rebuilt, so its style must be
  // reset here.
  onTestFinished(() => {
    mask.remove()
    list.style.cssText = ''
  })
  await pause(SETTLED_MS)
  await press()
  expect(presses).toEqual(['start 1'])
})

test('a press right after the user has closed a dialog counts', async () => {
  const mask = cover()
  window.addEventListener('keydown', () => setTimeout(() => mask.remove(), 150), { once: true })
  await pause(SETTLED_MS)
  await input.send('Input.dispatchKeyEvent', { type: 'keyDown', key: 'Escape' })
  // The mask goes 150 ms after the key, within the 250 ms that count as the user's doing.
  await pause(200)
  await press()
  expect(presses).toEqual(['start 1'])
})

test('a press right after the user has scrolled counts, also on what was out of view', async () => {
  await pointer('mouseWheel', { deltaX: 0, deltaY: 80 }, rows())
  // Scrolling may take several frames. Row "3" had no recorded box while out of view; after a
  // scroll by wheel its present box is used instead.
  await expect.poll(() => rows().scrollTop).toBe(80)
  await press()
  expect(presses).toEqual(['3'])
})
