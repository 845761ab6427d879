/*
 * Drives a faked Windows client, packaged or not, through an uninstall that fails, and checks that
 * the error stays on the progress page until the user closes it, which ends the client with code
 * 0.
 */
import { mkdirSync } from 'node:fs'
import { afterEach, expect, test } from 'vitest'
import { fakeClient } from '../testing/fake-client'

let client: ReturnType<typeof fakeClient>
afterEach(() => client.end())

test.each([
  [false, '开发模式不支持卸载，请从已安装的客户端执行卸载', 0],
  [true, '卸载目录必须是绝对路径', 1],
])(
  'a failure on Windows (packaged: %s) stays on the progress page until that is closed',
  async (packaged, message, stops) => {
    // The relative executable path passes the name check but not the absolute path check, which
    // runs after the backend stop; unpackaged, the uninstall fails before that stop.
    client = fakeClient({ platform: 'win32', packaged, executablePath: 'Corvane.exe', args: ['--uninstall'] })
    const { shell, backend, wait } = client
    mkdirSync(shell.app.path('temp'))
    await client.start()
    void shell.call(shell.at('uninstall-confirm'), 'confirm-uninstall')
    await wait(10_000)

    const progress = shell.at('uninstall-progress')
    expect(progress?.sent.at(-1)?.payload).toEqual({ phase: 'error', percent: 0, message })
    expect({ visible: shell.visible(), stops: backend.stops, exitCode: shell.app.exitCode }).toEqual({
      visible: ['uninstall-progress'],
      stops,
      exitCode: undefined,
    })
    await shell.call(progress, 'close-window')
    expect(shell.app.exitCode).toBe(0)
  },
)
