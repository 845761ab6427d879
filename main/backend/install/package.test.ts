/*
 * Runs the backend package through whole installs and updates: a local HTTP server hands out zip
 * files built in memory, a fake shell supplies the folders, and the results are read back from
 * disk. A typical test fills `packages` with an offer, starts a job and then compares the
 * installed files, the progress reports and the versions recorded at each stop. beforeEach
 * replaces this shared state. Two tests drive a Replacement directly, and the Windows ones swap in
 * fake processes and fake time because they need a tar.exe and a process list.
 */
import { existsSync, mkdirSync, readdirSync, readFileSync, rmSync, statSync, writeFileSync } from 'node:fs'
import { writeFile } from 'node:fs/promises'
import { createServer, type Server } from 'node:http'
import type { AddressInfo } from 'node:net'
import { dirname, join } from 'node:path'
import { strToU8, zipSync } from 'fflate'
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest'
import type { ProgressReport } from '@/common/bridge'
import { settingsFrom } from '@/common/settings'
import { systemClock } from '../../clock'
import { FakeShell } from '../../desktop/testing/fake-shell'
import { createHost } from '../../host'
import { systemProcesses } from '../../processes'
import { useFakeTime } from '../../testing/fake-host'
import type { BackendPackage, StopBackend } from '../contract'
import { PROGRAM_FOLDER as PROGRAM } from '../layout'
import { fakeProcesses } from '../testing/fake-processes'
import { createBackendPackage } from './package'
import { createReplacement } from './replacement'

let shell: FakeShell
let backend: BackendPackage
let server: Server
let packages: Record<string, Uint8Array>
let origin: string
let reports: ProgressReport[]
/** What was installed at each stop of the backend. */
let stops: (string | undefined)[]
let stopBackend: StopBackend

beforeEach(async () => {
  for (const method of ['log', 'warn'] as const) vi.spyOn(console, method).mockImplementation(() => undefined)
  packages = {}
  reports = []
  stops = []
  // Reads the version at the moment of the stop, which shows that the old backend was still intact
  // then.
  stopBackend = async () => void stops.push(backend.readInstalledBackendVersion())
  server = createServer((request, response) => {
    // Looked up per request, so a test can change or empty `packages` between two jobs; an unknown
    // path gets a 404.
    const content = packages[request.url!]
    response.writeHead(content ? 200 : 404).end(content)
  })
  await new Promise<void>((resolve) => server.listen(0, '127.0.0.1', resolve))
  origin = `http://127.0.0.1:${(server.address() as AddressInfo).port}`

  shell = new FakeShell()
  // Each script holds its own name as text, so a later read tells which file was copied.
  for (const script of ['start.sh', 'stop.sh']) write(join(shell.app.resourcesPath, 'backend-scripts', script), script)
  const settings = settingsFrom({ OBJECT_STORAGE_BASE_URL: origin })
  const buildInfo = { buildId: '', updatesEnabled: true }
  backend = createBackendPackage(
    createHost({ shell, settings, buildInfo, env: {}, clock: systemClock, processes: systemProcesses }),
  )
})

afterEach(() => {
  server.close()
  rmSync(dirname(shell.app.resourcesPath), { recursive: true, force: true })
})

function write(path: string, content: string) {
  mkdirSync(dirname(path), { recursive: true })
  writeFileSync(path, content)
}
const installed = (path: string) => join(backend.getBackendRoot(), path)
const read = (path: string) => readFileSync(installed(path), 'utf8')

/** A package like the real ones; entries may be added, changed or removed. */
function offer(version: string, changes: Record<string, string | undefined> = {}, path = '/linux/velko_trading.zip') {
  const files: Record<string, string | undefined> = {
    '.version': version,
    'velko_trading/.version': version,
    'velko_trading/velko_trading': `program ${version}`,
    ...changes,
  }
  const entries = Object.entries(files).filter((entry): entry is [string, string] => entry[1] !== undefined)
  packages[path] = zipSync(Object.fromEntries(entries.map(([name, text]) => [name, strToU8(text)])))
}

const install = () => backend.installBackend((report) => reports.push(report), stopBackend)
const update = (version: string) =>
  backend.updateBackendPackage((report) => reports.push(report), stopBackend, `${origin}/update.zip`, version)
const offerUpdate = (version: string, changes?: Record<string, string | undefined>) =>
  offer(version, changes, '/update.zip')

