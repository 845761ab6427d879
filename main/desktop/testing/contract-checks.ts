/*
 * Holds named checks that exercise a desktop shell through its interface and assert on what comes
 * back. A check gets a TestDesktop, opens windows on pages from its local server, and reads what
 * those pages pass to sendToTest, or else calls the shell directly. Reports wait in one queue, so
 * a check has to take them in the order the pages send them. A check passes when its promise
 * resolves and fails when it rejects. Windows and unread reports are cleared by TestDesktop.run,
 * but listeners on the app and handlers on the shell outlive a check.
 */
import assert from 'node:assert/strict'
import { once } from 'node:events'
import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { setTimeout as sleep } from 'node:timers/promises'
import { gzipSync } from 'node:zlib'
import type { BridgeCaller, PageDownload } from '../shell'
import { record, until, type TestDesktop } from './test-desktop'

/** What the client relies on, whichever desktop runs it. */
export const checks: Record<string, (desktop: TestDesktop) => Promise<void>> = {
  async 'a window stays hidden until it is shown, has its size, and closes unless a listener cancels'(desktop) {
    const window = desktop.open({ width: 530, height: 400 })
    // Recording starts before the load, or ready-to-show and load-finished could pass unseen.
    const events = record(window, ['ready-to-show', 'load-finished', 'close', 'closed'])
    await window.load(desktop.page('<script>onload = () => sendToTest([innerWidth, innerHeight])</script>'))
    assert.deepEqual(await desktop.nextReport(), [530, 400])
    assert.equal(window.isVisible(), false)
    window.show()
    assert.equal(window.isVisible(), true)

    const agree = window.on('close', (request) => request.cancel())
    window.close()
    // Nothing signals that a close did not happen, so the check allows 50 ms for a wrong one to
    // show.
    await sleep(50)
    assert.equal(window.isDestroyed(), false)
    // Takes the cancelling listener off again; with it in place the second close would be refused
    // too.
    agree()
    window.close()
    await until(() => window.isDestroyed())
    // Sorted because the order of load-finished and ready-to-show is not part of the contract. Two
    // 'close' entries stand for the refused and the accepted request, and a single 'closed' for
    // the one that went through.
    assert.deepEqual(events.sort(), ['close', 'close', 'closed', 'load-finished', 'ready-to-show'])
  },

  async 'calls and events cross the bridge unchanged and in order'(desktop) {
    const callers: BridgeCaller[] = []
    // Echoes channel and arguments to the page, so one round trip shows what both directions do to
    // the values. The handler belongs to the shell, not to a page, and therefore also serves the
    // launch-app call after the second load.
    desktop.shell.handleCalls(async (caller, channel, args) => {
      callers.push(caller)
      if (channel === 'launch-app') throw new Error('当前无法继续启动，请稍后重试。')
      return { channel, args, bytes: new Uint8Array([7, 8]) }
    })
    const window = desktop.open()
    // The page subscribes to both events before it makes its first call, so the listeners are in
    // place by the time the first report reaches the test and the test starts sending. The second
    // save starts after the first report has been sent off.
    const url = desktop.page(`<script>
      const seen = []
      const stop = desktopApi.onDownloadProgress(({ percent }) => seen.push(percent))
      desktopApi.onDownloadDone(() => { stop(); sendToTest(seen) })
      desktopApi.saveReportFile('周报.pdf', new Uint8Array([1, 2, 255])).then(({ channel, args: [name, content], bytes }) =>
        sendToTest([channel, name, [...content], [...bytes], content instanceof Uint8Array]))
        .then(() => desktopApi.saveYuneDownload('a.csv', new Uint8Array([3, 4]).buffer))
        .then(({ args: [, content] }) => sendToTest([...new Uint8Array(content)]))
    </script>`)
    await window.load(url)
    assert.deepEqual(await desktop.nextReport(), ['save-report-file', '周报.pdf', [1, 2, 255], [7, 8], true])
    // An ArrayBuffer went in here, and the page wraps what returns in a new Uint8Array, so the
    // bytes are compared and not the type.
    assert.deepEqual(await desktop.nextReport(), [3, 4])
    assert.equal(callers[0].window, window)
    assert.equal(callers[0].isTopFrame, true)
    // encodeURIComponent leaves the script's single quotes alone, while a URL parser writes them
    // as %27 in the query. Parsing the expected URL gives both sides the same spelling.
    assert.equal(callers[0].frameUrl, new URL(url).href)

    // Fifty progress events leave without a pause, and the end follows on another channel. If it
    // overtook any of them, the page would report a list shorter than 0 to 49.
    const report = (percent: number) => window.send('download-progress', { phase: 'downloading', percent, message: '' })
    for (let percent = 0; percent < 50; percent++) report(percent)
    window.send('download-done', { success: true })
    assert.deepEqual(
      await desktop.nextReport(),
      Array.from({ length: 50 }, (_, percent) => percent),
    )

    await window.load(
      desktop.page('<script>desktopApi.launchApp().catch((error) => sendToTest(error.message))</script>'),
    )
    // The page must get the thrown text exactly, with nothing put before it.
    assert.equal(await desktop.nextReport(), '当前无法继续启动，请稍后重试。')
  },

  async 'only the top frame of a window with a bridge has one'(desktop) {
    const embedded = desktop.page('<script>sendToTest(["frame", typeof desktopApi])</script>')
    const bridged = desktop.open()
    // The frame comes from the same origin as its parent, so a missing bridge is due to its being
    // a frame and not to a foreign origin. Percent-encoding leaves no double quote in the address,
    // which lets it stand in the attribute.
    await bridged.load(desktop.page(`<iframe src="${embedded}"></iframe>`))
    assert.deepEqual(await desktop.nextReport(), ['frame', 'undefined'])
    const plain = desktop.open({ bridge: false })
    await plain.load(desktop.page('<script>sendToTest(typeof desktopApi)</script>'))
    assert.equal(await desktop.nextReport(), 'undefined')
  },

  async 'a page navigates unless a listener cancels'(desktop) {
    const window = desktop.open()
    const asked: string[] = []
    // Cancels whatever lacks the word 'allowed' in its URL. The later reload page carries that
    // word in its script, and thus in its own address, so a reload that asks is let through.
    window.on('will-navigate', (navigation) => {
      asked.push(navigation.url)
      if (!navigation.url.includes('allowed')) navigation.cancel()
    })
    const events = record(window, ['navigated', 'navigated-in-page'])
    // The 300 ms pauses keep the attempts apart and give a navigation that was wrongly let through
    // time to replace the page, in which case 'still here' would never arrive.
    const start = desktop.page(`<a id="quit" href="velko-startup://quit">quit</a><a id="other" href="/other">other</a>
      <script>onload = async () => {
        location.hash = '#/login'
        quit.click()
        await new Promise((later) => setTimeout(later, 300))
        other.click()
        await new Promise((later) => setTimeout(later, 300))
        sendToTest('still here')
        location.href = '/allowed'
      }</script>`)
    await window.load(start)
    assert.equal(await desktop.nextReport(), 'still here')
    // One 'navigated' is for the start page and one for /allowed.
    await until(() => events.filter((event) => event === 'navigated').length === 2)
    // The start page and the change of hash are absent from the list: neither a load by the client
    // nor a move within the page asks for permission.
    assert.deepEqual(
      asked.map((url) => url.replace(/^http:\/\/[^/]+/, '')),
      ['velko-startup://quit', '/other', '/allowed'],
    )
    assert.ok(events.includes('navigated-in-page'))
    // The first run stores the timer's id in sessionStorage and reloads; the second finds the
    // value and sets no timer. This gives one load and one reload, which raises the count from 2
    // to 4.
    const reloading = 'sessionStorage.allowed ??= setTimeout(() => location.reload())'
    await window.load(desktop.page(`<script>${reloading}</script>`))
    await until(() => events.filter((event) => event === 'navigated').length === 4)
  },

  async 'nothing lies behind the first page of a window'(desktop) {
    const page = `<script>onload = async () => {
      await new Promise((later) => setTimeout(later, 300))
      history.back()
      await new Promise((later) => setTimeout(later, 300))
      sendToTest('still here')
    }</script>`
    // Were there an empty entry before the first page, history.back() would leave the page and its
    // second timer would never report.
    await desktop.open().load(desktop.page(page))
    assert.equal(await desktop.nextReport(), 'still here')
  },

  async 'a page opens only the windows it may'(desktop) {
    const window = desktop.open()
    const asked: string[] = []
    // The answer must come at once as a return value, since open() in the page is waiting for its
    // window.
    window.decideNewWindows((url) => {
      asked.push(url)
      return url === 'about:blank' ? 'allow' : 'refuse'
    })
    // A refused open() may give null or a window that is already closed, and the page counts both
    // as true. It can write into the about:blank window because that shares its origin, yet the
    // new window must have no bridge.
    await window.load(
      desktop.page(`<script>onload = async () => {
        const refused = open('https://refused.invalid/')
        const report = open('about:blank')
        report.document.write('<p>report</p>')
        await new Promise((later) => setTimeout(later, 500))
        sendToTest([refused?.closed ?? true, report.closed, typeof report.desktopApi])
      }</script>`),
    )
    assert.deepEqual(await desktop.nextReport(), [true, false, 'undefined'])
    assert.deepEqual(asked, ['https://refused.invalid/', 'about:blank'])
    assert.ok(desktop.shell.windows().includes(window))
  },

  async 'the client can take over a file that a page offers'(desktop) {
    const offered: PageDownload[] = []
    // Chromium saves it by itself.
    if (!desktop.shell.handleDownloads) return
    // push returns the new length, which is at least 1, so the handler answers true and takes over
    // each download.
    desktop.shell.handleDownloads((download) => offered.push(download) > 0)
    const window = desktop.open()
    await window.load(
      desktop.page(`<a download="日志.txt">save</a><script>onload = () => {
        const link = document.querySelector('a')
        link.href = URL.createObjectURL(new Blob(['一行']))
        link.click()
      }</script>`),
    )
    await until(() => offered.length > 0)
    // What remains after url, name and read are taken out still holds the window that offered the
    // file.
    const [{ url, name, read, ...download }] = offered
    assert.match(url, /^blob:/)
    assert.equal(name, '日志.txt')
    assert.equal(download.window, window)
    assert.equal(Buffer.from((await read()) as ArrayBuffer).toString(), '一行')
    // A read under way when its window goes may succeed or fail, but it has to settle; a promise
    // left pending would hang the check here.
    const unfinished = read()
    window.destroy()
    await unfinished.catch(() => undefined)
  },

  async 'a page that cannot load says why, and the window can try again'(desktop) {
    const window = desktop.open()
    const failures: number[] = []
    window.on('load-failed', ({ code }) => failures.push(code))
    // Any of Chromium's ERR_ names will do, as the contract asks for a reason and not for a
    // particular one.
    await assert.rejects(window.load('http://127.0.0.1:9/'), /ERR_/)
    // The failure reaches the listener as well as the rejected promise, and just once.
    assert.equal(failures.length, 1)
    await window.load(desktop.page('<script>sendToTest("loaded")</script>'))
    assert.equal(await desktop.nextReport(), 'loaded')
  },

  async 'a page shows its text before it has all its pictures'(desktop) {
    const window = desktop.open()
    const events = record(window, ['navigated', 'load-finished'])
    // The server leaves /never unanswered, so the picture stays pending and the page cannot finish
    // loading. The text comes after 300 ms.
    const late = '<script>setTimeout(() => document.body.append("1,218"), 300)</script><img src="/never">'
    // Not awaited, because this load cannot finish while the picture is pending. The catch keeps a
    // later rejection, for instance when the window is destroyed, from going unhandled.
    window.load(desktop.page(late)).catch(() => undefined)
    await until(() => events.includes('navigated'))
    const start = Date.now()
    await window.contentRendered()
    // The page's timer may start before 'navigated' is noticed here. If 50 ms have gone by, about
    // 250 remain, so the bound of 100 leaves room and still shows that contentRendered waited for
    // the text.
    assert.ok(Date.now() - start > 100)
    assert.deepEqual(events, ['navigated'])
  },

  async 'a page that hangs loads again, which is no crash'(desktop) {
    const window = desktop.open()
    const events = record(window, ['crashed', 'closed'])
    // The endless loop starts when download-done arrives, so the test picks the moment at which
    // the page stops responding.
    const hanging = 'desktopApi.onDownloadDone(() => { for (;;); }); sendToTest("loaded")'
    await window.load(desktop.page(`<p>1,218</p><script>${hanging}</script>`))
    assert.equal(await desktop.nextReport(), 'loaded')
    await window.contentRendered()
    window.send('download-done', { success: true })
    // Gives the event time to reach the page; asked too early, contentRendered could still be
    // answered.
    await sleep(100)
    // A stuck page must leave contentRendered pending, so the timer wins the race with its value
    // 'hangs'.
    assert.equal(await Promise.race([window.contentRendered(), sleep(300, 'hangs')]), 'hangs')
    window.reload()
    // A second 'loaded' proves that the script ran anew, and the fresh page is not stuck until
    // another download-done is sent.
    assert.equal(await desktop.nextReport(), 'loaded')
    window.reload(desktop.page('<script>sendToTest("another page")</script>'))
    assert.equal(await desktop.nextReport(), 'another page')
    assert.deepEqual(events, [])
  },

  async 'a question that has settled itself closes'(desktop) {
    const settled = new AbortController()
    const question = { title: '页面没有响应', message: '', buttons: ['重新加载', '退出客户端'] }
    const choice = desktop.shell.showChoiceBox({ ...question, signal: settled.signal })
    // The question gets time to appear, so that the abort closes an open one.
    await sleep(300)
    settled.abort()
    assert.equal(await choice, undefined)
  },

  async 'stored page data is cleared on request'(desktop) {
    const window = desktop.open()
    await window.load(desktop.page(`<script>localStorage.token = 'secret'; document.cookie = 'a=b'</script>`))
    await window.clearPageStorage(['token'])
    // Both pages share the server's origin, so anything left in localStorage or the cookies would
    // be visible here.
    await window.load(desktop.page('<script>sendToTest([localStorage.length, document.cookie])</script>'))
    assert.deepEqual(await desktop.nextReport(), [0, ''])
  },

  async 'secrets come back from protected storage'({ shell: { protectedStorage } }) {
    // Where the system offers no protected storage, the check passes without testing anything.
    if (!protectedStorage.available()) return
    const hidden = protectedStorage.encrypt('登录凭证')
    assert.ok(!hidden.includes('登录凭证'))
    assert.equal(protectedStorage.decrypt(hidden), '登录凭证')
  },

  async 'a request gets the bytes as the server has them, and redirects too, and ends with its signal'({ shell }) {
    // The body is itself gzip data, so a client that unpacked it would return other bytes than the
    // server sent.
    const bytes = gzipSync('package')
    let isReleased = false
    const server = createServer(({ url, headers }, response) => {
      if (url === '/moved') return void response.writeHead(302, { location: '/package' }).end()
      // The server declares the encoding if the request offers gzip. A client that makes the offer
      // may then unpack the body, and the comparison of bytes below would fail.
      const unpacks = headers['accept-encoding']?.includes('gzip')
      // The range follows from a file with 7 more bytes in front: a body of 27 bytes would be
      // announced as 7-33/34.
      response.writeHead(headers.range === 'bytes=7-' ? 206 : 200, {
        'content-range': `bytes 7-${bytes.length + 6}/${bytes.length + 7}`,
        ...(unpacks && { 'content-encoding': 'gzip' }),
      })
      if (url === '/package') return void response.end(bytes)
      // Any other path gets its first bytes and no end, so the response stays open until the
      // client lets go.
      response.write(bytes)
      response.on('close', () => (isReleased = true))
    }).listen(0, '127.0.0.1')
    await once(server, 'listening')
    const origin = `http://127.0.0.1:${(server.address() as AddressInfo).port}`
    const ending = new AbortController()
    const get = (path: string) => shell.httpGet(origin + path, { Range: 'bytes=7-' }, ending.signal)
    try {
      const moved = await get('/moved')
      assert.equal(moved.status, 302)
      // The server sends a relative location, which is resolved against the origin before it is
      // compared.
      assert.equal(new URL(moved.headers.location!, origin).href, `${origin}/package`)
      const { status, headers, body } = await get('/package')
      assert.equal(status, 206)
      assert.match(headers['content-range']!, /^bytes 7-/)
      assert.deepEqual(Buffer.concat(await body.toArray()), bytes)

      const endless = await get('/endless')
      // The read and its expected rejection are set up before the abort, so the failure strikes a
      // body that is being read.
      const read = assert.rejects(endless.body.toArray())
      ending.abort()
      await read
      // The abort must also close the connection, which the server notices, and not just reject on
      // the client's side.
      await until(() => isReleased)
      // The same signal is already aborted, so a new request with it has to fail as well.
      await assert.rejects(get('/package'))
    } finally {
      server.closeAllConnections()
      server.close()
    }
    // The server is gone by now. A fresh signal makes sure that the rejection comes from the
    // failed connection and not from the earlier abort.
    await assert.rejects(shell.httpGet(origin, {}, new AbortController().signal))
  },

  async 'the client is notified when its last window has closed'(desktop) {
    let closed = 0
    const stop = desktop.shell.app.on('all-windows-closed', () => closed++)
    const windows = [desktop.open(), desktop.open()]
    windows[0].destroy()
    // Time for a notice that comes too early, while the second window is still open.
    await sleep(50)
    assert.equal(closed, 0)
    windows[1].destroy()
    await until(() => closed === 1)
    assert.deepEqual(desktop.shell.windows(), [])
    // The app outlives this check, so its listener is removed.
    stop()
  },
}
