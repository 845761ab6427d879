/*
 * Drives the whole client through a fake shell and a fake backend on simulated time, and judges it
 * by its visible windows, its exit code and how often the backend was started and stopped. The
 * helpers build on each other: one begins a start, the next lets a second pass, the last signs in
 * and hands over the main window. Pages are played by calls on their window's channels, and the
 * splash buttons by navigation to "velko-startup:" addresses. Nothing moves on until a test waits,
 * so the length of each wait is part of what it checks.
 */
import { mkdirSync, rmdirSync } from 'node:fs'
import { join } from 'node:path'
import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest'
import { executableIn, userBackendRoot } from './backend/layout'
import type { FakeWindow } from './desktop/testing/fake-shell'
import { fakeClient, type FakeClientOptions } from './testing/fake-client'
import { writeFile } from './testing/fake-host'

/**
 * The client that afterEach ends. A test that puts another one here has to keep the former in its
 * own variables if it still needs it.
 */
let client: ReturnType<typeof fakeClient>

beforeEach(() => {
  for (const method of ['log', 'warn', 'error'] as const) vi.spyOn(console, method).mockImplementation(() => undefined)
})
afterEach(() => client.end())

function started(options?: FakeClientOptions) {
  client = fakeClient(options)
  // Not awaited, because the start needs time that passes only when the test calls wait().
  void client.start()
  return client
}

async function opened(options?: FakeClientOptions) {
  const running = started(options)
  // With the default backend a second is enough to reach the login window, so callers may take it
  // from shell.at('login') at once.
  await running.wait(1000)
  return running
}

async function signedIn(options?: FakeClientOptions) {
  const running = await opened(options)
  const login = running.shell.at('login')
  // The login must be stored before "login-success": a later start on the same folder finds it and
  // goes straight to the main window.
  await running.shell.call(login, 'auth-token:set', { token: 'secret', userId: '7' })
  await running.shell.call(login, 'login-success')
  await running.wait(0)
  // Returned as an object, so that a test can still look at this window after it was hidden or
  // destroyed.
  return { ...running, main: running.shell.at('account-overview') as FakeWindow }
}