it('installs the package of its system with the client’s scripts and cleans up', async () => {
  // The two markers differ in white space alone and must count as equal, since versions are
  // compared after trimming.
  offer(' 1.4.2\n', { 'velko_trading/.version': '1.4.2' })
  expect(backend.isBackendInstalled()).toBe(false)
  await install()

  expect(backend.isBackendInstalled()).toBe(true)
  expect({ installedBackendVersion: backend.readInstalledBackendVersion(), stops }).toEqual({
    installedBackendVersion: '1.4.2',
    stops: [],
  })
  expect(statSync(backend.executablePath()).mode & 0o777).toBe(0o755)
  expect(read('start.sh') + read('stop.sh')).toBe('start.shstop.sh')
  expect(readdirSync(join(shell.app.path('temp'), 'corvane_downloads'))).toEqual([])
  // A first install reports no merging step, and its download ends at 88 percent.
  expect(reports.map(({ phase, percent }) => [phase, percent])).toEqual([
    ['downloading', 0],
    ['downloading', 88],
    ['extracting', 90],
    ['done', 100],
  ])
})

it('an update replaces the program and keeps the user’s data', async () => {
  // Puts a file where the update brings a folder, which the merge has to replace.
  offer('1.0.0', { 'velko_trading/lib/old.txt': 'old', 'velko_trading/models': 'a file, later a folder' })
  await install()
  write(installed('velko_trading/velko_trading.db'), 'the user’s orders')
  write(installed('velko_trading/data/factors/a.csv'), 'the user’s')
  reports = []

  // The database exists, so its package copy and the -wal file beside it are skipped. `data`
  // exists too, so the whole folder is passed over and b.csv does not arrive. `logs` does not
  // exist yet and is copied although it matches the protected patterns.
  offerUpdate('1.5.0-rc.1', {
    'velko_trading/velko_trading.db': 'empty',
    'velko_trading/velko_trading.db-wal': 'would be replayed into the user’s orders',
    'velko_trading/data/factors/b.csv': 'sample',
    'velko_trading/logs/build.log': 'log',
    'velko_trading/lib/new.txt': 'new',
    'velko_trading/models/a.bin': 'new',
  })
  await update('1.5.0-rc.1')

  expect(read('velko_trading/velko_trading')).toBe('program 1.5.0-rc.1')
  expect(read('velko_trading/velko_trading.db')).toBe('the user’s orders')
  expect(readdirSync(installed('velko_trading')).sort()).toEqual(
    ['.version', 'data', 'lib', 'logs', 'models', 'velko_trading', 'velko_trading.db'].sort(),
  )
  expect(readdirSync(installed('velko_trading/data/factors'))).toEqual(['a.csv'])
  // The merge deletes nothing that the new package lacks, so old.txt stays.
  expect(readdirSync(installed('velko_trading/lib')).sort()).toEqual(['new.txt', 'old.txt'])
  expect({ installedBackendVersion: backend.readInstalledBackendVersion(), stops }).toEqual({
    installedBackendVersion: '1.5.0-rc.1',
    stops: ['1.0.0'],
  })
  expect(reports.map(({ phase, percent }) => [phase, percent])).toEqual([
    ['downloading', 0],
    ['downloading', 60],
    ['extracting', 65],
    ['merging', 80],
    ['done', 100],
  ])
})

describe('an invalid package leaves the installed backend running', () => {
  // Every row changes the files of a 2.0.0 package. In the fourth, 2.0.1 at the top meets 2.0.0 in
  // the program folder; in the fifth both markers agree on 1.4.9, but the update asked for 2.0.0.
  it.each<[string, Record<string, string | undefined>]>([
    ['后端包缺少可执行文件', { 'velko_trading/velko_trading': undefined }],
    ['后端包的版本标记无效', { '.version': 'v2' }],
    ['后端包缺少 .version 版本标记', { '.version': undefined, 'velko_trading/.version': undefined }],
    ['后端包内的版本标记不一致', { '.version': '2.0.1' }],
    ['后端包版本 1.4.9 与本次更新要求的版本 2.0.0 不一致', { '.version': '1.4.9', 'velko_trading/.version': '1.4.9' }],
  ])('%s', async (message, changes) => {
    offer('1.0.0')
    await install()
    offerUpdate('2.0.0', changes)
    await expect(update('2.0.0')).rejects.toThrow(message)
    expect(read('velko_trading/velko_trading')).toBe('program 1.0.0')
    // An empty `stops` shows that the checks ran before the backend was asked to stop.
    expect({ installedBackendVersion: backend.readInstalledBackendVersion(), stops }).toEqual({
      installedBackendVersion: '1.0.0',
      stops: [],
    })
    // Neither the zip nor the unpacked folder is kept when the check fails.
    expect(readdirSync(join(shell.app.path('temp'), 'corvane_downloads'))).toEqual([])
  })
})

