/*
 * Drives the mounted composer in a real browser and checks what reaches its callbacks. The parent
 * built by mount keeps the draft in reactive props: an edit calls onChange, which writes
 * props.value, and the next render hands it back to the component. Network calls end in a stubbed
 * fetch that looks up its handler when the request is made, so a test fills in responses before it
 * types or uploads. Ordinary typing uses real key presses, while composition, paste and unusual
 * Enter keys are dispatched by hand on the textbox.
 */
import '@/renderer/styles/index.css'
import { afterEach, beforeEach, expect, onTestFinished, test, vi } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { render } from 'vitest-browser-vue'
import { h, nextTick, shallowReactive, shallowRef } from 'vue'
import type { UploadDraft } from '@/renderer/research/conversation-engine/drafts/composer-draft'
import { serializeInlineReference } from '@/renderer/research/conversation-engine/references/inline-reference'
import { showLocale } from '@/renderer/research/foundation/i18n'
import type { UserConfig } from '@/renderer/research/foundation/records/user'
import { setWindowFocus } from '@/renderer/utils/testing/window-focus'
import ChatComposer from './ChatComposer.vue'
import type { ComposerHandle, ComposerProps } from './contract'

/**
 * The label equals the path because that is the link an upload yields when its answer carries a
 * path and no label.
 */
const link = (path: string) => serializeInlineReference({ kind: 'file', path, label: path })
const editor = page.getByRole('textbox')
const chips = () => document.querySelectorAll('.inline-reference-chip').length

/**
 * Keyed by what follows "/api/" in the path. A handler gets the q parameter and the request body.
 * A request without a handler is answered with an empty object.
 */