describe('start', () => {
  test('the splash waits for the backend, then the login window takes over', async () => {
    const { shell, backend, wait } = started()
    await wait(100)
    expect(shell.visible()).toEqual(['splash'])
    await wait(1000)
    expect(shell.visible()).toEqual(['login'])
    expect(backend.starts).toBe(1)
    expect(shell.app.exitCode).toBeUndefined()
  })

  test('a saved login opens the main window at the next start', async () => {
    const { shell } = await signedIn()
    expect(shell.visible()).toEqual(['account-overview'])
    // The same per-user folder, a new process.
    shell.everyWindow.splice(0)
    // The list was emptied in place, so the window found below is one that this second start has
    // opened.
    void client.start()
    await client.wait(1000)
    expect(shell.visible()).toEqual(['account-overview'])
  })

  test('a client that its update has left as it was says so once its first page is open', async () => {
    // createHost turns this argument into isUpdateFailed. During the splash the box must not come
    // yet, hence the check after 100 ms.
    const { shell, backend, wait } = started({ platform: 'win32', args: ['--update-failed'] })
    await wait(100)
    expect(shell.errorBoxes).toEqual([])
    await wait(1000)
    expect({ visible: shell.visible(), starts: backend.starts }).toEqual({ visible: ['login'], starts: 1 })
    const login = shell.at('login')
    await shell.call(login, 'login-success')
    await wait(100)
    // Exactly one box, tied to the login window: signing in does not bring the message a second
    // time.
    expect(shell.errorBoxes.map(({ title, about }) => [title, about])).toEqual([['客户端更新未完成', login]])
  })

  test('a second start ends at once; the first instance comes to the front', async () => {
    const { shell } = await opened({ lockRefused: true })
    expect(shell.app.exitCode).toBe(0)
    expect(shell.everyWindow).toEqual([])
    // signedIn() is about to replace the shared client, and afterEach would then end only the new
    // one.
    client.end()

    const first = await signedIn()
    first.main.hide()
    // The shell raises this event in the first instance when a second one starts. The window was
    // hidden before, so it has to be shown and not merely focused.
    first.shell.events.emit('second-instance', undefined)
    expect(first.shell.visible()).toEqual(['account-overview'])
  })

  test('a start that cannot write into the user folder says so', async () => {
    const { shell } = await opened({ lockError: Object.assign(new Error('no space left'), { code: 'ENOSPC' }) })
    expect(shell.errorBoxes.map(({ message }) => message)).toEqual([
      expect.stringContaining(`“${shell.app.path('userData')}”中保存数据，但无法写入（ENOSPC）`),
    ])
    // Exit code 1 tells this failure from a refused lock, which ends with 0.
    expect({ exitCode: shell.app.exitCode, windows: shell.everyWindow }).toEqual({ exitCode: 1, windows: [] })
  })

  test('reminders follow the wait, and the splash offers to restart the backend', async () => {
    const { shell, backend, wait } = started({ backendStartMs: Infinity })
    const splash = () => shell.at('splash')?.html ?? ''
    await wait(9000)
    expect(splash()).not.toContain('启动较慢')
    await wait(2000)
    expect(splash()).toContain('启动较慢，可能受网络影响，请稍候…')
    await wait(50_000)
    expect(splash()).toContain('已等待约 60 秒')
    // Set before the restart, so that the backend started by it becomes ready after 12 seconds.
    backend.startMs = 12_000
    shell.at('splash')?.navigate('velko-startup://restart')
    await wait(100)
    expect(splash()).not.toContain('已等待约')
    expect({ stops: backend.stops, starts: backend.starts }).toEqual({ stops: 1, starts: 2 })
    // The wait counts from the restart: at 11.1 seconds the first reminder is back, and at 12.6
    // seconds the backend, ready after 12, has let the login window open.
    await wait(11_000)
    expect(splash()).toContain('启动较慢，可能受网络影响，请稍候…')
    await wait(1500)
    expect(shell.visible()).toEqual(['login'])
  })

  test('a backend that never responds leaves the choice to the user', async () => {
    const { shell, backend, wait } = started({ backendStartMs: Infinity })
    await wait(181_000)
    const splash = shell.at('splash')
    expect(splash?.html).toContain('已等待约 3 分钟，本地服务仍未就绪')
    // The backend comes up by itself three seconds from now, without a new start.
    backend.readyAt = Date.now() + 3000
    splash?.navigate('velko-startup://retry')
    // A second click during the new wait must change nothing. Unlike "restart", "retry" only waits
    // again, so the count of starts stays at 1.
    splash?.navigate('velko-startup://retry')
    await wait(5000)
    expect(shell.visible()).toEqual(['login'])
    expect(backend.starts).toBe(1)
  })

  test('macOS opens the application after 30 seconds and waits on', async () => {
    // The backend needs 60 seconds here, so the login window seen after 31 seconds has opened
    // without it.
    const { shell, wait } = started({ platform: 'darwin', backendStartMs: 60_000 })
    await wait(29_000)
    expect(shell.visible()).toEqual(['splash'])
    await wait(2000)
    expect(shell.visible()).toEqual(['login'])
  })

  test.each(['darwin', 'win32'] as const)('%s never opens with the backend of another user', async (platform) => {
    const { shell, main, setOtherUser, wait } = await signedIn({ platform })
    setOtherUser(true)
    void shell.call(main, 'logout')
    await wait(5000)
    expect(shell.visible()).toEqual(['splash'])
    expect(shell.at('splash')?.html).toContain('被其他程序占用')
    // The signed-in window goes even though no login window could take its place.
    expect(main.isDestroyed()).toBe(true)
    setOtherUser(false)
    shell.at('splash')?.navigate('velko-startup://retry')
    await wait(1000)
    expect(shell.visible()).toEqual(['login'])

    client = fakeClient({ platform })
    client.setOtherUser(true)
    void client.start()
    // Longer than the 30 seconds after which macOS opens without a backend: that rule must not
    // apply when another user's backend answers.
    await client.wait(60_000)
    expect(client.shell.visible()).toEqual(['splash'])
  })

  test.each(['darwin', 'win32'] as const)(
    '%s does not open without the database of an older client, and the splash tries again',
    async (platform) => {
      client = fakeClient({ platform, packaged: true })
      const { shell, backend, wait } = client
      const bundled = join(shell.app.resourcesPath, 'backend')
      const database = join(bundled, 'velko_trading/velko_trading.db')
      // Lays out an installed client: the bundled backend with its program, the starters of both
      // platforms, and a database in the per-user folder. The directory made at the ".copy" path
      // then blocks the copying.
      writeFile(executableIn(bundled, platform))
      for (const starter of ['launcher.exe', 'backend/start.sh']) writeFile(join(shell.app.resourcesPath, starter))
      writeFile(join(userBackendRoot(shell), 'velko_trading/velko_trading.db'), 'orders')
      // It cannot be copied.
      mkdirSync(`${database}.copy`)
      void client.start()
      await wait(1000)
      expect(shell.at('splash')?.html).toContain('本地服务没有在运行')
      // A minute also passes the 30-second opening of macOS. Starting the backend without the
      // user's data would be worse than not opening, so it has no start at all.
      await wait(60_000)
      expect({ visible: shell.visible(), starts: backend.starts }).toEqual({ visible: ['splash'], starts: 0 })

      // With the obstacle gone, "retry" copies the database and starts the backend for the first
      // time.
      rmdirSync(`${database}.copy`)
      shell.at('splash')?.navigate('velko-startup://retry')
      await wait(2000)
      expect({ visible: shell.visible(), starts: backend.starts }).toEqual({ visible: ['login'], starts: 1 })
    },
  )

  test.each([
    ['has ended', 500, 5000],
    ['has lost its port at once', 500, 0],
    ['has not started yet', Infinity, 5000],
  ])('never goes on with the backend of another user when its own %s', async (_case, backendStartMs, freeMs) => {
    const { shell, backend, setOtherUser, wait } = started({ platform: 'darwin', backendStartMs })
    // After 35 seconds the macOS client is open in every row, even in the one whose backend never
    // becomes ready.
    await wait(35_000)
    expect(shell.visible()).toEqual(['login'])
    backend.readyAt = Infinity
    // The port stays without the client's own backend for this long. With 0 the other user's
    // program follows at once, before the client can have noticed a gap.
    await wait(freeMs)
    // A missing backend alone is no reason to start the client again; only the foreign one below
    // is.
    expect(shell.app.relaunched).toBeFalsy()
    setOtherUser(true)
    await wait(5000)
    expect(shell.app).toMatchObject({ relaunched: true, exitCode: 0 })
  })

  test('a page that cannot load gives the splash with a retry', async () => {
    const running = started()
    const { shell, wait } = running
    const loadPage = shell.loadPage
    shell.loadPage = async (window, url) => {
      // Only the login page fails, and the original function is put back later so that the same
      // retry button can succeed.
      if (url.includes('#/login')) throw new Error('ERR_FILE_NOT_FOUND')
      return loadPage(window, url)
    }
    await wait(1000)
    expect(shell.visible()).toEqual(['splash'])
    expect(shell.at('splash')?.html).toContain('页面暂时无法打开，请重试。')
    shell.loadPage = loadPage
    shell.at('splash')?.navigate('velko-startup://retry')
    await wait(100)
    expect(shell.visible()).toEqual(['login'])
    expect(shell.app.exitCode).toBeUndefined()
  })

  test('a window waits for its content, but not for a "ready-to-show" that got lost', async () => {
    const { shell, wait } = started()
    const loadPage = shell.loadPage
    shell.loadPage = async (window, url) => {
      if (!url.includes('#/login')) return loadPage(window, url)
      // Does not pass the load on to the fake shell; the only sign of content is this promise, one
      // second later.
      window.contentRendered = () => new Promise((rendered) => setTimeout(rendered, 1000))
    }
    // Rendering begins once the backend is ready, so it is unfinished at 1500 ms and finished by
    // 1700 ms.
    await wait(1500)
    expect(shell.visible()).toEqual(['splash'])
    await wait(200)
    expect(shell.visible()).toEqual(['login'])
  })

  test('a packaged client ignores the development variables', async () => {
    const env = { CORVANE_MODE: 'development', DEV_SERVER_URL: 'https://foreign.test' }
    const { shell, backend } = await opened({ packaged: true, env })
    expect({ url: shell.at('login')?.url, starts: backend.starts }).toEqual({
      url: 'file:///app/index.html#/login',
      starts: 1,
    })
  })

  test('a moved macOS download refuses to start', async () => {
    // macOS runs a quarantined download from a temporary read-only path with "AppTranslocation" in
    // it until the user moves the application.
    const { shell } = await opened({ platform: 'darwin', executablePath: '/private/AppTranslocation/x/Corvane' })
    expect(shell.errorBoxes[0].message).toContain('当前运行路径：\n/private/AppTranslocation/x/Corvane')
    expect(shell.app.exitCode).toBe(1)
    expect(shell.everyWindow).toEqual([])
  })
})

