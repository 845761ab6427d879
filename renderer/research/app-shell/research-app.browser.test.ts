/*
 * Runs the whole research app in a browser with the real router and a fake service behind `fetch`.
 * Each test changes entries of `responses`, opens a path with `openApp` and then checks the route,
 * the page on screen and the log in `requests`. Overrides have to be in place before the request
 * they concern, so most are set before `openApp`. Tests about timing hold a response back with
 * `deferredResponse` and release it at the moment they examine.
 */
import { createPinia } from 'pinia'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { page } from 'vitest/browser'
import { render } from 'vitest-browser-vue'
import { RouterView } from 'vue-router'
import { fakeAssetService } from '@/renderer/research/documents/testing/fake-assets'
import { dispatchHostMessage } from '@/renderer/research/foundation/embedding'
import { apiMessage } from '@/renderer/research/foundation/messages/lookups'
import { embedModeState } from '@/renderer/shell/embed-mode'
import { router } from '@/renderer/shell/router'

const CAPABILITIES = {
  edition: 'corvane',
  markets: ['stock'],
  locales: ['zh-CN'],
  default_market: 'stock',
  default_locale: 'zh-CN',
  currency: 'CNY',
}
/**
 * Ids have two characters, an "s" and a digit: the fake `fetch` matches that pattern, and the
 * session response takes the last two characters of the request.
 */
const session = (id: string) => ({
  id,
  title: id,
  pinned: false,
  active_run_id: null,
  path_revision: '1',
  updated_at: '',
})

/** A minimal research service for the start-up; tests override single responses. */
let responses: Record<string, (body: Record<string, string>) => unknown>
/**
 * Entries look like `GET /sessions/s1`, without the query, in the order of the calls.
 */
const requests: string[] = []
const asked = (request: string) => requests.filter((seen) => seen === request).length

vi.stubGlobal('fetch', async (url: string, { method = 'GET', body, signal }: RequestInit = {}) => {
  const path = new URL(url).pathname.replace(/^.*\/yune\/api/, '')
  requests.push(`${method} ${path}`)
  // `/sessions/s1/turns` is looked up as `/sessions/:id/turns`. The method plays no part in the
  // lookup, and an unknown path gets an empty object.
  const response = responses[path.replace(/\/s\d/, '/:id')] ?? (() => ({}))
  const reported = await response(JSON.parse(String(body ?? '{}')))
  // Checked after the wait, so a request that was aborted meanwhile rejects, as with a real
  // `fetch`.
  signal?.throwIfAborted()
  // A test returns a `Response` itself when it needs a status such as 500; other values become
  // JSON with status 200.
  return reported instanceof Response ? reported : Response.json(reported)
})

function deferredResponse() {
  // The executor of a promise runs at once, so `resolve` is set before the function returns.
  let resolve!: (response: object) => void
  const promise = new Promise<object>((settle) => (resolve = settle))
  return { promise, resolve }
}

const bridge = {
  platform: 'win32',
  setTitleBarTheme() {},
  updateDialogState() {},
  onBeforeWindowClose() {},
  clearAuthToken: vi.fn(async () => {}),
}
const logout = vi.fn(async () => {})
const at = () => router.currentRoute.value.fullPath
const shown = (name: string) => page.elementLocator(document.body).getByText(name)
/**
 * Undefined while no research page is on screen, as during the start or on a page outside
 * research.
 */
const appPage = () => document.querySelector('main[data-app-page]')?.getAttribute('data-app-page')
let app: ReturnType<typeof render>

async function openApp(path: string) {
  // The route is settled before rendering, so the app starts on this path and not on that of the
  // previous test.
  await router.push(path)
  app = render(RouterView, { global: { plugins: [createPinia(), router] } })
}

beforeEach(() => {
  vi.stubGlobal('desktopApi', { ...bridge, logout })
  localStorage.setItem('token', 't')
  localStorage.setItem('userid', '7')
  // Emptied in place, because the fake `fetch` and `asked` hold on to this array.
  requests.length = 0
  // Built anew for each test, so that no override reaches the next one.
  responses = {
    '/capabilities': () => CAPABILITIES,
    '/auth/me': () => ({ user: { id: '7', username: '林越' } }),
    '/models': () => ({ models: [{ id: 'm1', name: 'M1' }], default_model_id: 'm1' }),
    '/user/config': () => ({ model_id: '' }),
    '/sessions': () => ({ sessions: [session('s1'), session('s2')], next_cursor: null, has_more: false }),
    '/sessions/start': () => ({ session: session('s3'), submission: {} }),
    '/sessions/:id': () => ({
      session: session(requests.at(-1)!.slice(-2)),
      queue: { messages: [], paused: false, active_run_id: null },
      user_inputs: { requests: [], blocked: false },
    }),
    '/sessions/:id/turns': () => ({ path_revision: '1', turns: [] }),
    '/sandbox/prewarm': () => ({ accepted: true }),
  }
})
afterEach(async () => {
  await app.unmount()
  localStorage.clear()
  sessionStorage.clear()
  vi.clearAllMocks()
})