/** Every file below the backend's folder, with its text. */
const everything = () =>
  readdirSync(installed(''), { recursive: true, withFileTypes: true })
    .filter((entry) => entry.isFile())
    .map(({ parentPath, name }) => [join(parentPath, name), readFileSync(join(parentPath, name), 'utf8')])
    .sort()

it('after a failed merge every old file is back, and a retry downloads nothing', async () => {
  offer('1.0.0', { 'velko_trading/models': 'a file, later a folder' })
  await install()
  write(installed('velko_trading/velko_trading.db'), 'the user’s orders')
  // A folder in the place of a package file makes the merge throw. It is empty, so `everything`,
  // which lists files, does not include it.
  mkdirSync(installed('velko_trading/zz.txt'))
  const before = everything()
  offerUpdate('1.1.0', {
    'velko_trading/lib/new.txt': 'new',
    'velko_trading/models/a.bin': 'new',
    'velko_trading/zz.txt': 'cannot replace a folder',
  })
  await expect(update('1.1.0')).rejects.toThrow()
  expect(everything()).toEqual(before)
  expect(backend.readInstalledBackendVersion()).toBe('1.0.0')

  // With no package on offer a second download would get a 404, so the retry has to use the folder
  // unpacked before.
  packages = {}
  rmSync(installed('velko_trading/zz.txt'), { recursive: true })
  await update('1.1.0')
  expect(backend.readInstalledBackendVersion()).toBe('1.1.0')
  expect(read('velko_trading/models/a.bin') + read('velko_trading/velko_trading.db')).toBe('newthe user’s orders')
  expect(readdirSync(join(shell.app.path('temp'), 'corvane_downloads'))).toEqual([])
  expect(readdirSync(installed('')).sort()).toEqual(['.version', 'start.sh', 'stop.sh', 'velko_trading'])
})

it('the package of a failed update is not taken for the next release at its URL', async () => {
  offer('1.0.0')
  await install()
  mkdirSync(installed('velko_trading/zz.txt'))
  offerUpdate('1.1.0', { 'velko_trading/zz.txt': 'cannot replace a folder' })
  await expect(update('1.1.0')).rejects.toThrow()
  // Same URL, other version: the folder kept from 1.1.0 no longer matches, so the package is
  // downloaded anew. The folder zz.txt is still there, but 1.2.0 brings no file of that name.
  offerUpdate('1.2.0')
  await update('1.2.0')
  expect(read('velko_trading/velko_trading')).toBe('program 1.2.0')
})

it('an interrupted merge reads as not installed until a later job completes', async () => {
  offer('1.0.0')
  await install()
  // Imitates a process that ended during the merge: the marker is present and an older program
  // lies in .replaced. The program file exists, so it is the marker that makes both reads
  // negative.
  write(installed('.installing'), '')
  write(installed('.replaced/velko_trading/velko_trading'), 'program 0.9.0')
  expect(backend.isBackendInstalled()).toBe(false)
  expect(backend.readInstalledBackendVersion()).toBeUndefined()
  offer('1.1.0')
  await install()
  expect(backend.isBackendInstalled()).toBe(true)
  expect(backend.readInstalledBackendVersion()).toBe('1.1.0')
  expect(existsSync(installed('.replaced'))).toBe(false)
})

it('a file that is held for a moment is waited for, at most ten seconds', async () => {
  const root = installed('')
  write(join(root, 'a.txt'), 'old')
  let waited = 0
  // Adds up the pauses instead of waiting, so the limits are checked without real time.
  const sleep = async (milliseconds: number) => {
    waited += milliseconds
  }
  const heldFor = (limitMs: number) => async (to: string) => {
    if (waited < limitMs) throw Object.assign(new Error('EBUSY'), { code: 'EBUSY' })
    writeFileSync(to, 'new')
  }
  const files = createReplacement(root, { sleep })
  await files.replace('a.txt', heldFor(4000))
  expect({ text: read('a.txt'), waited }).toEqual({ text: 'new', waited: 4000 })
  // The count starts afresh, as the ten seconds apply to a single replacement.
  waited = 0
  await expect(files.replace('b.txt', heldFor(Infinity))).rejects.toThrow('EBUSY')
  expect(waited).toBe(10_000)
  // A package brings version markers, which are then written again.
  await files.replace('a.txt', async (to) => writeFileSync(to, 'newer'))
  // The root itself cannot be moved, as a file that stays locked.
  await expect(files.replace('..')).rejects.toThrow()
  await files.undo()
  // a.txt was replaced twice, and undo must bring back the text from before the first time; b.txt
  // was never there and must stay absent.
  expect(read('a.txt')).toBe('old')
  expect(existsSync(installed('b.txt'))).toBe(false)
})

