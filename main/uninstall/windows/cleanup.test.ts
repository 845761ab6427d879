/*
 * Tests the Windows cleanup in two halves. The first builds plans from one valid request with
 * single fields changed, and inspects the generated script as text or only parses it, so no
 * deletion runs. The second runs the client's side of the handshake against real files in a
 * temporary folder, with faked time and a faked launcher, while the test writes the files that the
 * worker would write.
 */
import { existsSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import { describe, expect, test } from 'vitest'
import { fakeProcesses, type ProcessResult } from '../../backend/testing/fake-processes'
import { fakeHost, useFakeTime, writeFile } from '../../testing/fake-host'
import { parseAsPowerShell } from '../../testing/powershell'
import { cleanupFilesIn } from './cleanup-files'
import { buildUninstallCleanupScript, type UninstallCleanupRequest } from './cleanup-plan'
import { buildLauncherScript } from './cleanup-scripts'
import { handOverToWorker, launchUninstallCleanup } from './launch-cleanup'

/**
 * A name that is hard to quote: PowerShell accepts the curly apostrophe as a quote as well as the
 * straight one, and would evaluate $(x) in a double-quoted string.
 */
const HOME = String.raw`C:\Users\O'Neil’s $(x)`
const request: UninstallCleanupRequest = {
  executable: String.raw`D:\Apps\Corvane\CORVANE.exe`,
  backendRoot: String.raw`${HOME}\AppData\Local\Corvane\backend`,
  userData: String.raw`${HOME}\AppData\Roaming\Corvane`,
  // Windows names the temporary folder in its short form when the user's name is long.
  tempDownloads: String.raw`C:\Users\O'NEIL~1\AppData\Local\Temp\corvane_downloads`,
  leftovers: [String.raw`${HOME}\AppData\Local\corvane-updater`],
  workDir: String.raw`C:\Users\O'NEIL~1\AppData\Local\Temp\corvane-uninstall-1`,
  parentPid: 42,
  shortcuts: [String.raw`${HOME}\Desktop\Corvane.LNK`],
  protectedRoots: [HOME, String.raw`C:\Windows`],
}

describe('the plan', () => {
  // Each row spoils one field of the valid request. Some paths look harmless until they are
  // resolved: "C:\Apps\..\Users" is "C:\Users", which contains the protected home folder, and the
  // Temp folder contains the work folder.
  test.each<[Partial<UninstallCleanupRequest>, string]>([
    [{ executable: String.raw`D:\node\node.exe` }, '无法确认客户端安装位置'],
    [{ parentPid: 0 }, '无法确认客户端安装位置'],
    [{ userData: 'Corvane' }, '必须是绝对路径'],
    [{ executable: String.raw`D:\Corvane.exe` }, '卸载目录校验失败'],
    [{ backendRoot: `${HOME.toUpperCase()}\\` }, '卸载目录校验失败'],
    [{ backendRoot: String.raw`C:\Apps\..\Users` }, '卸载目录校验失败'],
    [{ tempDownloads: String.raw`C:\Users\o'neil~1\AppData\Local\Temp` }, '卸载目录校验失败'],
    [{ registryKeys: [String.raw`HKCU:\Software`] }, '注册表范围不正确'],
    [{ shortcuts: [String.raw`${HOME}\Desktop`] }, '快捷方式范围不正确'],
    [{ retryCount: 0 }, '重试次数不正确'],
    [{ retryCount: 31 }, '重试次数不正确'],
  ])('%j is refused: %s', (change, message) => {
    expect(() => buildUninstallCleanupScript({ ...request, ...change })).toThrow(message)
  })

  test('names each target once, as a literal, in scripts that parse', async () => {
    const twice = {
      backendRoot: 'd:/data/',
      userData: String.raw`D:\Data`,
      tempDownloads: String.raw`${HOME}\t`,
      leftovers: ['d:/DATA'],
    }
    const { script, scriptPath } = buildUninstallCleanupScript({ ...request, ...twice })
    // Four folders shrink to two, because three of them spell "d:\data" differently. Both kinds of
    // apostrophe are doubled, and the program files follow after the folders.
    expect(script).toContain(
      String.raw`$targets = @('d:\data', 'C:\Users\O''Neil’’s $(x)\t', 'D:\Apps\Corvane\Corvane.exe', `,
    )

    // The worker compares these, so it first brings all of them into the same form.
    const [, start] = script.split(/^try \{$/m)
    // The split takes the part after the only unindented "try {", which is the worker's main
    // block. Each value must be normalised there before the first Assert-Target, or a short and a
    // long name of the same folder would count as different.
    for (const name of ['workDir', 'targets', 'installFolder', 'programFolders', 'protectedRoots']) {
      expect(start.split('Assert-Target')[0]).toMatch(new RegExp(`^  \\$${name} = .*Get-FullPath`, 'm'))
    }

    const launcher = buildLauncherScript(String.raw`C:\powershell.exe`, scriptPath)
    // The third script is broken on purpose: it shows that the parser does report errors, so the
    // first two results mean something.
    expect(await parseAsPowerShell(script, launcher, `${script} if (`)).toEqual([true, true, false])
  })

  test('deletes of the install folder only what the installer has put there', () => {
    const { script } = buildUninstallCleanupScript(request)
    const targets = /^\$targets = @\('(.*)'\)$/m.exec(script)?.[1].split("', '") ?? []
    const installer = readFileSync('tools/installer.nsh', 'utf8')
    // The names are read from the installer's own script, so a file added to or removed from only
    // one of the two lists fails this test. Both sides are sorted because the order does not
    // matter.
    const names = [...installer.matchAll(/(?:ACTION\} "|(?:Delete|SET_ASIDE) "\$INSTDIR\\)([^$]+?)"/g)].map(
      (match) => match[1],
    )
    expect(targets.filter((target) => target.startsWith(String.raw`D:\Apps\Corvane`)).sort()).toEqual(
      names.map((name) => String.raw`D:\Apps\Corvane` + `\\${name}`).sort(),
    )
  })

  test('tells the user of an installation for all users how to uninstall, before anything is deleted', () => {
    const { script } = buildUninstallCleanupScript({ ...request, backendRoot: String.raw`D:\Apps\Corvane\backend` })
    const notice = /^\$sharedNotice = '(.*)'$/m.exec(script)?.[1]
    expect(notice).toContain('请在 Windows 的“设置 → 应用”中卸载')
    // The uninstaller there keeps an engine beside the client, with its database.
    expect(notice).toContain(String.raw`D:\Apps\Corvane\backend 和 `)
    expect(notice).toContain('Roaming')
    // Up to the ready state the client still waits and has authorised nothing, so a refusal there
    // reaches the progress page with the notice as its message.
    const [beforeReady] = script.split(/^try \{$/m)[1].split("Write-Result 'ready'")
    expect(beforeReady).toContain('Assert-OwnInstallation')
  })

  test('is not launched for an incomplete installation', async () => {
    // The request itself is valid and its plan gets built; the rejection comes from the check that
    // the executable and its "app.asar" exist, before any file is written.
    await expect(launchUninstallCleanup(fakeHost().host, request)).rejects.toThrow('未找到完整的客户端安装目录')
  })
})

describe('the handshake', () => {
  /** The test plays the worker, by writing its files. */
  function handOver(launcher: ProcessResult = {}) {
    const wait = useFakeTime()
    const { host, shell } = fakeHost({}, { processes: fakeProcesses(() => launcher).runner })
    const plan = { ...cleanupFilesIn(shell.app.path('temp'), join), script: '# 清理' }
    // Caught at once, so that a rejection while the time advances is not left unhandled. It yields
    // the message, or undefined after a successful handover.
    const failure = handOverToWorker(host, plan).catch((error: Error) => error.message)
    const verdict = () => ({ authorized: existsSync(plan.authorizedPath), cancelled: existsSync(plan.cancelledPath) })
    return { plan, wait, failure, verdict }
  }

  test('authorises a worker that becomes ready in time', async () => {
    const { plan, wait, failure, verdict } = handOver()
    // Half-written JSON, as a poll may find it while the worker rewrites the file: it must count
    // as no result yet, not as a failure.
    writeFile(plan.resultPath, '{"sta')
    // One second short of the 30-second limit, so the client must still be waiting and have
    // written neither file.
    await wait(29_000)
    expect(verdict()).toEqual({ authorized: false, cancelled: false })
    writeFile(plan.readyPath, 'ready')
    // One polling interval, enough for the next poll to see the ready file.
    await wait(100)
    expect({ failure: await failure, verdict: verdict() }).toEqual({
      failure: undefined,
      verdict: { authorized: true, cancelled: false },
    })
    expect(readFileSync(plan.scriptPath, 'utf8')).toBe('\uFEFF# 清理')
  })

  // In the last row the result begins with a byte order mark, which has to be removed before the
  // JSON can be parsed; the worker's own message then replaces the generic ones.
  test.each<[string, ProcessResult, string?]>([
    ['清理程序启动超时，卸载未执行', {}],
    ['清理启动器退出，卸载未执行（退出码：1，信号：无）', { code: 1 }],
    ['无法启动 PowerShell，卸载未执行', new Error('spawn ENOENT')],
    ['目录是链接', {}, '\uFEFF{"state":"failed","message":"目录是链接"}'],
  ])('%s: a worker that is ready later is never authorised', async (message, launcher, result = '') => {
    const { plan, wait, failure, verdict } = handOver(launcher)
    writeFile(plan.resultPath, result)
    // Reaches the limit exactly, which the first row needs; the other rows have failed earlier by
    // then.
    await wait(30_000)
    expect(await failure).toBe(`${message}。清理日志目录：${plan.workDir}`)
    writeFile(plan.readyPath, 'ready')
    // Ten more polling intervals would fit in here, but the timers were stopped with the failure,
    // so the late ready file changes nothing and the cancellation stands.
    await wait(1000)
    expect(verdict()).toEqual({ authorized: false, cancelled: true })
  })
})
