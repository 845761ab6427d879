/*
 * Checks where the focus lands once the control that had it is disabled, removed, hidden or moved.
 * Each test fills one shared section with markup, focuses a control, changes the page and looks at
 * the focused element. Polling awaits a focus that timers bring back; a pause of 300 ms, enough
 * for the grace of 50 ms and two checks 100 ms apart, shows that none has come.
 */
import { afterEach, expect, test } from 'vitest'
import { userEvent } from 'vitest/browser'

const area = document.createElement('section')
afterEach(() => area.remove())

function show(markup: string) {
  area.innerHTML = markup
  document.body.append(area)
  return (selector: string) => area.querySelector<HTMLButtonElement>(selector)!
}
/**
 * The body has no id, so '' means that no control has the focus.
 */
const focused = () => expect.poll(() => document.activeElement?.id)

test('a control that its command disables gets the focus back, unless the user has moved on', async () => {
  const find = show('<button id="save">保存</button><button id="other">其他</button>')
  const save = find('#save')
  save.focus()
  save.disabled = true
  await focused().toBe('')
  save.disabled = false
  await focused().toBe('save')
  save.disabled = true
  await userEvent.keyboard('{Tab}')
  find('#other').focus()
  save.disabled = false
  await new Promise((resolve) => setTimeout(resolve, 300))
  expect(document.activeElement?.id).toBe('other')
})

test('behind a long command the focus waits on the row, and goes back to a control that is enabled again', async () => {
  const find = show('<ul><li id="row"><button id="start">启动</button></li></ul>')
  find('#start').focus()
  find('#start').disabled = true
  await focused().toBe('row')
  find('#start').disabled = false
  await focused().toBe('start')
})

test('without its row the focus goes to the next one, then to the heading, and never to another command', async () => {
  const row = (id: number) => `<li id="row-${id}"><button id="close-${id}">平仓</button></li>`
  const find = show(`<h2 id="heading">持仓</h2><ul>${row(1)}${row(2)}</ul><p><button id="stop">停止</button></p>`)
  find('#close-1').focus()
  // Rows are tried from the lost one onwards, so row-2 follows row-1. Once both are gone, the
  // search climbs from the list to the section, which has the heading.
  find('#row-1').remove()
  await focused().toBe('row-2')
  find('#row-2').remove()
  await focused().toBe('heading')
  find('#stop').focus()
  find('p').innerHTML = '<button id="start">启动</button>'
  await focused().toBe('heading')
})

test('a page that is opened from another one gets the focus once it has loaded, not the menu beside it', async () => {
  const find = show('<nav><h2>会话</h2></nav><main><article><button id="open">打开</button></article></main>')
  find('#open').focus()
  // The hidden heading does not count, and the search ends at main, short of the menu's heading.
  // Main itself would get the focus only after 1000 ms.
  find('main').innerHTML = '<div hidden><h1>因子库</h1></div>加载中'
  await new Promise((resolve) => setTimeout(resolve, 300))
  expect(document.activeElement).toBe(document.body)
  find('main').insertAdjacentHTML('beforeend', '<h1 id="name">动量因子</h1>')
  await focused().toBe('name')
})

test('a side of the client whose frame comes late gets the focus, too', async () => {
  const find = show('<div id="side"><header><button id="research">投资研究</button></header><main></main></div>')
  find('#research').focus()
  find('#side').innerHTML = '加载中'
  // Longer than the patience of 1000 ms. While no page is found, each check starts that time anew;
  // otherwise the empty main would take the focus before its heading comes.
  await new Promise((resolve) => setTimeout(resolve, 1200))
  find('#side').innerHTML = '<main></main>'
  await new Promise((resolve) => setTimeout(resolve, 300))
  find('main').innerHTML = '<h1 id="name">策略库</h1>'
  await focused().toBe('name')
})