test('a prompt in the URL becomes the first message of a new conversation', async () => {
  const start = vi.fn(responses['/sessions/start'])
  responses['/sessions/start'] = start
  await openApp('/chat?prompt=查基差')
  await vi.waitFor(() => expect(at()).toBe('/chat/s3'))
  // Comparing the whole list also proves that there was only one start. The model is the service's
  // default, as the saved `model_id` is empty.
  expect(start.mock.calls.map(([{ text, model_id }]) => [text, model_id])).toEqual([['查基差', 'm1']])
})

test('on other pages the latest conversation is selected, and the host can open it', async () => {
  await openApp('/factors')
  // The path names no session, so the first one in the list is read.
  await vi.waitFor(() => expect(asked('GET /sessions/s1')).toBe(1))
  expect(appPage()).toBe('factors')
  dispatchHostMessage({ type: 'corvane:navigate', path: '/chat' })
  await vi.waitFor(() => expect({ at: at(), appPage: appPage() }).toEqual({ at: '/chat/s1', appPage: 'chat' }))
  dispatchHostMessage({ type: 'corvane:session-open', id: 's2' })
  await vi.waitFor(() => expect(asked('GET /sessions/s2')).toBe(1))
  // A path without an id begins a new draft, although `s2` was selected.
  await router.push('/chat')
  await vi.waitFor(() => expect(at()).toMatch(/^\/chat\?draft=/))
})

test.each(['/account-overview', '/strategies'])(
  'a conversation that begins while its user is asked on the way to %s keeps nobody here',
  async (target) => {
    // Held back so that the conversation begins only once the leave dialog is open.
    const begun = deferredResponse()
    responses['/sessions/start'] = () => begun.promise
    fakeAssetService('factor')
    await openApp('/chat?prompt=查基差')
    await vi.waitFor(() => expect(asked('POST /sessions/start')).toBe(1))
    await router.push('/factors/a1')
    // Typing creates the unsaved change that makes leaving ask.
    await page.getByRole('textbox', { name: '代码编辑器' }).fill('typed')
    // Not awaited: the navigation settles only after the dialog is answered, further down.
    void router.push(target)
    const leave = page.getByRole('button', { name: '保存并离开' })
    await expect.element(leave).toBeVisible()
    begun.resolve({ session: session('s3'), submission: {} })
    // Once `s3` is read, the new conversation has taken over while the navigation still waits.
    // Writing it into the route now would cancel that navigation.
    await vi.waitFor(() => expect(asked('GET /sessions/s3')).toBe(1))
    await leave.click()
    // The exact path is expected, so the new session must not show up in it either.
    await vi.waitFor(() => expect(at()).toBe(target), 5000)
  },
)

test('going back through a library leads to the new conversation that was left there', async () => {
  await openApp('/chat')
  await vi.waitFor(() => expect(at()).toMatch(/^\/chat\?draft=/))
  const draft = at()
  dispatchHostMessage({ type: 'corvane:navigate', path: '/factors' })
  await vi.waitFor(() => expect(appPage()).toBe('factors'))
  // This selects `s2` without leaving the library. The test then takes two steps back to reach the
  // draft, one for this selection and one for the library itself.
  dispatchHostMessage({ type: 'corvane:session-open', id: 's2' })
  await vi.waitFor(() => expect(asked('GET /sessions/s2')).toBe(1))
  router.back()
  await vi.waitFor(() => expect(appPage()).toBe('factors'))
  router.back()
  await expect.element(shown('今天想一起完成什么？')).toBeVisible()
  // The draft id has to be the same as before, not just any new draft.
  expect(at()).toBe(draft)
})

test('the host opens the notifications and is told each change of the unread count', async () => {
  responses['/notifications/unread-count'] = () => ({ unread_count: 4 })
  // A negative count on purpose: the host is expected to hear 0, not -3.
  responses['/notifications'] = () => ({ notifications: [], unread_count: -3 })
  const counts: unknown[] = []
  // Compiled up front, so that no assertion waits for it.
  await import('@/renderer/research/account/notifications/Notifications.vue')
  await openApp('/chat')
  embedModeState.onHostEvent = ({ type, count }) => {
    if (type === 'corvane:notifications-unread') counts.push(count)
  }
  await vi.waitFor(() => expect(counts).toEqual([4]))
  dispatchHostMessage({ type: 'corvane:notifications-open' })
  await expect.element(shown('暂无通知')).toBeInTheDocument()
  // The whole list is compared, so a repeated report of the same count would fail.
  expect(counts).toEqual([4, 0])
})