it('a backend whose old files could not all be brought back reads as not installed', async () => {
  offer('1.0.0', { 'velko_trading/lib/a.txt': 'old' })
  await install()
  const files = createReplacement(installed(''), systemClock)
  const put = (to: string) => writeFile(to, 'new')
  // The marker goes first, as in a real job, so that it is in place while the other files are
  // replaced.
  for (const path of ['.installing', 'velko_trading/lib/a.txt', 'velko_trading/velko_trading']) {
    await files.replace(path, put)
  }
  // Nothing can be moved into a folder that has become a file.
  rmSync(installed('velko_trading/lib'), { recursive: true })
  write(installed('velko_trading/lib'), '')
  await expect(files.undo()).rejects.toThrow()
  expect(backend.isBackendInstalled()).toBe(false)
})

it('tells when a replacement that has begun is complete', async () => {
  offer('1.0.0')
  await install()
  offerUpdate('1.1.0')
  let seen: string | undefined
  const watch = async () => {
    await backend.replaced()
    seen = backend.readInstalledBackendVersion()
  }
  // setImmediate delays the question until the job has gone past the stop and begun replacing.
  // Asked at once, replaced() would still give the promise of the finished install, and `seen`
  // would be 1.0.0.
  stopBackend = async () => void setImmediate(() => void watch())
  await update('1.1.0')
  expect(seen).toBe('1.1.0')
})

describe('on Windows', () => {
  const RUNNING = '\r\nvelko_trading.exe             4711 Console                    1    182,340 K\r\n'
  const GONE = 'INFO: No tasks are running which match the specified criteria.\r\n'

  /** An update over a backend that the process list still shows at these queries. */
  function updateOnWindows(outputOf: (query: number) => string) {
    const wait = useFakeTime()
    let queries = 0
    const { runner } = fakeProcesses((line) => {
      if (line.startsWith('tar.exe')) {
        // Plays the part of tar by writing the new files into the folder after -C, the last word
        // of the command line. This needs a path without spaces.
        for (const file of ['velko_trading.exe', '.version'])
          write(join(line.split(' ').at(-1)!, PROGRAM, file), '2.0.0')
      }
      return { output: line.startsWith('tasklist') ? outputOf(queries++) : '' }
    })
    shell = new FakeShell({ platform: 'win32' })
    const dependencies = { settings: settingsFrom({}), buildInfo: { buildId: '', updatesEnabled: true }, env: {} }
    const host = createHost({ shell, clock: systemClock, processes: runner, ...dependencies })
    backend = createBackendPackage(host)
    // Written straight to disk as the installed version. `installed` asks `backend` for the root,
    // so this has to follow its creation.
    for (const file of ['velko_trading.exe', '.version']) write(installed(join(PROGRAM, file)), '1.0.0')
    // The content does not matter, as the fake tar.exe does not read the zip.
    packages['/update.zip'] = strToU8('zip')
    // Becomes undefined on success and the message on failure. Catching at once keeps an expected
    // rejection from being reported as unhandled while the test moves the time.
    const ended = update('2.0.0').catch((error: Error) => error.message)
    return { wait, ended, queries: () => queries }
  }

  it('the merge waits until the locked program has ended', async () => {
    // Queries 0 to 3 find the program and query 4 does not, which gives five in all.
    const { wait, ended, queries } = updateOnWindows((query) => (query < 4 ? RUNNING : GONE))
    await vi.waitFor(() => expect(queries()).toBe(1))
    expect({ installedBackendVersion: backend.readInstalledBackendVersion(), stops }).toEqual({
      installedBackendVersion: '1.0.0',
      stops: ['1.0.0'],
    })
    // The four pauses between the five queries have to fit into these 2000 milliseconds.
    await wait(2000)
    expect({
      ended: await ended,
      queries: queries(),
      installedBackendVersion: backend.readInstalledBackendVersion(),
    }).toEqual({ ended: undefined, queries: 5, installedBackendVersion: '2.0.0' })
  })

  it('a program that cannot be ended stays installed', async () => {
    const { wait, ended, queries } = updateOnWindows(() => RUNNING)
    await vi.waitFor(() => expect(queries()).toBe(1))
    // Long enough for the wait to give up; the replacement has not begun, so 1.0.0 remains.
    await wait(20_000)
    expect({ ended: await ended, installedBackendVersion: backend.readInstalledBackendVersion() }).toEqual({
      ended: '交易引擎未能停止，请稍后重试。',
      installedBackendVersion: '1.0.0',
    })
  })
})