let responses: Record<string, (query: string | null, body: unknown) => unknown>
beforeEach(() => {
  responses = {}
  vi.stubGlobal('fetch', async (url: string, request?: RequestInit) => {
    // The base is needed because the URL constructor throws on a relative address.
    const { pathname, searchParams } = new URL(url, location.href)
    // Awaiting the handler lets a test hold an answer back by returning a promise that it settles
    // later.
    const body = await responses[pathname.replace(/^.*\/api\//, '')]?.(searchParams.get('q'), request?.body)
    // A handler that returns a Response sets the status itself, which is how a test makes a
    // request fail.
    return body instanceof Response ? body : Response.json(body ?? {})
  })
})
afterEach(() => void vi.unstubAllGlobals())

/**
 * Values in given come last and so replace the defaults, callbacks included. Changing the returned
 * props later acts like a change made by the parent.
 */
function mount(given: Partial<ComposerProps> = {}) {
  const sent: string[] = []
  const handle = shallowRef<ComposerHandle>()
  const props: ComposerProps = shallowReactive({
    value: '',
    scopeKey: 'one',
    models: [{ id: 'm', name: 'M' }],
    config: { model_id: 'm' },
    onChange: (text: string) => (props.value = text),
    // Records the draft as it stands at the moment of sending and does not clear it, so the sent
    // text is still in props.value afterwards.
    onSubmit: () => void sent.push(props.value),
    ...given,
  })
  // Spreading props inside the render function reads them during rendering, so a later assignment
  // to one of them renders the composer again.
  render(() =>
    h('div', { class: 'yune-next-root', style: 'padding-top: 400px' }, [
      h(ChatComposer, { ...props, ref: handle }),
      h('div', { id: 'yune-next-overlay-root' }),
    ]),
  )
  return { props, sent, handle }
}

const dispatch = (event: Event) => editor.element().dispatchEvent(event)
/**
 * Built by hand so that a test can set repeat or keyCode. It must be cancelable, or a handler's
 * preventDefault would have no effect.
 */
const pressEnter = (init: KeyboardEventInit) =>
  dispatch(new KeyboardEvent('keydown', { key: 'Enter', bubbles: true, cancelable: true, ...init }))
/**
 * Only marks the start or end of a composition; it enters no text.
 */
const compose = (type: 'start' | 'end') => dispatch(new CompositionEvent(`composition${type}`, { bubbles: true }))

test('a chip is one character under the caret, backspace, undo and paste', async () => {
  const { props, handle, sent } = mount({ value: `a${link('x.md')}` })
  handle.value!.focus()
  // The caret starts at the end. ArrowLeft crosses the whole chip, the dash lands between "a" and
  // the chip, ArrowRight crosses it again and Backspace removes it in one go.
  await userEvent.keyboard('{ArrowLeft}-{ArrowRight}{Backspace}')
  expect({ props: props.value, chips: chips() }).toEqual({ props: 'a-', chips: 0 })
  // Undo brings back the chip but keeps the dash, so typing and deleting are separate steps in the
  // history.
  await userEvent.keyboard('{Control>}z{/Control}')
  expect(props.value).toBe(`a-${link('x.md')}`)
  // With Caps Lock on, Shift makes a small letter.
  const redoKey = { key: 'z', keyCode: 90, ctrlKey: true, shiftKey: true, bubbles: true, cancelable: true }
  dispatch(new KeyboardEvent('keydown', redoKey))
  expect(props.value).toBe('a-')
  // Undoes the redone deletion, so that the paste below meets the x.md chip and makes two.
  await userEvent.keyboard('{Control>}z{/Control}')

  const clipboardData = new DataTransfer()
  clipboardData.setData('text/plain', link('y.md'))
  dispatch(new ClipboardEvent('paste', { clipboardData, bubbles: true, cancelable: true }))
  await expect.poll(chips).toBe(2)
  const remove = page.getByRole('button', { name: '移除引用 x.md' }).element() as HTMLElement
  // With focus on the remove button, Enter must press that button and not send the message, hence
  // the empty sent list.
  remove.focus()
  await userEvent.keyboard('{Enter}')
  expect({ props: props.value, sent }).toEqual({ props: `a-${link('y.md')}`, sent: [] })
  // Backspace at the start and the last Delete at the end find nothing to remove. Between them "a"
  // and then the chip go, which leaves the dash.
  await userEvent.keyboard('{Home}{Backspace}{Delete}{End}{ArrowLeft}{Delete}{Delete}')
  expect(props.value).toBe('-')
})

test('Enter sends, but not while held, composing or confirming a candidate', async () => {
  const { sent, props, handle } = mount({ value: 'hi' })
  handle.value!.focus()
  // A held key repeats its keydown, and one long press must not send again.
  pressEnter({ repeat: true })
  // Here no composition is open, so the key code alone has to stop the sending.
  pressEnter({ keyCode: 229 })
  compose('start')
  pressEnter({})
  compose('end')
  expect({ sent, props: props.value }).toEqual({ sent: [], props: 'hi' })
  // Shift+Enter breaks the line and the plain Enter sends, which also shows that the composition
  // above left the editor usable.
  await userEvent.keyboard('{Shift>}{Enter}{/Shift}x{Enter}')
  expect(sent).toEqual(['hi\nx'])
})

test('text that joins the message disturbs neither the caret nor an input method, and is kept', async () => {
  const { props, handle } = mount({ value: 'typed' })
  handle.value!.focus()
  compose('start')
  // Written to the props directly, as a parent would, and not through the editor. The tick then
  // delivers it while the composition is still open.
  props.value += ' joined'
  await nextTick()
  compose('end')
  // The dash shows where the caret is: still after "typed", not after the text that joined.
  await userEvent.keyboard('-')
  expect(props.value).toBe('typed- joined')
})

test('cells of a spreadsheet are pasted as text, not as their picture; a copied file is uploaded', async () => {
  const onUploadsChange = vi.fn()
  const { props, handle } = mount({ uploadScope: { userId: 1, sessionId: 's', draftId: null }, onUploadsChange })
  await expect.poll(() => handle.value!.uploadLimitsReady).toBe(true)
  // Puts a picture beside the given texts on the clipboard, so only the texts can decide between
  // pasting and uploading.
  const paste = (texts: Record<string, string>) => {
    const clipboardData = new DataTransfer()
    for (const [type, text] of Object.entries(texts)) clipboardData.setData(type, text)
    clipboardData.items.add(new File(['x'], 'image.png', { type: 'image/png' }))
    dispatch(new ClipboardEvent('paste', { clipboardData, bubbles: true, cancelable: true }))
  }
  // An HTML table comes along, so the plain text is inserted and the picture is left out.
  paste({ 'text/plain': '螺纹钢 3520', 'text/html': '<table><td>螺纹钢<td>3520</table>' })
  expect({ props: props.value, calls: onUploadsChange.mock.calls }).toEqual({ props: '螺纹钢 3520', calls: [] })
  // The text merely names the file and no HTML comes with it, so the file is uploaded and its name
  // is not typed into the draft.
  paste({ 'text/plain': 'image.png' })
  expect({ props: props.value, callCount: onUploadsChange.mock.calls.length }).toEqual({
    props: '螺纹钢 3520',
    callCount: 1,
  })
})

test('files go where the caret stood when they were chosen, in their order, while the user types on', async () => {
  // Maps a file name to the function that completes its upload, so the test decides the order in
  // which the uploads end.
  const finish: Record<string, () => void> = {}
  responses['workspace/uploads'] = (_, body) => {
    const { name: path } = JSON.parse(body as string)
    return new Promise((done) => {
      finish[path] = () => done({ id: path, status: 'ready', reference: { kind: 'file', path } })
    })
  }
  const { props, handle } = mount()
  await expect.poll(() => handle.value!.uploadLimitsReady).toBe(true)
  await editor.click()
  await userEvent.keyboard('one thr')
  // Both files belong after "one thr". The "ee" typed next must end up behind them.
  handle.value!.upload([new File(['x'], '1.csv'), new File(['x'], '2.csv')])
  await userEvent.keyboard('ee')
  handle.value!.upload([new File(['x'], '3.csv')])
  // The requests go out asynchronously, and finish has no entry for a file until its request
  // arrives.
  await expect.poll(() => Object.keys(finish)).toHaveLength(3)
  // Edits on both sides of the waiting places, then leaves the caret before the "r" of "four".
  await userEvent.keyboard('{Home}A {End} four{ArrowLeft}')
  // The last file finishes first. A dash after each arrival marks the caret, so "fou---r" proves
  // that no insert moved it.
  for (const path of ['3.csv', '1.csv', '2.csv']) {
    finish[path]()
    await expect.poll(() => props.value).toContain(link(path))
    await userEvent.keyboard('-')
  }
  expect(props.value).toBe(`A one thr${link('1.csv')}${link('2.csv')}ee${link('3.csv')} fou---r`)
})

test('a file that is saved during a composition is attached when the composition ends', async () => {
  responses['workspace/uploads'] = () => ({ id: 'u', status: 'ready', reference: { kind: 'file', path: 'a.csv' } })
  const onUploadsChange = vi.fn<NonNullable<ComposerProps['onUploadsChange']>>()
  const { props, handle } = mount({ uploadScope: { userId: 1, sessionId: 's', draftId: null }, onUploadsChange })
  await expect.poll(() => handle.value!.uploadLimitsReady).toBe(true)
  compose('start')
  handle.value!.upload([new File(['x'], 'a.csv')])
  // The second argument of the latest call holds the uploads. Waiting for "ready" makes sure that
  // the empty draft below is due to the composition and not to a slow upload.
  await expect.poll(() => onUploadsChange.mock.lastCall?.[1][0].status).toBe('ready')
  expect(props.value).toBe('')
  compose('end')
  await expect.poll(() => props.value).toBe(link('a.csv'))
})

test('a file that is saved while the agent asks is attached once the question is answered, whatever was open meanwhile', async () => {
  responses['workspace/uploads'] = () => ({ id: 'u', status: 'ready', reference: { kind: 'file', path: 'a.csv' } })
  // Plays the parent's store of upload drafts, one list for each session.
  const stored: Record<string, readonly UploadDraft[]> = {}
  const { props, handle } = mount({
    messageBlocked: false,
    uploadScope: { userId: 1, sessionId: 'one', draftId: null },
    onUploadsChange: ({ sessionId }, uploads) => (stored[sessionId!] = uploads),
  })
  // Switches conversations as a parent would, with an empty draft and the uploads stored for that
  // session.
  const open = (scopeKey: string, fields: Partial<ComposerProps> = {}) =>
    Object.assign(props, {
      scopeKey,
      value: '',
      uploads: stored[scopeKey],
      ...fields,
      uploadScope: { userId: 1, sessionId: scopeKey, draftId: null },
    })
  await expect.poll(() => handle.value!.uploadLimitsReady).toBe(true)
  handle.value!.upload([new File(['x'], 'a.csv')])
  // Blocked right after the upload starts, before its answer can arrive.
  props.messageBlocked = true
  await expect.poll(() => stored.one[0].status).toBe('ready')
  open('two', { messageBlocked: false })
  // Without this tick both switches would fall into one render, and the composer would never see
  // the other conversation.
  await nextTick()
  open('one', { messageBlocked: true })
  await nextTick()
  expect(props.value).toBe('')
  props.messageBlocked = false
  await expect.poll(() => props.value).toBe(link('a.csv'))
  // The attached file has left the stored drafts, and nothing was stored for conversation "two".
  expect(stored).toEqual({ one: [] })
})

test('a file or an asset is cited also while the agent asks', async () => {
  const { props, handle } = mount({ messageBlocked: true })
  expect(handle.value!.addReference({ kind: 'file', path: 'x.md', label: 'x.md' })).toBe(true)
  expect(props.value).toBe(link('x.md'))
})

test('a chip shortens the name of its asset, never the kind before it', async () => {
  showLocale('en')
  // The locale is shared by the tests here, so it is put back even when this one fails.
  onTestFinished(() => showLocale('zh-CN'))
  const label = 'Double moving average'
  mount({ value: serializeInlineReference({ kind: 'asset', assetKind: 'strategy_backtest', id: 'b', label }) })
  const chip = page.getByRole('button', { name: `Open reference Strategy Backtest · ${label}` })
  await expect.element(chip.getByText('Strategy Backtest ·')).toBeVisible()
  const name = chip.getByText(label).element().parentElement!
  // scrollWidth measures the full name and clientWidth the part on show, so more than half of the
  // name must stay visible.
  expect(name.clientWidth).toBeGreaterThan(name.scrollWidth / 2)
})

test('a stale search is ignored, and one failed search leaves the results of the other', async () => {
  let finishStale: ((body: unknown) => void) | undefined
  const found = (name: string) => ({ entries: [{ name, path: name, type: 'file' }] })
  // The search for "a" stays open until finishStale is called, while a longer query is answered at
  // once.
  responses['workspace/search'] = (query) =>
    query === 'a' ? new Promise((done) => (finishStale = done)) : found('ab.png')
  responses['asset-references/search'] = () => new Response('', { status: 502 })
  const { props, sent } = mount()
  await editor.click()
  await userEvent.keyboard('@a')
  // The request for "a" must be on its way before more is typed, or there would be no stale answer
  // to ignore.
  await expect.poll(() => finishStale).toBeDefined()
  // Enter comes while the search still runs and must neither send nor break the line, so the "b"
  // extends the query to "ab".
  await userEvent.keyboard('{Enter}b')
  await expect.element(page.getByText('搜索失败：工作区暂不可用')).toBeVisible()
  // The old answer arrives after the newer one. If it were accepted, Enter would cite stale.md.
  finishStale!(found('stale.md'))
  await userEvent.keyboard('{Enter}')
  expect(props.value).toBe(link('ab.png'))

  // The list is closed now, so this Enter tries to send. The model does not take the cited
  // picture, and a notice appears instead.
  await userEvent.keyboard('{Enter}')
  await expect.element(page.getByText('当前模型仅支持文本')).toBeVisible()
  expect(sent).toEqual([])
})

test('behind another window the list keeps its choice, and stays closed', async () => {
  const entries = ['a.md', 'b.md'].map((name) => ({ name, path: name, type: 'file' }))
  responses['workspace/search'] = () => ({ entries })
  const { props, sent } = mount()
  async function switchWindows() {
    await setWindowFocus(false)
    await setWindowFocus(true)
  }
  await editor.click()
  await userEvent.keyboard('@m')
  await expect.element(page.getByRole('option', { name: /b\.md/ })).toBeVisible()
  // Moves from a.md to b.md, so a choice reset by the change of windows would show up as a.md.
  await userEvent.keyboard('{ArrowDown}')
  await switchWindows()
  await userEvent.keyboard('{Enter}')
  expect(props.value).toBe(link('b.md'))
  await userEvent.keyboard(' @m')
  await expect.element(page.getByRole('option', { name: /a\.md/ })).toBeVisible()
  await userEvent.keyboard('{Escape}')
  await switchWindows()
  await userEvent.keyboard('{Enter}')
  expect(sent).toEqual([`${link('b.md')} @m`])
})

test('Enter on a skill sends it at once; Tab takes the example prompt', async () => {
  // The chip is labelled "recap" after the folder in this path, not after the name "Other" in the
  // search answer.
  const path = 'Skills/CustomSkills/recap/SKILL.md'
  responses['workspace/skills/search'] = () => ({ items: [{ source: 'personal_skill', path, name: 'Other' }] })
  const { props, sent } = mount({ cards: [{ id: 'c', type: 'fetch', title: '', description: '', prompt: 'Try me' }] })
  await editor.click()
  // Tab in the empty editor fills in "Try me", and the typing goes on behind it.
  await userEvent.keyboard('{Tab} /rec')
  await expect.element(page.getByRole('option', { name: /recap/ })).toBeVisible()
  await userEvent.keyboard('{Enter}')
  await expect.poll(() => sent).toEqual([`Try me ${serializeInlineReference({ kind: 'skill', path, label: 'recap' })}`])
  expect(props.value).toBe(sent[0])
})

test('a message can be sent while its conversation loads, but no command', async () => {
  const onCommand = vi.fn()
  const { props, sent, handle } = mount({ value: 'hi', commandsDisabled: true, onCommand })
  handle.value!.focus()
  pressEnter({})
  // The new draft comes from the parent, so a tick must pass before the editor holds it and Enter
  // can act on it.
  props.value = '/stop'
  await nextTick()
  pressEnter({})
  expect({ sent, value: props.value, commands: onCommand.mock.calls }).toEqual({
    sent: ['hi'],
    value: '/stop',
    commands: [],
  })
})

test('a command picked by Enter leaves no text behind', async () => {
  const onCommand = vi.fn()
  const { props } = mount({ hasSession: true, onCommand })
  await editor.click()
  await userEvent.keyboard('/com')
  await expect.element(page.getByRole('option', { name: /压缩上下文/ })).toBeVisible()
  // "next" is typed straight after Enter, so the command's text has to be gone before the
  // following key arrives.
  await userEvent.keyboard('{Enter}next')
  expect({ commands: onCommand.mock.calls, value: props.value }).toEqual({ commands: [['/compact']], value: 'next' })
})

test('Enter on a typed command that is unavailable sends nothing else, unless the user moves on to it', async () => {
  const path = 'Skills/CustomSkills/recap/SKILL.md'
  responses['workspace/skills/search'] = () => ({ items: [{ source: 'personal_skill', path, name: 'Other' }] })
  const onCommand = vi.fn()
  const { props, sent } = mount({ busy: true, hasSession: true, onCommand })
  await editor.click()
  await userEvent.keyboard('/compact')
  // Waits for the skill to be listed, since that is the entry Enter could pick by mistake.
  await expect.element(page.getByRole('option', { name: /recap/ })).toBeVisible()
  await userEvent.keyboard('{Enter}{Tab}')
  expect({ value: props.value, sent, commands: onCommand.mock.calls }).toEqual({
    value: '/compact',
    sent: [],
    commands: [],
  })
  // ArrowDown is the deliberate move to the skill, after which Enter sends it.
  await userEvent.keyboard('{ArrowDown}{Enter}')
  await expect.poll(() => sent).toHaveLength(1)
})

test('arrow keys choose the effort in the open menu, and Enter closes it', async () => {
  const thinking = { levels: ['low', 'medium', 'high'], default: 'low' }
  const { props } = mount({
    models: [{ id: 'm', name: 'M', thinking }],
    // Writes the patch back, so the checked radio follows the configuration as it would after a
    // real save.
    async onConfig(patch) {
      props.config = { ...props.config, ...patch }
    },
  })
  const trigger = page.getByRole('button', { name: '选择模型与思考强度' })
  await trigger.click()
  await expect.element(page.getByRole('radio', { name: 'M' })).toHaveFocus()
  await userEvent.keyboard('{Tab}{Tab}')
  for (const name of ['中', '高']) {
    await userEvent.keyboard('{ArrowRight}')
    // An exact match is needed, as a name otherwise also matches when it only contains the
    // character.
    await expect.element(page.getByRole('radio', { name, exact: true })).toBeChecked()
  }
  await userEvent.keyboard('{Enter}')
  await expect.element(trigger).toHaveFocus()
  expect(props.config.thinking_level).toBe('high')
})

test('the model, the effort and the threshold reach the configuration; a failed save shows the saved value again', async () => {
  const compaction = { uses_default: true, threshold_percent: 80, default_threshold_percent: 80 }
  // Only a patch with compaction is rejected. The others succeed without being written back, so
  // the configuration keeps naming "m", the model that has effort levels.
  const onConfig = vi.fn(async ({ compaction }: Partial<UserConfig>) => {
    if (compaction) throw new Error('保存失败了')
  })
  const thinking = { levels: ['low', 'high'], default: 'low' }
  const models = [
    { id: 'm', name: 'M', thinking },
    { id: 'n', name: 'N' },
  ]
  mount({ models, config: { model_id: 'm', compaction }, onConfig })
  await page.getByRole('button', { name: '选择模型与思考强度' }).click()
  await expect.element(page.getByRole('radio', { name: 'M' })).toHaveFocus()
  await page.getByRole('radio', { name: 'N' }).click()
  await page.getByRole('radio', { name: '高' }).click()
  await expect.element(page.getByRole('button', { name: '选择模型与思考强度' })).toHaveFocus()
  // Tab alone passes the ring, whose slider changes the whole account.
  await userEvent.keyboard('{Tab}')
  expect(page.getByRole('slider').elements()).toHaveLength(0)
  await userEvent.keyboard('{Enter}')
  await expect.element(page.getByRole('slider')).toHaveFocus()
  // One step down from 80 asks for 79. The save is rejected, and the slider returns to 80.
  await userEvent.keyboard('{ArrowLeft}')
  await expect.element(page.getByRole('alert')).toHaveTextContent('保存失败了')
  await expect.element(page.getByRole('slider')).toHaveValue('80')
  // Each call has one argument, so flattening gives the patches in the order they were sent.
  expect(onConfig.mock.calls.flat()).toEqual([
    { model_id: 'n' },
    { thinking_level: 'high' },
    { compaction: { ...compaction, uses_default: false, threshold_percent: 79 } },
  ])
  await userEvent.keyboard('{Tab}')
  await expect.element(page.getByRole('slider')).not.toBeInTheDocument()
})