test('the font size applies to the whole app, whichever window changes it', async () => {
  localStorage.setItem('yune-next.font-size', 'lg')
  await openApp('/chat')
  await vi.waitFor(() => expect(document.querySelector('.yune-next-root')).toBeTruthy())
  const { dataset, style } = document.querySelector<HTMLElement>('.yune-next-root')!
  const shownSize = () => ({
    name: dataset.fontSize,
    text: style.fontSize,
    scale: style.getPropertyValue('--yune-font-scale'),
  })
  // 18px is 1.125 times the medium size of 16px; the sidebar grows by the same factor, from 192px
  // to 216px.
  expect(shownSize()).toEqual({ name: 'large', text: '18px', scale: '1.125' })
  const sidebarWidth = () =>
    document.querySelector<HTMLElement>('#app-sidebar')?.style.getPropertyValue('--sidebar-width')
  await expect.poll(sidebarWidth).toBe('216px')
  // Every plain object inherits a `toString`, so a careless lookup by this name would find a
  // function. The unknown name must give the medium size.
  localStorage.setItem('yune-next.font-size', 'toString')
  // Browsers send this event only to the other windows, so the test sends it itself.
  window.dispatchEvent(new StorageEvent('storage', { key: 'yune-next.font-size' }))
  expect(shownSize()).toEqual({ name: 'medium', text: '16px', scale: '1' })
  await expect.poll(sidebarWidth).toBe('192px')
})

test('a failed start can be retried; only the latest attempt counts', async () => {
  responses['/auth/me'] = () => Response.json({ message: 'x' }, { status: 500 })
  await openApp('/chat')
  await expect.element(shown('暂时无法进入 YUNE')).toBeVisible()
  // The retry gets a response that stays open until a newer attempt has succeeded.
  const late = deferredResponse()
  responses['/auth/me'] = () => late.promise
  await page.getByRole('button', { name: '重试' }).click()
  await expect.element(shown('正在加载投资研究环境')).toBeVisible()
  responses['/auth/me'] = () => ({ user: { id: '7' } })
  // A changed token begins another start while the retry is still waiting.
  window.dispatchEvent(new StorageEvent('storage', { key: 'token' }))
  await vi.waitFor(() => expect(appPage()).toBe('chat'))
  late.resolve(Response.json({}, { status: 500 }))
  // Waiting for the page would succeed at once, as it is there already. The pause gives the late
  // failure time to replace it if it could.
  await new Promise((next) => setTimeout(next, 50))
  expect(appPage()).toBe('chat')
})

test('a slow start reads all at once, and a refresh does not begin it again', async () => {
  const slow = deferredResponse()
  responses['/auth/me'] = () => slow.promise
  await openApp('/chat')
  const reads = ['auth/me', 'models', 'user/config', 'sessions']
  // All four are counted while `/auth/me` is still open, which proves that none of them waits for
  // the user.
  await vi.waitFor(() => expect(reads.map((read) => asked(`GET /${read}`))).toEqual([1, 1, 1, 1]))
  const refresh = page.getByRole('button', { name: '刷新' })
  await refresh.click()
  slow.resolve({ user: { id: '7' } })
  await vi.waitFor(() => expect(appPage()).toBe('chat'))
  // The click during the start added no request; the one after it does.
  expect(asked('GET /auth/me')).toBe(1)
  await refresh.click()
  await vi.waitFor(() => expect(asked('GET /auth/me')).toBe(2))
})

test('a list of conversations that never comes holds up nothing else', async () => {
  // This promise never settles, unlike a failure, which the app would notice.
  responses['/sessions'] = () => new Promise(() => {})
  await openApp('/chat')
  await vi.waitFor(() => expect(appPage()).toBe('chat'), 5000)
})

test('signing in again asks first, as it stops live trading', async () => {
  responses['/auth/me'] = () => Response.json({ message: 'x' }, { status: 500 })
  await openApp('/chat')
  const signIn = page.getByRole('button', { name: '重新登录' })
  const dialog = page.getByRole('dialog')
  await signIn.click()
  await expect.element(dialog).toHaveTextContent('运行中的策略会中断')
  await dialog.getByRole('button', { name: '取消' }).click()
  await expect.element(dialog).not.toBeInTheDocument()
  // Opening the dialog and cancelling it must leave the login untouched.
  expect(logout).not.toHaveBeenCalled()
  await signIn.click()
  await dialog.getByRole('button', { name: '重新登录' }).click()
  await vi.waitFor(() => expect(logout).toHaveBeenCalledOnce())
})