test('the focus stays in a popup, which would close without it', async () => {
  const find = show('<h2>资产</h2><div id="popup" role="dialog"><button id="clear">清空</button><input /></div>')
  find('#clear').focus()
  // The search ends at the popup, so the heading outside is out of reach, and the input is passed
  // over as another control.
  find('#clear').remove()
  await focused().toBe('popup')
})

test('when a dialog closes whose opener has gone, the focus goes to where that was', async () => {
  const find = show(
    `<h2>资产</h2><ul><li id="row-1"><button id="delete">删除</button></li><li id="row-2"></li></ul>
    <div role="dialog" tabindex="-1">${'<input>'.repeat(6)}</div>`,
  )
  find('#delete').focus()
  // Six fields are more than the five places remembered, but they share the dialog's single place,
  // so that of the delete button is kept.
  for (const field of area.querySelectorAll('input')) field.focus()
  // As by a second click on a button that the first one has disabled.
  find('div').focus()
  find('#row-1').remove()
  find('div').remove()
  await focused().toBe('row-2')
})

test('a popup that closes when the user clicks beside it leaves the focus there', async () => {
  const find = show('<h2>持仓</h2><p>说明</p><div><input id="search"></div>')
  await userEvent.type(find('#search'), '螺纹')
  // Removes the field while the press is being handled, when a lost focus starts no checks.
  document.addEventListener('pointerdown', () => find('div').remove(), { once: true })
  await userEvent.click(find('p'))
  await new Promise((resolve) => setTimeout(resolve, 300))
  expect(document.activeElement).toBe(document.body)
})

test('the focus is left to a user who has pressed the pointer elsewhere', async () => {
  const find = show('<h2>持仓</h2><p>说明</p><button id="close">平仓</button>')
  find('#close').focus()
  find('#close').remove()
  // One turn of the event loop, meant to stay within the grace of 50 ms, so that the press cancels
  // the timer before any check.
  await new Promise((resolve) => setTimeout(resolve))
  find('p').dispatchEvent(new PointerEvent('pointerdown', { bubbles: true }))
  await new Promise((resolve) => setTimeout(resolve, 300))
  expect(document.activeElement).toBe(document.body)
})

test('a control keeps the focus when a refresh sorts its row elsewhere', async () => {
  const row = (id: number) => `<li id="row-${id}"><button id="close-${id}">平仓</button></li>`
  const find = show(`<ul>${row(1)}${row(2)}</ul>`)
  find('#close-2').focus()
  find('ul').prepend(find('#row-2'))
  // The focus comes back in a microtask queued during the move, which runs before the test
  // resumes. Polling would hide a delay.
  await Promise.resolve()
  expect(document.activeElement?.id).toBe('close-2')
})

test('a panel that closes gives the focus to the page beside it', async () => {
  const find = show('<nav><h2>会话</h2></nav><main id="page"></main><aside><button id="close">收起</button></aside>')
  find('#close').focus()
  find('aside').inert = true
  await new Promise((resolve) => setTimeout(resolve, 300))
  // While inert, the button counts as disabled and is waited for. Once hidden, it counts as gone,
  // and the page is sought instead.
  find('aside').hidden = true
  await focused().toBe('page')
})

test('a control keeps the focus when its section is hidden for a moment', async () => {
  const find = show('<p><button id="sort">合约</button></p>')
  find('#sort').focus()
  find('p').hidden = true
  // The browser notices when it draws the page.
  await new Promise((resolve) => document.addEventListener('focusout', resolve, { once: true }))
  find('p').hidden = false
  await focused().toBe('sort')
})

test('the focus goes back to the page when the overlay that had it has gone', async () => {
  const find = show('<button id="connect">连接</button>')
  const overlay = document.createElement('div')
  overlay.innerHTML = '<button>急停</button>'
  // As a child of the body, the overlay is a layer of its own, so the place in the section is
  // remembered beside the one in the overlay.
  document.body.append(overlay)
  find('#connect').focus()
  overlay.querySelector('button')!.focus()
  overlay.remove()
  await focused().toBe('connect')
})
