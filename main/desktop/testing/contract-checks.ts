import assert from 'node:assert/strict'
import { setTimeout as sleep } from 'node:timers/promises'
import type { BridgeCaller } from '../shell'
import { record, until, type TestDesk } from './test-desktop'

/** What the client relies on, whichever desktop runs it. */
export const checks: Record<string, (desk: TestDesk) => Promise<void>> = {
  async 'a window stays hidden until it is shown, has its size, and closes only when nobody objects'(desk) {
    const window = desk.open({ width: 530, height: 400 })
    const events = record(window, ['ready-to-show', 'load-finished', 'close', 'closed'])
    await window.load(desk.page('<script>onload = () => tell([innerWidth, innerHeight])</script>'))
    assert.deepEqual(await desk.heard(), [530, 400])
    assert.equal(window.isVisible(), false)
    window.show()
    assert.equal(window.isVisible(), true)

    const agree = window.on('close', (request) => request.cancel())
    window.close()
    await sleep(50)
    assert.equal(window.isDestroyed(), false)
    agree()
    window.close()
    await until(() => window.isDestroyed())
    assert.deepEqual(events.sort(), ['close', 'close', 'closed', 'load-finished', 'ready-to-show'])
  },

  async 'calls and events cross the bridge unchanged and in order'(desk) {
    const callers: BridgeCaller[] = []
    desk.shell.answerCalls(async (caller, channel, args) => {
      callers.push(caller)
      if (channel === 'launch-app') throw new Error('当前无法继续启动，请稍后重试。')
      return { channel, args, bytes: new Uint8Array([7, 8]) }
    })
    const window = desk.open()
    const address = desk.page(`<script>
      const seen = []
      const stop = desktopApi.onDownloadProgress(({ percent }) => seen.push(percent))
      desktopApi.onDownloadDone(() => { stop(); tell(seen) })
      desktopApi.saveReportFile('周报.pdf', new Uint8Array([1, 2, 255])).then(({ channel, args: [name, content], bytes }) =>
        tell([channel, name, [...content], [...bytes], content instanceof Uint8Array]))
        .then(() => desktopApi.saveYuneDownload('a.csv', new Uint8Array([3, 4]).buffer))
        .then(({ args: [, content] }) => tell([...new Uint8Array(content)]))
    </script>`)
    await window.load(address)
    assert.deepEqual(await desk.heard(), ['save-report-file', '周报.pdf', [1, 2, 255], [7, 8], true])
    assert.deepEqual(await desk.heard(), [3, 4])
    assert.equal(callers[0].window, window)
    assert.equal(callers[0].isTopFrame, true)
    assert.equal(callers[0].frameAddress, new URL(address).href)

    const report = (percent: number) => window.send('download-progress', { phase: 'downloading', percent, message: '' })
    for (let percent = 0; percent < 50; percent++) report(percent)
    window.send('download-done', { success: true })
    assert.deepEqual(
      await desk.heard(),
      Array.from({ length: 50 }, (_, percent) => percent),
    )

    await window.load(desk.page('<script>desktopApi.launchApp().catch((error) => tell(error.message))</script>'))
    assert.equal(await desk.heard(), '当前无法继续启动，请稍后重试。')
  },

  async 'only the top frame of a window with a bridge has one'(desk) {
    const embedded = desk.page('<script>tell(["frame", typeof desktopApi])</script>')
    const bridged = desk.open()
    await bridged.load(desk.page(`<iframe src="${embedded}"></iframe>`))
    assert.deepEqual(await desk.heard(), ['frame', 'undefined'])
    const plain = desk.open({ bridge: false })
    await plain.load(desk.page('<script>tell(typeof desktopApi)</script>'))
    assert.equal(await desk.heard(), 'undefined')
  },

  async 'a page leaves its document only when nobody objects'(desk) {
    const window = desk.open()
    const asked: string[] = []
    window.on('will-navigate', (navigation) => {
      asked.push(navigation.address)
      if (!navigation.address.includes('allowed')) navigation.cancel()
    })
    const events = record(window, ['navigated', 'navigated-in-page'])
    const start = desk.page(`<a id="quit" href="velko-startup://quit">quit</a><a id="other" href="/other">other</a>
      <script>onload = async () => {
        location.hash = '#/login'
        quit.click()
        await new Promise((later) => setTimeout(later, 300))
        other.click()
        await new Promise((later) => setTimeout(later, 300))
        tell('still here')
        location.href = '/allowed'
      }</script>`)
    await window.load(start)
    assert.equal(await desk.heard(), 'still here')
    await until(() => events.filter((event) => event === 'navigated').length === 2)
    assert.deepEqual(
      asked.map((address) => address.replace(/^http:\/\/[^/]+/, '')),
      ['velko-startup://quit', '/other', '/allowed'],
    )
    assert.ok(events.includes('navigated-in-page'))
  },

  async 'a page opens only the windows it may'(desk) {
    const window = desk.open()
    const asked: string[] = []
    window.decideNewWindows((address) => {
      asked.push(address)
      return address === 'about:blank' ? 'allow' : 'refuse'
    })
    await window.load(
      desk.page(`<script>onload = async () => {
        const refused = open('https://refused.invalid/')
        const report = open()
        report.document.write('<p>report</p>')
        await new Promise((later) => setTimeout(later, 500))
        tell([refused?.closed ?? true, report.closed, typeof report.desktopApi])
      }</script>`),
    )
    assert.deepEqual(await desk.heard(), [true, false, 'undefined'])
    assert.deepEqual(asked, ['https://refused.invalid/', 'about:blank'])
    assert.ok(desk.shell.windows().includes(window))
  },

  async 'a page that cannot load says why, and the window can try again'(desk) {
    const window = desk.open()
    const failures: number[] = []
    window.on('load-failed', ({ code }) => failures.push(code))
    await assert.rejects(window.load('http://127.0.0.1:9/'), /ERR_/)
    assert.equal(failures.length, 1)
    await window.load(desk.page('<script>tell("loaded")</script>'))
    assert.equal(await desk.heard(), 'loaded')
  },

  async 'stored page data is forgotten on request'(desk) {
    const window = desk.open()
    await window.load(desk.page(`<script>localStorage.token = 'secret'; document.cookie = 'a=b'</script>`))
    await window.clearPageStorage(['token'])
    await window.load(desk.page('<script>tell([localStorage.length, document.cookie])</script>'))
    assert.deepEqual(await desk.heard(), [0, ''])
  },

  async 'secrets come back from protected storage'({ shell: { protectedStorage } }) {
    if (!protectedStorage.available()) return
    const hidden = protectedStorage.encrypt('登录凭证')
    assert.ok(!hidden.includes('登录凭证'))
    assert.equal(protectedStorage.decrypt(hidden), '登录凭证')
  },

  async 'the client hears when its last window has closed'(desk) {
    let closed = 0
    const stop = desk.shell.app.on('all-windows-closed', () => closed++)
    const windows = [desk.open(), desk.open()]
    windows[0].destroy()
    await sleep(50)
    assert.equal(closed, 0)
    windows[1].destroy()
    await until(() => closed === 1)
    assert.deepEqual(desk.shell.windows(), [])
    stop()
  },
}