test('a saved model that is no longer offered gives way to the default, but stays saved', async () => {
  responses['/models'] = () => ({
    models: [
      { id: 'm1', name: 'M1' },
      { id: 'm2', name: 'M2', thinking: { levels: ['low'], default: 'low' } },
    ],
    default_model_id: 'm2',
  })
  // Neither value is on offer: `gone` is not in the list, and `m2` knows only the level `low`.
  responses['/user/config'] = () => ({ model_id: 'gone', thinking_level: 'max' })
  const start = vi.fn(responses['/sessions/start'])
  responses['/sessions/start'] = start
  await openApp('/chat?prompt=查基差')
  await vi.waitFor(() => expect(at()).toBe('/chat/s3'))
  expect(start.mock.calls[0][0]).toMatchObject({ model_id: 'm2', thinking_level: 'low' })
  // The fallback is used for the message but not written back, so the saved choice remains.
  expect(asked('PUT /user/config')).toBe(0)
})

// These responses have status 200 and a body of the wrong shape, so only a check of the content
// can catch them.
test.each([
  ['/auth/me', null],
  ['/auth/me', { user: null }],
  ['/models', { models: 'm1' }],
  ['/user/config', null],
])('%s responding with %j fails the start with a readable message', async (path, body) => {
  responses[path] = () => body
  await openApp('/chat')
  await expect.element(page.getByRole('alert')).toHaveTextContent(apiMessage('invalid_response'))
})

test('a rejected token asks for a new login, and leaves the present one and what was written alone', async () => {
  await openApp('/chat/s1')
  const message = page.getByRole('textbox', { name: '消息内容' })
  await message.fill('还没发出的话')
  responses['/auth/me'] = () => new Response(null, { status: 401 })
  // The event makes the app check the login again, and this time the service answers 401.
  window.dispatchEvent(new Event('yune-auth-required'))
  await expect.element(page.getByRole('alert')).toHaveTextContent('登录已失效，请重新登录。')
  await page.getByRole('button', { name: '重试' }).click()
  // The retry meets the same 401, so the message must come back and not give way to a loading
  // screen.
  await expect.element(page.getByRole('alert')).toHaveTextContent('登录已失效，请重新登录。')
  // A logout would stop live trading, so the app may not start one on its own here.
  expect({ logouts: logout.mock.calls.length, token: localStorage.getItem('token') }).toEqual({
    logouts: 0,
    token: 't',
  })

  responses['/auth/me'] = () => ({ user: { id: '7' } })
  await page.getByRole('button', { name: '重试' }).click()
  // The text was typed before the login failed and has to survive both failed attempts.
  await expect.element(message).toHaveTextContent('还没发出的话')
})

test('returning from trading shows the conversation immediately; another user starts from scratch', async () => {
  await openApp('/chat/s1')
  await vi.waitFor(() => expect(document.querySelector('main[data-app-page]')).toBeTruthy())
  await vi.waitFor(() => expect(asked('GET /sessions/s1')).toBe(1))
  await vi.waitFor(() => expect(asked('POST /sandbox/prewarm')).toBe(1))
  // Two separate locks: the user's identity is released first, and the models keep the new start
  // unfinished long enough to see its loading screen.
  const [pending, models] = [deferredResponse(), deferredResponse()]
  responses['/auth/me'] = () => pending.promise
  responses['/models'] = () => models.promise
  await router.push('/account-overview')
  await vi.waitFor(() => expect(appPage()).toBeUndefined())
  await router.push('/chat/s1')
  // The page is back although `/auth/me` has not answered yet.
  await vi.waitFor(() => expect(appPage()).toBe('chat'))

  // The first user was `7`. Another id means that nothing shown so far may stay.
  pending.resolve({ user: { id: '8' } })
  await expect.element(shown('正在加载投资研究环境')).toBeVisible()
  // Taken before the models arrive, so that the difference counts only what the new start reads:
  // the session exactly once more.
  const before = asked('GET /sessions/s1')
  models.resolve({ models: [], default_model_id: 'm1' })
  await vi.waitFor(() =>
    expect({ appPage: appPage(), asked: asked('GET /sessions/s1') }).toEqual({ appPage: 'chat', asked: before + 1 }),
  )
})
