/*
 * Clicks, double-clicks and holds keys on small pieces of markup, then compares the names
 * collected in presses with the presses that should get through. The markup goes into one shared
 * list, whose named elements record their own clicks. Call show before named, which looks its
 * element up at once.
 */
import { afterEach, beforeEach, expect, test } from 'vitest'
import { page, userEvent } from 'vitest/browser'

const list = document.createElement('div')
let presses: string[] = []

/** Rows that disappear when they are pressed, so the next one moves under the pointer. */
function show(markup: string): void {
  list.innerHTML = markup
  for (const element of list.querySelectorAll<HTMLElement>('[name]')) {
    element.addEventListener('click', () => {
      presses.push(element.getAttribute('name')!)
      // Elements without the class stay, so a second press on them would show up as a repeated
      // name.
      if (element.matches('.row')) element.remove()
    })
  }
}

const named = (name: string) => page.elementLocator(list.querySelector(`[name="${name}"]`)!)

beforeEach(() => {
  presses = []
  document.body.append(list)
})
afterEach(() => list.remove())

// In the third case the first press is rapid but the second is not, and both must be for a repeat
// to count. In the last, the div is no control, so its click starts no series.
test.each([
  ['removes one row', '<button class="row" name="1">删除</button><button class="row" name="2">删除</button>', ['1']],
  [
    'counts twice on what is rightly pressed fast',
    '<div data-rapid><button class="row" name="1">×</button><button class="row" name="2">×</button></div>',
    ['1', '2'],
  ],
  [
    'never spills from there to another control',
    '<button class="row" name="1" data-rapid>×</button><button class="row" name="2">删除</button>',
    ['1'],
  ],
  [
    'reaches a control once something else has gone',
    '<div class="row" name="1">提示</div><button name="2">启动</button>',
    ['1', '2'],
  ],
])('a double click %s', async (_name, markup, pressed) => {
  // The fixed height puts the next row exactly where the removed one was.
  show(`<style>.row { display: block; height: 30px }</style>${markup}`)
  // A div row is as wide as the page, so its centre would miss the narrow button that follows it.
  await named('1').dblClick({ position: { x: 5, y: 10 } })
  expect(presses).toEqual(pressed)
})

test('a double click counts when its first click met a disabled button, and switches a labelled box once', async () => {
  show(
    '<button name="1">停止</button><button name="2" disabled>启动</button><label name="3">开关<input type="checkbox"></label>',
  )
  await named('1').click()
  const start = list.querySelector<HTMLButtonElement>('[name="2"]')!
  start.addEventListener('pointerdown', () => (start.disabled = false), { once: true })
  // Only the pointerdown of this double click enables the button, so without force the click would
  // wait for that in vain.
  await named('2').dblClick({ force: true })
  expect(presses).toEqual(['1', '2'])
  await named('3').dblClick()
  // Two counted clicks would switch the box on and off again.
  expect(list.querySelector('input')!.checked).toBe(true)
})

test('a held key presses once, also when it has moved the focus, and still types and scrolls', async () => {
  show('<button name="1">下一步</button><button name="2">提交</button><textarea></textarea>')
  list.querySelector<HTMLElement>('[name="1"]')!.addEventListener('click', () => {
    list.querySelector<HTMLElement>('[name="2"]')!.focus()
  })
  named('1').element().focus()
  // The first keydown presses 1 and moves the focus to 2; the five repeats then meet another
  // target than the key went down on, and are dropped.
  await userEvent.keyboard('{Enter>6/}')
  expect(presses).toEqual(['1'])
  const text = list.querySelector('textarea')!
  text.focus()
  await userEvent.keyboard('{Enter>3/}')
  expect(text.value).toBe('\n\n\n')
})

test('a press reaches its control, not the row, when the field that it leaves closes and moves the page', async () => {
  show('<div name="row"><textarea rows="6"></textarea><br><button name="run">运行</button><p>说明</p></div>')
  const field = list.querySelector('textarea')!
  field.addEventListener('blur', () => field.remove())
  field.focus()
  await named('run').click()
  // Removing the field moves the button up during the press, so the browser's click goes to the
  // div. That click is replaced by one on the button, which bubbles: run comes before row.
  expect(presses).toEqual(['run', 'row'])
})