describe('quit', () => {
  // 499, 500 and 501 lie one millisecond apart, so that a quit just before, at and just after a
  // step of the start is tried.
  test.each([0, 1, 200, 499, 500, 501, 800])(
    'after %i ms of starting nothing opens any more and the backend is stopped',
    async (moment) => {
      const { shell, backend, wait } = started()
      await wait(moment)
      const before = shell.everyWindow.length
      shell.app.quit()
      shell.app.quit()
      await wait(60_000)
      expect(shell.app.exitCode).toBe(0)
      expect(backend.stops).toBe(1)
      // The minute before this gives every forgotten step of the start time to open a window.
      // Quitting twice must also stop the backend only once.
      expect(shell.everyWindow).toHaveLength(before)
      expect(shell.at('splash')).toBeUndefined()
      expect(shell.errorBoxes).toEqual([])
    },
  )

  test('closing the last window quits, on every system', async () => {
    for (const platform of ['linux', 'darwin'] as const) {
      const { shell, backend, wait } = await opened({ platform })
      shell.at('login')?.close()
      await wait(0)
      expect({ exitCode: shell.app.exitCode, stops: backend.stops }).toEqual({ exitCode: 0, stops: 1 })
      // The loop replaces the shared client, so each one is ended here before the next begins.
      client.end()
    }
  })
})

