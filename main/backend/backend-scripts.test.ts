/*
 * Runs copies of the real start and stop scripts in a temporary folder, with a small bash program
 * in place of the backend. A test places that program, runs a script and judges by the exit code,
 * the Chinese output and the files and processes left behind. Since real processes are started,
 * the clean-up must stop them before it deletes the folder.
 */
import { execFile, spawn, type ChildProcess } from 'node:child_process'
import {
  chmodSync,
  copyFileSync,
  existsSync,
  mkdirSync,
  mkdtempSync,
  readFileSync,
  rmSync,
  truncateSync,
  writeFileSync,
} from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { startScriptIn, stopScriptIn } from './scripts'

const SCRIPTS = join(import.meta.dirname, '../../resources/backend-scripts')
/**
 * The full path bypasses the replaced sleep, whose integer arithmetic cannot take 0.05. The naps
 * are short because bash runs a TERM trap only after the current command has ended.
 */
const SERVES = 'while :; do /bin/sleep 0.05; done'

vi.setConfig({ testTimeout: 60_000, hookTimeout: 60_000 })

let folder: string
let root: string
let bystanders: ChildProcess[]

beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), 'backend-scripts-'))
  // A folder name that breaks careless patterns, locales and quoting.
  root = join(folder, '后端 (1)+$x')
  bystanders = []
  mkdirSync(join(root, 'velko_trading'), { recursive: true })
  for (const path of [startScriptIn, stopScriptIn]) copyFileSync(path(SCRIPTS), path(root))
  // The scripts' seconds pass thirty times faster.
  mkdirSync(join(folder, 'bin'))
  // The argument must be a whole number: "sleep 1" becomes /bin/sleep 0.03.
  writeFileSync(join(folder, 'bin/sleep'), '#!/bin/bash\nexec /bin/sleep 0.0$(($1 * 3))\n', { mode: 0o755 })
})

afterEach(async () => {
  // The stop script lies in the folder and must run before the folder goes, or a backend that the
  // test left running would outlive it.
  await run('stop.sh')
  for (const bystander of bystanders) bystander.kill('SIGKILL')
  rmSync(folder, { recursive: true, force: true })
})

const executable = () => join(root, 'velko_trading/velko_trading')
const pidFile = () => join(root, 'velko_trading.pid')
const logFile = () => join(root, 'logs/backend-stdout.log')

function placeBackend(body = SERVES) {
  // "starts" is a relative path, so it lands in the backend's working directory, and it gains one
  // line for each launch.
  writeFileSync(executable(), `#!/bin/bash\necho "serving in $PWD" >>starts\n${body}\n`, { mode: 0o755 })
}
const starts = () => readFileSync(join(root, 'velko_trading/starts'), 'utf8').trim().split('\n')

/**
 * Resolves for a failing script too, with its exit code. Node calls back only once the output pipe
 * is closed, so a backend that held on to the script's stdout would block the test.
 */
function run(script: 'start.sh' | 'stop.sh'): Promise<{ code: number; output: string }> {
  const env = { PATH: `${folder}/bin:${process.env.PATH}`, LC_ALL: 'C' }
  return new Promise((resolve) => {
    execFile('/bin/bash', [join(root, script)], { env }, (error, output) =>
      resolve({ code: Number(error?.code ?? 0), output }),
    )
  })
}

function bystander(command: string, ...args: string[]): ChildProcess {
  const child = spawn(command, args, { stdio: 'ignore' })
  bystanders.push(child)
  return child
}
const lives = (child: ChildProcess) => child.exitCode === null && child.signalCode === null

it('starts the backend once in its own folder and stops it gracefully', async () => {
  placeBackend(`trap 'echo saved >saved; exit 0' TERM\n${SERVES}`)
  chmodSync(executable(), 0o644)

  expect(await run('start.sh')).toMatchObject({ code: 0, output: expect.stringContaining('启动成功') })
  expect(await run('start.sh')).toMatchObject({ code: 0, output: expect.stringContaining('跳过启动') })
  expect(starts()).toEqual([`serving in ${join(root, 'velko_trading')}`])

  expect(await run('stop.sh')).toMatchObject({ code: 0, output: expect.stringContaining('已优雅退出') })
  // Only the TERM trap writes this file, so the backend was not simply killed.
  expect(existsSync(join(root, 'velko_trading/saved'))).toBe(true)
  expect(existsSync(pidFile())).toBe(false)
  expect(await run('stop.sh')).toMatchObject({ code: 0, output: expect.stringContaining('无需停止') })
})

it('treats a process id that now belongs to another program as stale', async () => {
  placeBackend()
  const other = bystander('/bin/sleep', '60')
  writeFileSync(pidFile(), `${other.pid}\n`)
  expect(await run('stop.sh')).toMatchObject({ code: 0, output: expect.stringContaining('无需停止') })

  // Written again, so that start.sh meets the foreign id whatever stop.sh did with the file.
  writeFileSync(pidFile(), `${other.pid}\n`)
  expect(await run('start.sh')).toMatchObject({ code: 0, output: expect.stringContaining('启动成功') })
  expect(starts()).toHaveLength(1)
  expect(lives(other)).toBe(true)
})

it('finds a backend without its pid file by the full path and leaves programs that only mention it alone', async () => {
  placeBackend()
  // This command line contains the backend's full path as the beginning of a longer one; the next
  // process bears only the bare name.
  const reader = bystander('/usr/bin/tail', '-F', `${executable()}.db`)
  const namesake = bystander('/bin/bash', '-c', 'exec -a velko_trading /bin/sleep 60')
  await run('start.sh')
  rmSync(pidFile())
  expect(await run('stop.sh')).toMatchObject({ code: 0, output: expect.stringContaining('已优雅退出') })
  expect([reader, namesake].map(lives)).toEqual([true, true])
})

it('kills a backend that ignores the request to end', async () => {
  placeBackend(`trap '' TERM\n${SERVES}`)
  await run('start.sh')
  const { code, output } = await run('stop.sh')
  expect(output).toContain('15s 内未退出，发送 SIGKILL')
  expect(output).toContain('进程已强制终止')
  expect(code).toBe(0)
})

it('reports a backend that ends at once or is missing', async () => {
  placeBackend('exit 3')
  expect(await run('start.sh')).toMatchObject({ code: 1, output: expect.stringContaining('进程启动后立即退出') })
  expect(existsSync(pidFile())).toBe(false)
  rmSync(executable())
  expect(await run('start.sh')).toMatchObject({ code: 1, output: expect.stringContaining('后端可执行文件不存在') })
})

// The limit is 10 * 1024 * 1024 = 10485760 bytes: a log of exactly that size stays, one byte more
// moves it.
it.each([
  [10485760, false],
  [10485761, true],
])('a log of %i bytes is rotated: %s', async (size, rotated) => {
  mkdirSync(join(root, 'logs'))
  writeFileSync(logFile(), '')
  truncateSync(logFile(), size)
  // No backend is placed, so the log must be rotated even when there is nothing to start.
  await run('start.sh')
  expect(existsSync(`${logFile()}.1`)).toBe(rotated)
})

// The bash 3.2 of macOS reads the first byte of a following Chinese character as part of an unbraced name.
it.each([startScriptIn, stopScriptIn])('every variable is braced (%#)', (path) => {
  // Matches $NAME but neither ${NAME} nor $1, as a letter or underscore must follow the dollar
  // sign.
  expect(readFileSync(path(SCRIPTS), 'utf8').match(/\$[A-Za-z_]\w*/g)).toBeNull()
})
