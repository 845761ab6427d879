/*
 * Tests the packaged backend from the outside. The program is bundled, zipped and unpacked once,
 * then run as a child process and questioned over HTTP. The tests share one folder and one port,
 * so a process must have ended before the next one starts; start and stop keep track of it in a
 * single variable.
 */
import { execFile, spawn, type ChildProcess } from 'node:child_process'
import { mkdtemp, rm } from 'node:fs/promises'
import { createServer, type AddressInfo } from 'node:net'
import { tmpdir } from 'node:os'
import { join, resolve } from 'node:path'
import { promisify } from 'node:util'
import { build } from 'esbuild'
import { afterAll, afterEach, beforeAll, expect, test } from 'vitest'
import { BACKEND_HEALTH_PATH } from '@/common/ports'
import { writeBackendPackage } from './package'

const run = promisify(execFile)
let folder: string
let port: number
let running: ChildProcess | undefined

beforeAll(async () => {
  folder = await mkdtemp(join(tmpdir(), 'corvane-backend-'))
  port = await freePort()
  const program = join(folder, 'program')
  await build({
    entryPoints: ['simulator/backend/program.ts'],
    outfile: program,
    bundle: true,
    platform: 'node',
    format: 'cjs',
    banner: { js: '#!/usr/bin/env node' },
    alias: { '@': resolve('.') },
  })
  await writeBackendPackage(program, '1.4.2', join(folder, 'package.zip'), 'linux')
  await run('unzip', ['-q', join(folder, 'package.zip'), '-d', join(folder, 'root')])
}, 60_000)

// Also ends the process when a test fails halfway, which frees the port for the next test.
afterEach(stop)
afterAll(() => rm(folder, { recursive: true, force: true }))

test('the unpacked program starts, and keeps what the user did when it is stopped or killed', async () => {
  await start()
  expect(await call('GET', BACKEND_HEALTH_PATH)).toMatchObject({ version: '1.4.2' })
  const account = { accountId: '90010001', password: 'secret-1', accountName: '新账户', brokerId: '6090' }
  await call('POST', '/api/v1/accounts/createFutureAccount', account)
  // SIGKILL leaves no chance to save on exit, so the new account survives only if it was already
  // on disk.
  running?.kill('SIGKILL')
  await stop()

  await start()
  await call('PUT', '/api/v1/accountHierarchy/realAccounts/4', { accountMode: 'DIRECT_CLI' })
  // This stop sends the default SIGTERM, so the changed mode covers the orderly way out.
  await stop()

  await start()
  const { items } = await call<{ items: Record<string, unknown>[] }>(
    'GET',
    '/api/v1/accountHierarchy/realAccounts/overview',
  )
  expect(items.find(({ accountCode }) => accountCode === '90010001')).toMatchObject({ accountName: '新账户' })
  expect(items.find(({ realAccountId }) => realAccountId === 4)).toMatchObject({ accountMode: 'DIRECT_CLI' })
}, 30_000)

test('the Windows package starts without arguments, as a copy of Node.js', async () => {
  // Passing the current Node.js explicitly lets this package be built and run on other systems
  // than Windows too.
  await writeBackendPackage(join(folder, 'program'), '1.5.0', join(folder, 'windows.zip'), 'windows', process.execPath)
  await run('unzip', ['-q', join(folder, 'windows.zip'), '-d', join(folder, 'windows')])
  // JSON.stringify quotes the path, so a folder name with spaces remains one argument.
  const NODE_OPTIONS = `--require ${JSON.stringify(resolve('simulator/backend/windows-starter.cjs'))}`
  await start('windows/velko_trading/velko_trading.exe', { NODE_OPTIONS })
  expect(await call('GET', BACKEND_HEALTH_PATH)).toMatchObject({ version: '1.5.0' })
}, 60_000)

async function start(executable = 'root/velko_trading/velko_trading', extraEnv = {}): Promise<void> {
  // The port comes last, so neither environment can replace it.
  const env = { ...process.env, ...extraEnv, CORVANE_BACKEND_PORT: String(port) }
  running = spawn(join(folder, executable), { env, stdio: 'ignore' })
  // Calls fail until the server listens; they count as undefined and are repeated for up to 10
  // seconds.
  await expect.poll(() => call('GET', BACKEND_HEALTH_PATH).catch(() => undefined), { timeout: 10_000 }).toBeDefined()
}

async function stop(): Promise<void> {
  const program = running
  running = undefined
  // A process that has already ended emits no second exit event, so waiting for one would hang.
  if (!program || program.exitCode !== null || program.signalCode !== null) return
  const ended = new Promise((done) => program.once('exit', done))
  program.kill()
  await ended
}

async function call<T = unknown>(method: string, path: string, body?: unknown): Promise<T> {
  const response = await fetch(`http://127.0.0.1:${port}${path}`, {
    method,
    headers: body ? { 'content-type': 'application/json' } : {},
    body: body ? JSON.stringify(body) : undefined,
  })
  const envelope = (await response.json()) as { code: number; data: T }
  // Refusals arrive with HTTP status 200, so the code in the body has to be checked.
  expect(envelope.code).toBe(0)
  return envelope.data
}

function freePort(): Promise<number> {
  return new Promise((done) => {
    const probe = createServer().listen(0, '127.0.0.1', () => {
      const { port: found } = probe.address() as AddressInfo
      // Resolves only after the probe has closed, so the program can bind the port.
      probe.close(() => done(found))
    })
  })
}