test('a cancelled uninstall does not stop the backend of a running client', async () => {
  // The refused lock means that another client is running. Uninstalling opens its window all the
  // same, but the backend belongs to that client and must survive a cancel.
  const { shell, backend, wait } = await opened({ args: ['--uninstall'], lockRefused: true })
  expect(shell.visible()).toEqual(['uninstall-confirm'])
  shell.at('uninstall-confirm')?.close()
  await wait(0)
  expect({ exitCode: shell.app.exitCode, stops: backend.stops }).toEqual({ exitCode: 0, stops: 0 })
})

test('signing out restarts the backend and shows the login window before the main window goes', async () => {
  const { shell, backend, main, wait } = await signedIn()
  let visibleWhenClosed: string[] = []
  // Noted at the very moment of closing, since a look afterwards could not tell which window came
  // first.
  main.on('closed', () => (visibleWhenClosed = shell.visible()))
  void shell.call(main, 'logout')
  void shell.call(main, 'logout')
  await wait(100)
  expect(shell.visible()).toEqual(['splash'])
  await wait(1000)
  expect(visibleWhenClosed).toContain('login')
  expect(shell.visible()).toEqual(['login'])
  // One stop and one further start for two calls: the second sign-out joins the first or is
  // ignored.
  expect({ stops: backend.stops, starts: backend.starts }).toEqual({ stops: 1, starts: 2 })
  expect(main.sent.at(-1)?.channel).toBe('cleanup-before-close')
  expect(shell.app.exitCode).toBeUndefined()

  // A sign-out from the login page comes back to it.
  void shell.call(shell.at('login'), 'logout')
  await wait(1000)
  expect(shell.visible()).toEqual(['login'])
})

test('a login found invalid while the main window loads leads to the login window, never to the main one', async () => {
  const { shell, wait } = await opened()
  const loadPage = shell.loadPage
  shell.loadPage = async (window, url) => {
    // Keeps the main page loading for 100 ms, so that the sign-out at 50 ms falls in the middle of
    // it.
    if (url.includes('#/account-overview')) await new Promise((loaded) => setTimeout(loaded, 100))
    return loadPage(window, url)
  }
  // The login form stays busy for as long as this call runs.
  const onEnd = vi.fn()
  void shell.call(shell.at('login'), 'login-success').then(onEnd)
  await wait(50)
  expect(onEnd).not.toHaveBeenCalled()
  void shell.call(shell.at('account-overview'), 'logout')
  await wait(200)
  // The call has to end although the main window never opened, or the form would stay busy.
  expect(onEnd).toHaveBeenCalled()
  expect(shell.visible()).toEqual(['splash'])
  await wait(1000)
  expect(shell.visible()).toEqual(['login'])
})

test('a main window that is signed out cannot sign out again while the login window opens', async () => {
  const { shell, backend, main, wait } = await signedIn()
  const loadPage = shell.loadPage
  shell.loadPage = async (window, url) => {
    if (url.includes('#/login')) await new Promise((loaded) => setTimeout(loaded, 1000))
    return loadPage(window, url)
  }
  // The time has to advance while the call is pending; awaiting the call alone would never end.
  // The login page takes a second to load, so it is not open yet when the next sign-out comes.
  await Promise.all([shell.call(main, 'logout'), wait(1000)])
  void shell.call(main, 'logout')
  await wait(3000)
  expect(shell.visible()).toEqual(['login'])
  // The first start and one restart; a second sign-out that counted would make it 3.
  expect(backend.starts).toBe(2)
})

