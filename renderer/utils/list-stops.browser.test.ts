/*
 * Presses real keys in small lists and tables marked data-one-stop and checks which element has
 * the focus afterwards. Each test shows its markup between two plain buttons, "before" and
 * "after", which tell whether Tab entered or left the list. The steps within a test depend on each
 * other, as every key starts from where the last one left the focus.
 */
import { afterEach, expect, test } from 'vitest'
import { userEvent } from 'vitest/browser'

const area = document.createElement('section')
afterEach(() => area.remove())

/**
 * Replaces the markup of the one shared area and returns a lookup by id. The lookup asserts that
 * the element exists, so a wrong id fails only where the result is used.
 */
function show(markup: string) {
  area.innerHTML = `<button id="before">前</button>${markup}<button id="after">后</button>`
  document.body.append(area)
  return (id: string) => area.querySelector<HTMLElement>(`#${id}`)!
}

/**
 * Resolves to the id of whatever has the focus after the keys.
 */
async function press(keys: string) {
  await userEvent.keyboard(keys)
  return document.activeElement?.id
}

const BACK = '{Shift>}{Tab}{/Shift}'
const row = (id: number) =>
  `<tr id="row-${id}"><td>合约 ${id}</td><td><button id="close-${id}">平仓</button></td><td><button id="edit-${id}">编辑</button></td></tr>`

test('a table is one stop, and the arrow keys go where they point', async () => {
  const rows = [1, 2, 3].map(row).join('')
  const find = show(
    `<table data-one-stop><thead><tr><th><button id="sort">合约</button></th></tr></thead><tbody>${rows}</tbody></table>`,
  )
  find('before').focus()
  // The column is kept between rows: End goes from edit-2 to edit-3, and Home from close-3 to
  // close-1. Coming back by Tab from either side finds the control that was left.
  const pressed: [string, string][] = [
    ['{Tab}', 'close-1'],
    ['{ArrowRight}', 'edit-1'],
    ['{ArrowRight}', 'edit-1'],
    ['{ArrowDown}', 'edit-2'],
    ['{Tab}', 'after'],
    [BACK, 'edit-2'],
    ['{End}', 'edit-3'],
    ['{ArrowLeft}', 'close-3'],
    [BACK, 'before'],
    ['{Tab}', 'close-3'],
    ['{Home}', 'close-1'],
    ['{ArrowUp}', 'sort'],
    ['{ArrowDown}', 'close-1'],
  ]
  // The keys stand on both sides of the comparison, so that a failure names the step at which it
  // happened.
  for (const [keys, id] of pressed) expect(`${keys} ${await press(keys)}`).toBe(`${keys} ${id}`)
})

test('the row next to one that goes with its command is the same, whether the key comes before that or after it', async () => {
  const find = show(`<table data-one-stop><tbody>${[1, 2, 3, 4, 5].map(row).join('')}</tbody></table>`)
  // Removes a row while its button has the focus, then waits until the focus has come to rest on a
  // neighbouring row, which happens with a delay.
  const leave = async (id: number) => {
    find(`close-${id}`).focus()
    find(`row-${id}`).remove()
    await expect.poll(() => document.activeElement?.id).toMatch('row')
  }
  // The focus now waits on row 2, which took the place of row 1. ArrowDown must enter that row and
  // not skip to row 3.
  await leave(1)
  expect(await press('{ArrowDown}')).toBe('close-2')
  // No row follows the last one, so the focus waits on row 4: ArrowDown has nowhere to go, and
  // ArrowUp enters row 4 itself.
  await leave(5)
  expect(await press('{ArrowDown}')).toBe('row-4')
  expect(await press('{ArrowUp}')).toBe('close-4')

  // Behind a long command the focus waits on the row itself.
  const close = find('close-2') as HTMLButtonElement
  close.focus()
  // Here row 2 stays, only its button can't hold the focus, so ArrowDown goes on to row 3.
  close.disabled = true
  await expect.poll(() => document.activeElement?.id).toBe('row-2')
  expect(await press('{ArrowDown}')).toBe('close-3')
})

test('a scrolled list stays where it is when Tab enters it, and Tab leaves it whatever its last row shows', async () => {
  const entry = (id: number) => `<li><button id="open-${id}">打开</button><button class="pin">置顶</button></li>`
  const find = show(`<style>li:not(:focus-within) .pin { display: none }</style>
    <ul id="list" data-one-stop style="height: 100px; overflow: auto">${Array.from({ length: 100 }, (_, at) => entry(at)).join('')}</ul>`)
  find('open-50').focus()
  // Moves the list off the position that focusing scrolled to, so that any scrolling on entry
  // would show.
  find('list').scrollTop += 20
  const top = find('list').scrollTop
  find('before').focus()
  expect({ press: await press('{Tab}'), scrollTop: find('list').scrollTop }).toEqual({
    press: 'open-50',
    scrollTop: top,
  })
  // The last row shows its second button only once it has the focus, so the list's last control
  // changes while Tab is on its way out.
  expect({ press: await press('{Tab}'), scrollTop: find('list').scrollTop }).toEqual({ press: 'after', scrollTop: top })
  expect({ press: await press(BACK), scrollTop: find('list').scrollTop }).toEqual({ press: 'open-50', scrollTop: top })
  expect(await press(BACK)).toBe('before')
})

test('a field in a row keeps its own arrow keys', async () => {
  const find = show(
    '<ul data-one-stop><li><input id="name" value="螺纹" /></li><li><button id="open">打开</button></li></ul>',
  )
  find('name').focus()
  expect(await press('{ArrowDown}')).toBe('name')
  expect(await press('{Tab}')).toBe('after')
})

test('Tab enters a list at what is open, not at a switch that is on', async () => {
  // The switch that is on comes first in the list, so choosing by order or by aria-pressed would
  // end at the wrong row.
  const find = show(`<ul data-one-stop>
    <li><button id="pinned">螺纹</button><button aria-pressed="true">置顶</button></li>
    <li><button id="open" aria-current="true">原油</button><button aria-pressed="false">置顶</button></li></ul>`)
  find('before').focus()
  expect(await press('{Tab}')).toBe('open')
})