describe('main window', () => {
  test('its close button follows the saved preference, or asks', async () => {
    const { shell, main, wait } = await signedIn()
    main.close()
    await wait(0)
    // Without a saved preference the page is asked, and the window stays until it answers.
    expect(main.sent.at(-1)?.channel).toBe('request-close-action')
    await shell.call(main, 'window-close-action', 'cancel')
    expect(shell.visible()).toEqual(['account-overview'])

    await shell.call(main, 'close-pref:set', 'minimize')
    main.close()
    expect(shell.visible()).toEqual([])
    shell.tray?.onClick()
    expect(shell.visible()).toEqual(['account-overview'])
    // A minimized window is a different case from a hidden one: the tray has to restore it as well
    // as show it.
    main.minimize()
    shell.tray?.onClick()
    expect(main.isVisible()).toBe(true)
    expect(main.isMinimized()).toBe(false)

    await shell.call(main, 'close-pref:set', 'quit')
    main.close()
    // The window disappears at once, while the client still needs a moment to stop the backend
    // before it exits.
    expect(shell.visible()).toEqual([])
    await wait(300)
    expect(shell.app.exitCode).toBe(0)
  })

  test('a crashed page is reloaded; after repeated crashes the user may go on at the accounts or quit', async () => {
    const { shell, main, wait } = await signedIn()
    // The first two crashes reload the page silently, the third asks the user.
    for (let crashes = 0; crashes < 3; crashes++) main.events.emit('crashed', { reason: 'oom' })
    await wait(0)
    expect({ reloads: main.reloads, choiceBoxCount: shell.choiceBoxes.length }).toEqual({
      reloads: 2,
      choiceBoxCount: 1,
    })
    // Another route, so that the check below can tell a return to the accounts from a plain
    // reload.
    main.url = main.url.replace(/#.*/, '#/research-yune-root/chat')
    shell.choiceBoxes[0].choose('重新加载')
    await wait(0)
    expect(main.route).toBe('account-overview')
    // One crash is enough for the next box: choosing to reload does not grant two more silent
    // reloads.
    main.events.emit('crashed', { reason: 'oom' })
    shell.choiceBoxes[1].choose('退出客户端')
    await wait(300)
    expect(shell.app.exitCode).toBe(0)
  })

  test('a page that hangs as the window is to close may be loaded again, unless it responds', async () => {
    const { shell, main, wait } = await signedIn()
    function hang(): () => void {
      let respond = () => {}
      const response = new Promise<void>((resolve) => (respond = resolve))
      // The page counts as hanging until the returned function is called, as its content never
      // reports that it was rendered.
      main.contentRendered = () => response
      return respond
    }
    main.close()
    await wait(60_000)
    expect(shell.choiceBoxes).toEqual([])

    const respond = hang()
    main.close()
    await wait(4900)
    // A second click at 4.9 seconds, just before the box is due, must not lead to two boxes.
    main.close()
    expect(shell.choiceBoxes).toEqual([])
    await wait(5000)
    expect(shell.choiceBoxes.map(({ title, about }) => [title, about])).toEqual([['页面没有响应', main]])
    respond()
    await wait(0)
    // The box is withdrawn through its signal when the page responds, and nothing is reloaded.
    expect(shell.choiceBoxes[0].signal?.aborted).toBe(true)
    expect(main.reloads).toBe(0)

    hang()
    main.close()
    await wait(5000)
    shell.choiceBoxes[1].choose('重新加载')
    await wait(0)
    expect(main.reloads).toBe(1)

    await shell.call(main, 'close-pref:set', 'minimize')
    main.close()
    // The page still hangs, but closing now only hides the window, so no box comes up for
    // something the user cannot see.
    await wait(60_000)
    expect(shell.choiceBoxes).toHaveLength(2)
    shell.tray?.onClick()
    // Showing the window from the tray checks the page again, and the box follows after the same
    // five seconds.
    await wait(5000)
    expect(shell.choiceBoxes).toHaveLength(3)
  })

  test('the title bar listens to it alone', async () => {
    const { shell, main } = await signedIn({ platform: 'win32' })
    await shell.call(main, 'set-title-bar-theme', 'light')
    await shell.call(main, 'update-dialog-state', true, 'yune-embed')
    // While the dialog is open the symbols are white even in the light theme; once it closes they
    // return to the dark colour of that theme.
    expect(main.overlay).toEqual({ color: '#00000000', symbolColor: '#ffffff', height: 49 })
    await shell.call(main, 'update-dialog-state', false, 'yune-embed')
    expect(main.overlay).toMatchObject({ symbolColor: '#1a1a1a' })
  })
})
