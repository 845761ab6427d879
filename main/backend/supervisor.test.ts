/*
 * Runs the supervisor on fake timers against a fake shell, scripted processes, a scripted port and
 * a probe that answers by the time of the test. setUp builds one client; a test then decides
 * through port.isTaken and the run callback who listens and which processes exist, and checks the
 * outcome, the seconds it took and the command lines that were run. Creating a client also starts
 * its port watch, which looks once a second, so lines can appear without a call from the test.
 * Files are real ones in a folder of each fake shell, removed after each test.
 */
import { existsSync, mkdirSync, readFileSync, rmdirSync, rmSync, writeFileSync } from 'node:fs'
import { dirname, join } from 'node:path'
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest'
import type { SystemPlatform } from '@/common/bridge'
import { settingsFrom } from '@/common/settings'
import { underWay } from '../bridge/backend-commands'
import { systemClock } from '../clock'
import { FakeShell, type FakeShellOptions } from '../desktop/testing/fake-shell'
import { createHost, type Host, type ProcessEnd } from '../host'
import type { WaitingScreen } from './contract'
import { type ProcessResult, fakeProcesses } from './testing/fake-processes'
import { createBackendPackage } from './install/package'
import { isPortOpen, portOpens } from './port-access'
import { createBackendSupervisor } from './supervisor'

/**
 * vi.mock is moved above the imports, so the object its factory refers to is hoisted as well.
 * Tests replace the function on the object, and the mock looks it up at each call.
 */
const port = vi.hoisted(() => ({ isTaken: (): boolean => false }))
vi.mock(import('./health'), async (original) => ({ ...(await original()), isPortTaken: async () => port.isTaken() }))

let shells: FakeShell[]
beforeEach(() => {
  port.isTaken = () => false
  shells = []
  // Date has to move together with the timers: the probe's window and the measured seconds are
  // both differences of Date.now().
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout', 'setInterval', 'clearInterval', 'Date'] })
  for (const method of ['log', 'warn', 'error'] as const) vi.spyOn(console, method).mockImplementation(() => undefined)
})
afterEach(() => {
  vi.useRealTimers()
  for (const { app } of shells) rmSync(dirname(app.resourcesPath), { recursive: true, force: true })
})

interface SetUp extends FakeShellOptions {
  env?: Record<string, string>
  /** The backend responds from this time of the test on. */
  readyAfter?: number
  /**
   * It stops responding from this time on. Both times are milliseconds since setUp.
   */
  readyUntil?: number
  run?: (line: string) => ProcessResult | undefined
}

/**
 * Without options the backend never responds, since no time reaches a readyAfter of Infinity.
 */
function setUp({ env = {}, readyAfter = Infinity, readyUntil = Infinity, run, ...options }: SetUp = {}) {
  const shell = new FakeShell(options)
  shells.push(shell)
  const {
    runner,
    lines,
    options: processOptions,
  } = fakeProcesses((line) => {
    // The client looks for itself among the programs of the user that its environment names.
    if (line === `tasklist /FI PID eq ${process.pid} /FI USERNAME eq li /NH`) return { output: `${process.pid}` }
    return run?.(line)
  })
  const host: Host = createHost({
    shell,
    settings: settingsFrom({}),
    buildInfo: { buildId: '', updatesEnabled: true },
    env,
    clock: systemClock,
    processes: runner,
  })
  const backendPackage = createBackendPackage(host)
  const shown: string[] = []
  const screen: WaitingScreen & { restart?: () => void } = {
    showSplashReminder(elapsedMs, allowRestart) {
      const text = elapsedMs >= 30_000 && allowRestart ? 'very slow, restart?' : 'slow'
      // The wait calls this once a second; a repeated text is refused, so the list holds one entry
      // for each change of the reminder.
      if (shown.at(-1) === text) return false
      shown.push(text)
      return true
    },
    showLoading: async () => undefined,
    offerRestart(handler) {
      screen.restart = handler
      // Withdrawing the offer removes the handler, so a test can see whether a button would still
      // do something.
      return () => delete screen.restart
    },
  }
  const setUpAt = Date.now()
  const checkVersionLate = vi.fn(async () => undefined)
  // The window includes its start and excludes its end: from 0 until 100, the backend responds at
  // 99 ms but not at 100 ms.
  const probe = async () => Date.now() >= setUpAt + readyAfter && Date.now() < setUpAt + readyUntil
  const backend = createBackendSupervisor(host, backendPackage, screen, checkVersionLate, probe)
  const executable = backendPackage.executablePath()
  const write = (path: string, content = '') => {
    mkdirSync(dirname(path), { recursive: true })
    writeFileSync(path, content)
  }
  return {
    shell,
    host,
    backend,
    backendPackage,
    checkVersionLate,
    screen,
    shown,
    lines,
    processOptions,
    executable,
    write,
  }
}

/** The outcome of a wait and after how many seconds it came. */
async function timed<T>(wait: Promise<T>): Promise<[T, number]> {
  // Moves the fake time itself, a second at a time, until the wait settles. The moment is taken
  // when the outcome arrives and then rounded, so an answer at 600 ms counts as 1. The 200 steps
  // exceed the longest startup limit of 180 seconds; a wait that is still open then yields
  // undefined.
  const startedAt = Date.now()
  let result: [T, number] | undefined
  void wait.then((outcome) => (result = [outcome, Math.round((Date.now() - startedAt) / 1000)]))
  for (let seconds = 0; !result && seconds < 200; seconds++) await vi.advanceTimersByTimeAsync(1000)
  return result!
}

describe('the wait at the start', () => {
  // Each row ends with the outcome, its second and the reminders. Reminders begin after 10
  // seconds, and the text changes at 30 seconds where a restart is allowed, so a backend that is
  // ready at 45 seconds has caused both. On macOS no restart is offered and the wait ends at 30
  // seconds, which leaves only the first.
  it.each<[string, SetUp, [string, number], string[]]>([
    ['responds soon', { readyAfter: 400 }, ['ready', 1], []],
    ['responds late', { readyAfter: 45_000 }, ['ready', 45], ['slow', 'very slow, restart?']],
    ['never responds', {}, ['timeout', 180], ['slow', 'very slow, restart?']],
    ['never responds on macOS', { platform: 'darwin' }, ['timeout', 30], ['slow']],
    ['does not run in development', { env: { CORVANE_MODE: 'development' } }, ['timeout', 1], []],
  ])('the backend %s', async (_case, options, outcome, reminders) => {
    const { backend, shown } = setUp(options)
    expect(await timed(backend.startBackendAndWait('start'))).toEqual(outcome)
    expect(shown).toEqual(reminders)
  })

  it('ends on Windows once the process is seen stopped twice with no "running" in between', async () => {
    const gone = { output: 'INFO: No tasks are running' }
    const runs = { output: 'Velko_Trading.exe   4711 Console' }
    // The first check comes after ten seconds, then one every five; a hanging one gives up after three.
    const results: ProcessResult[] = [gone, runs, gone, 'hangs', { code: 1 }, gone]
    const { backend, lines } = setUp({ platform: 'win32', run: () => results.shift() })
    // Stopped at 10 seconds counts one, running at 15 resets, stopped at 20 counts one again. The
    // hanging check at 25 and the failed one at 30 change nothing, so stopped at 35 is the second.
    expect(await timed(backend.startBackendAndWait('start'))).toEqual(['exited', 35])
    expect(new Set(lines)).toEqual(new Set(['tasklist /FI IMAGENAME eq velko_trading.exe /NH']))
  })

  it('starts over when the user requests a restart, and ends soon after the client quits', async () => {
    const { backend, screen, host } = setUp()
    const restarted = backend.startBackendAndWait('start')
    await vi.advanceTimersByTimeAsync(40_000)
    screen.restart!()
    // The offer is withdrawn only once the wait has unwound, so a second press still finds the
    // handler and must change nothing. The new wait then gets its full 180 seconds, although 40
    // have already passed.
    screen.restart!()
    expect(await timed(restarted)).toEqual(['timeout', 180])
    expect(screen.restart).toBeUndefined()

    const quitting = backend.startBackendAndWait('start')
    host.state.isQuitting = true
    expect(await timed(quitting)).toEqual(['aborted', 0])
  })
})

describe('on a computer with several users', () => {
  // pgrep and lsof exit with 1 when nothing matches, which is an answer and not a failure.
  const none = { code: 1 }
  // The first line is a connection to the port, not a listener, so process 5 must not be taken for
  // the one that holds it.
  const netstat = (id: number) => ({
    output: `  TCP    127.0.0.1:9  127.0.0.1:47210  ESTABLISHED  5\r\n  TCP    127.0.0.1:47210  0.0.0.0:0  LISTENING  ${id}\r\n`,
  })

  // Both the id 71 and the memory column contain a 7, so the row whose listener is 7 fails if ids
  // are compared by parts.
  const task = (name: string) => ({ output: `${name}   71 Console   1   71,007 K` })

  // After the outcome come the answer about the user's own processes, the answer about the port's
  // listener, and when it responds. A listener passes if its id is among the backend's processes,
  // or if it belongs to the user and responds. It is refused if it is not found among the user's
  // programs, or is found there under another name and stays silent. A tool that hangs or is
  // absent proves nothing, so the start goes on.
  it.each<[string, SystemPlatform, string, ProcessResult, ProcessResult, number?]>([
    ['the backend of another user', 'linux', 'taken', none, none],
    ['one that has won the port from the own', 'darwin', 'taken', { output: '71\n' }, none],
    ['what a crashed client has left', 'darwin', 'ready', { output: '70\n71\n' }, { output: '71\n' }],
    ['the own under another name', 'darwin', 'ready', none, { output: '71\n' }],
    ['the own that still starts', 'darwin', 'ready', { output: '71\n' }, { output: '71\n' }, 9000],
    ['another program of the user', 'darwin', 'taken', { output: '710\n' }, { output: '71\n' }, Infinity],
    ['an unknown one', 'linux', 'ready', 'hangs', 'hangs'],
    ['one that only may be the own', 'linux', 'ready', { output: '71' }, new Error('ENOENT')],
    ['the backend of another user', 'win32', 'taken', { output: 'INFO: No tasks are running' }, netstat(71)],
    ['one that has won the port', 'win32', 'taken', task('velko_trading.exe'), netstat(7)],
    ['what a crashed client has left', 'win32', 'ready', task('velko_trading.exe'), netstat(71)],
    ['the own under another name', 'win32', 'ready', task('engine.exe'), netstat(71)],
  ])('%s (%s) is %s', async (_case, platform, outcome, own, listening, readyAfter = 0) => {
    port.isTaken = () => true
    const run = (line: string) => {
      if (!/^(pgrep|tasklist)/.test(line)) return listening
      const [, wanted] = /^tasklist \/FI \w+ eq (\S+)/.exec(line) ?? []
      // A tasklist filter matches a whole column only, be it the image name or the id. A pgrep
      // line has no such filter and gets the answer as it is.
      const isShown = !wanted || (own as ProcessEnd).output.split(/ +/).includes(wanted)
      return isShown ? own : { output: 'INFO: No tasks are running' }
    }
    const { backend, executable, lines, write } = setUp({ platform, run, readyAfter, env: { USERNAME: 'li' } })
    write(executable)
    expect((await timed(backend.startBackendAndWait('start')))[0]).toBe(outcome)
    // A refused port must keep the program from being started at all.
    expect(lines.includes(executable)).toBe(outcome === 'ready')
    // With readyAfter at 0 a foreign backend responds too, so a health check alone would let the
    // client in; the wait must ask who listens as well.
    expect((await timed(backend.waitForBackendReady()))[0]).toBe(outcome === 'ready')
    // An administrator would see the processes of every user.
    for (const line of lines.filter((each) => /^(lsof|tasklist)/.test(each))) {
      // lsof joins its conditions with "or" unless -a is given, so without it the user filter
      // would widen the list instead of narrowing it.
      expect(line).toMatch(/ -a -u \d+ | \/FI USERNAME eq li /)
    }
  })

  it('a port that comes free a moment after the stop is used', async () => {
    const { backend } = setUp({ readyAfter: 3000, run: () => none })
    // The port is tested four times, half a second apart, so the last test comes 1.5 seconds after
    // the first, and a port that is free after 1.2 seconds is still in time.
    const freeAt = Date.now() + 1200
    port.isTaken = () => Date.now() < freeAt
    expect(await timed(backend.startBackendAndWait('restart'))).toEqual(['ready', 3])
  })
})

it.each([
  ['its backend has restarted itself under another name', false, 8000],
  ['another program has taken the port', true, Infinity],
])('when %s, the open client starts anew: %s', async (_case, relaunched, readyAfter) => {
  // The listener belongs to the user, but no process is found under the backend's name. Only its
  // response can tell a restarted backend from another program.
  const run = (line: string) => (line.startsWith('lsof') ? { output: '71' } : { code: 1 })
  const { host, shell } = setUp({ readyAfter, run })
  // The port is free at first, so the watch sees a gap and then an unknown listener at its next
  // look.
  const takenFrom = Date.now() + 2500
  port.isTaken = () => Date.now() >= takenFrom
  host.state.backendReady = true
  // A silent listener gets the default limit of 30 seconds to respond, so a minute covers the gap,
  // that wait and the relaunch.
  await vi.advanceTimersByTimeAsync(60_000)
  expect(Boolean(shell.app.relaunched)).toBe(relaunched)
})

describe('the port is closed to the client', () => {
  let listener: string
  // Returns a client with a ready backend and an open window after the watch has looked once, so
  // that process 71 is already known as the listener. Tests then change the variable to end that
  // process, with an empty string, or to let another one take its place.
  const opened = async (options?: SetUp) => {
    listener = '71'
    port.isTaken = () => listener !== ''
    const run = (line: string) => (/^(lsof|pgrep)/.test(line) ? { output: listener } : {})
    const client = setUp({ run, ...options })
    // A process lives exactly as long as it is the listener.
    client.host.processes.isRunning = (id) => id === listener
    const mainWindow = client.shell.createWindow({ width: 1, height: 1, frame: 'overlay', bridge: true })
    Object.assign(client.host.state, { mainWindow, backendReady: true })
    await vi.advanceTimersByTimeAsync(1000)
    expect(isPortOpen(client.host)).toBe(true)
    return client
  }

  it('from the end of its backend until the next one listens, and a command waits for that', async () => {
    const { host, lines } = await opened({ readyAfter: 20_000 })
    listener = ''
    // No timer has run since the process ended: the port closes at once and not only at the next
    // look of the watch.
    expect(isPortOpen(host)).toBe(false)
    const command = timed(portOpens(host))
    setTimeout(() => (listener = '72'), 3000)
    // It does not respond yet.
    expect(await command).toEqual([true, 4])
    await vi.advanceTimersByTimeAsync(20_000)
    // One question for each of the two listeners; a known one that still runs is not asked about
    // again.
    expect(lines.filter((line) => line.startsWith('lsof'))).toHaveLength(2)

    listener = ''
    await vi.advanceTimersByTimeAsync(15_000)
    // After 15 seconds without a listener, a command is refused at once instead of being kept
    // waiting.
    expect(await timed(portOpens(host))).toEqual([false, 0])
  })

  it('from its own stop, though the old backend still listens', async () => {
    const { backend, host } = await opened()
    const stopped = backend.stopBackendService()
    // Process 71 still runs and holds the port, but the stop has cleared the known listeners, and
    // the watch asks nothing while a stop is under way.
    for (let second = 0; second < 4; second++) {
      await vi.advanceTimersByTimeAsync(1000)
      expect(isPortOpen(host)).toBe(false)
    }
    listener = ''
    await vi.advanceTimersByTimeAsync(1000)
    await stopped
    // The client expects no backend now, yet the open window keeps the watch going, so the new
    // listener is known a second later.
    listener = '72'
    await vi.advanceTimersByTimeAsync(1000)
    expect(isPortOpen(host)).toBe(true)
  })

  it('for good to a command that was pressed before a sign-out, which does not wait for it', async () => {
    const { backend, host } = await opened()
    listener = ''
    const command = underWay(host.state, portOpens(host))
    // The stop waits for commands under way, and this command waits for a port. Unless the flag
    // ends it with false, the sign-out would be held up by a command that cannot be sent.
    host.state.closingMainOnPurpose = true
    const [, seconds] = await timed(backend.stopBackendService())
    expect({ seconds, isSent: await command }).toEqual({ seconds: 0, isSent: false })
  })

  it('while its backend restarts twice, and the client stays open', async () => {
    const { host, shell } = await opened()
    // The loop assigns the shared variable itself. Three seconds for each state are enough for a
    // watch that looks every second to notice both gaps.
    for (listener of ['', '72', '', '73']) await vi.advanceTimersByTimeAsync(3000)
    expect(isPortOpen(host)).toBe(true)
    await vi.advanceTimersByTimeAsync(60_000)
    expect(shell.app.relaunched).toBeFalsy()
  })
})

it.each<[string, ProcessResult, boolean]>([
  ['has ended', { code: 1 }, true],
  ['starts slowly', { output: '7' }, false],
  ['may run', 'hangs', false],
])('a minute after nothing listens, the pages are told if the backend %s', async (_case, found, isGone) => {
  const { host, shell } = setUp({ run: (line) => (line.startsWith('pgrep') ? found : {}) })
  const page = shell.createWindow({ width: 1, height: 1, frame: 'overlay', bridge: true })
  Object.assign(host.state, { mainWindow: page, backendReady: true })
  // The watch counts one second at each look, so at 59 the process has not been checked yet and
  // the pages still hear false.
  await vi.advanceTimersByTimeAsync(59_000)
  expect(page.sent.at(-1)?.payload).toBe(false)
  // These seconds cover the sixtieth look and a check that hangs until it gives up. Only a process
  // that is surely stopped counts as gone.
  await vi.advanceTimersByTimeAsync(6000)
  expect(page.sent.at(-1)).toEqual({ channel: 'backend-gone', payload: isGone })
})

it('the background wait runs once, catches up when the backend responds and ends with a stop', async () => {
  const { backend, host, checkVersionLate } = setUp({ platform: 'darwin', readyAfter: 95_000 })
  backend.waitForBackendInBackground()
  // The second call finds a wait under way and returns; otherwise the version check would run
  // twice.
  backend.waitForBackendInBackground()
  // Each pass lasts 30 seconds with a pause of one second after it, so the fourth pass is the one
  // that meets the backend at 95 seconds.
  await vi.advanceTimersByTimeAsync(90_000)
  expect(host.state.backendReady).toBe(false)
  await vi.advanceTimersByTimeAsync(10_000)
  expect(host.state.backendReady).toBe(true)
  expect(checkVersionLate).toHaveBeenCalledTimes(1)

  const stopped = setUp({ platform: 'darwin', readyAfter: 5000 })
  stopped.backend.waitForBackendInBackground()
  // The stop aborts the wait, so the response that begins at 5 seconds must neither mark the
  // backend as ready nor lead to a version check.
  await stopped.backend.stopBackendService()
  await vi.advanceTimersByTimeAsync(60_000)
  expect(stopped.host.state.backendReady).toBe(false)
  expect(stopped.checkVersionLate).not.toHaveBeenCalled()
})

describe('starting', () => {
  // A start is skipped when the executable is missing, so the program has to lie in place first.
  const installed = (options: SetUp) => {
    const client = setUp(options)
    client.write(client.executable, 'program')
    return client
  }
  const log = ({ app }: FakeShell) => readFileSync(join(app.path('userData'), 'logs/backend-start.log'), 'utf8')

  it('Windows uses the launcher, or the program itself without one', () => {
    const { backend, executable, lines, processOptions, shell, write } = installed({ platform: 'win32' })
    // The process is launched before the call returns, so the lines can be compared without any
    // waiting.
    backend.startBackendService()
    const launcher = join(shell.app.resourcesPath, 'launcher.exe')
    write(launcher)
    backend.startBackendService()
    expect(lines).toEqual([executable, `${launcher} ${executable}`])
    expect(processOptions).toEqual([{ detached: true, cwd: dirname(executable) }, { detached: true }])
    // Each start truncates the log.
    expect(log(shell)).not.toContain('launcher.exe 缺失')
  })

  it.each<SystemPlatform>(['darwin', 'linux'])('%s puts the client’s scripts in place and uses them', (platform) => {
    const { backend, executable, lines, shell, write } = installed({ platform })
    const root = dirname(dirname(executable))
    backend.startBackendService()
    // A script that is already in place must be replaced by the client's own, not kept.
    write(join(root, 'start.sh'), 'of an older client')
    for (const name of ['start.sh', 'stop.sh']) write(join(shell.app.resourcesPath, 'backend-scripts', name), name)
    backend.startBackendService()
    expect(lines).toEqual([executable, `/bin/bash ${root}/start.sh`])
    expect(readFileSync(join(root, 'start.sh'), 'utf8')).toBe('start.sh')
    expect(existsSync(join(root, 'stop.sh'))).toBe(true)
  })

  it('brings the database of an older layout along', () => {
    const client = setUp({ packaged: true })
    // The path was taken while no bundled program existed, so it is that of the older layout.
    // Writing the bundled program below moves the client to the new one.
    const old = client.executable
    client.write(`${old}.db`, 'orders')
    // The write-ahead log holds changes that are not yet in the database file, so they would be
    // lost if only that file came along.
    client.write(`${old}.db-wal`, 'newest orders')
    const bundled = join(client.shell.app.resourcesPath, 'backend/velko_trading/velko_trading')
    client.write(bundled, 'program')
    // The disk is full.
    mkdirSync(`${bundled}.db.copy`)
    // A folder where the copy belongs makes writing it fail. The program must then not start, and
    // no database may appear under its final name.
    client.backend.startBackendService()
    expect({ hasDatabase: existsSync(`${bundled}.db`), started: client.lines }).toEqual({
      hasDatabase: false,
      started: [],
    })
    rmdirSync(`${bundled}.db.copy`)
    // An attempt is cut short.
    client.write(`${bundled}.db.copy`, 'or')
    // The leftover holds only the first two letters of "orders". The copy has to be made anew, as
    // taking over what is there would lose data.
    client.backend.startBackendService()
    expect(readFileSync(`${bundled}.db`, 'utf8')).toBe('orders')
    expect(existsSync(`${bundled}.db.copy`)).toBe(false)
    expect(readFileSync(`${bundled}.db-wal`, 'utf8')).toBe('newest orders')
    // The old database stays where it was.
    expect(existsSync(`${old}.db`)).toBe(true)
    expect(log(client.shell)).toContain(`已从旧布局迁移数据: ${dirname(old)}`)
  })

  it('only logs when the executable is missing', () => {
    const { backend, lines, shell } = setUp()
    backend.startBackendService()
    expect(lines).toEqual([])
    expect(log(shell)).toContain('ERROR: velko_trading.exe 不存在，跳过启动')
  })
})

describe('stopping', () => {
  // The last column is how long the stop takes: a hanging taskkill is given 3 seconds and a
  // hanging stop script 20, while a program that cannot be run costs no time.
  it.each<[SystemPlatform, string, ProcessResult, number]>([
    ['win32', 'taskkill /F /FI USERNAME eq li /IM velko_trading.exe /T', 'hangs', 3],
    ['win32', 'taskkill /F /FI USERNAME eq li /IM velko_trading.exe /T', new Error('ENOENT'), 0],
    ['linux', '/bin/bash ROOT/stop.sh', 'hangs', 20],
  ])('%s runs %s and continues when that fails or hangs', async (platform, command, result, seconds) => {
    const { backend, executable, lines, write } = setUp({ platform, run: () => result, env: { USERNAME: 'li' } })
    const root = dirname(dirname(executable))
    write(join(root, 'stop.sh'))
    expect(await timed(backend.stopBackendService())).toEqual([undefined, seconds])
    expect(lines.at(-1)).toBe(command.replace('ROOT', root))
  })

  it('reaches the backend on Windows although the environment does not name its user', async () => {
    // The client does not find its own process under the user "before", so that name is not the
    // one it runs under. A filter with it would spare the backend, and the command goes without.
    const run = () => ({ output: 'INFO: No tasks are running which match the specified criteria.' })
    const { backend, lines } = setUp({ platform: 'win32', run, env: { USERNAME: 'before' } })
    await backend.stopBackendService()
    expect(lines.at(-1)).toBe('taskkill /F /IM velko_trading.exe /T')
  })

  it.each([
    ['has ended, and for the next one', 2, 4],
    ['hangs', 60, 10],
  ])('waits for a command of the page that %s', async (_case, seconds, waited) => {
    const { backend, host, lines } = setUp()
    const send = () => underWay(host.state, new Promise((resolve) => setTimeout(resolve, seconds * 1000)))
    // The next command follows after 10 ms, within the pause of 100 ms that the stop makes before
    // it looks again. Both are therefore waited for, 2 seconds each.
    void send().then(() => setTimeout(() => void send(), 10))
    const stopping = timed(backend.stopBackendService())
    await vi.advanceTimersByTimeAsync(0)
    expect(lines).toEqual([])
    expect((await stopping)[1]).toBeGreaterThanOrEqual(waited)
    // The margin leaves room for the rest of the stop; a command that takes 60 seconds is given up
    // after 10.
    expect((await stopping)[1]).toBeLessThan(waited + 3)
  })

  it('waits until files that are being replaced are complete', async () => {
    const { backend, backendPackage } = setUp()
    let finish = () => {}
    backendPackage.replaced = () => new Promise((resolve) => (finish = resolve))
    const stopped = vi.fn()
    void backend.stopBackendService().then(stopped)
    // Unlike the wait for commands, this one has no limit, so even a minute must not end it.
    await vi.advanceTimersByTimeAsync(60_000)
    expect(stopped).not.toHaveBeenCalled()
    finish()
    await vi.waitFor(() => expect(stopped).toHaveBeenCalled())
  })

  it('without a stop script ends only the program at the full path', async () => {
    const { backend, executable, lines } = setUp()
    await backend.stopBackendService()
    // With -f the whole command line is searched, and the ends of the pattern let the path match
    // only as a complete argument. A program whose path merely begins the same way is spared.
    expect(lines).toEqual([`pkill -f (^| )${executable}( |$)`])
  })

  const ownListens = (line: string) => (line.startsWith('lsof') ? { output: '71\n' } : {})
  // One answer for each question: the first two find the backend, the third another program. The
  // backend gets its TERM, but 72 must not get the KILL.
  const listeners = ['71', '71', '72']
  const nextListens = (line: string) => (line.startsWith('lsof') ? { output: listeners.shift() } : {})
  // The numbers are when the listener leaves and how long the stop takes. A backend that leaves by
  // itself gets no signal, one that serves on gets TERM, and one that still holds the port after
  // that gets KILL. What is not the client's backend is never signalled and holds up the stop for
  // a second at most, unless it takes the port over later.
  it.each<[string, SetUp, number, number, string[]]>([
    ['ends soon', { readyAfter: 0, run: ownListens }, 3, 3, []],
    ['serves on', { readyAfter: 0, run: ownListens }, 8, 8, ['kill -TERM 71']],
    ['no longer responds', { readyAfter: 0, readyUntil: 100, run: ownListens }, 3, 3, []],
    [
      'hangs while it ends',
      { readyAfter: 0, readyUntil: 6000, run: ownListens },
      20,
      20,
      ['kill -TERM 71', 'kill -KILL 71'],
    ],
    ['is another program of the user', { run: ownListens }, Infinity, 1, []],
    [
      'gives way to another program of the user',
      { readyAfter: 0, readyUntil: 6000, run: nextListens },
      Infinity,
      20,
      ['kill -TERM 71'],
    ],
    ['runs in development', { readyAfter: 0, run: ownListens, env: { CORVANE_MODE: 'development' } }, Infinity, 0, []],
    ['is the backend of another user', { readyAfter: 0, run: () => ({ code: 1 }) }, Infinity, 1, []],
  ])('waits for the port when what listens there %s', async (_case, options, leavesAfter, seconds, ended) => {
    const { backend, host, lines } = setUp(options)
    // The stop is told whether the backend was ready before, which here follows from responding at
    // once.
    host.state.backendReady = options.readyAfter === 0
    const leavesAt = Date.now() + leavesAfter * 1000
    port.isTaken = () => Date.now() < leavesAt
    expect(await timed(backend.stopBackendService())).toEqual([undefined, seconds])
    expect(lines.filter((line) => line.startsWith('kill'))).toEqual(ended)
    // Each may take seconds.
    expect(lines.filter((line) => line.startsWith('lsof')).length).toBeLessThanOrEqual(3)
  })

  it('lets a start that is under way put its process in place first', async () => {
    let started = false
    // Only what runs before the flag is set hangs, which is the start script. It never ends in
    // this test.
    const { backend, shell, executable, lines, write } = setUp({ run: () => (started ? {} : 'hangs') })
    write(executable)
    for (const name of ['start.sh', 'stop.sh']) write(join(shell.app.resourcesPath, 'backend-scripts', name))
    backend.startBackendService()
    started = true
    const stopped = backend.stopBackendService()
    // A stop script that runs too early would find no process to end, so the stop first gives the
    // start some time. That time is limited: within 6 seconds the stop goes on although the script
    // still hangs.
    await vi.advanceTimersByTimeAsync(1000)
    expect(lines.some((line) => line.includes('stop.sh'))).toBe(false)
    await vi.advanceTimersByTimeAsync(5000)
    await stopped
    expect(lines.at(-1)).toContain('stop.sh')
  })
})

describe('a retry from the not-ready page', () => {
  // Exit code 1 of pgrep means that nothing matched, while 2 reports an error. Only the first
  // proves that the process is gone and justifies a restart.
  it.each<[string, ProcessResult, string[]]>([
    ['keeps waiting while the process runs', { output: '7' }, []],
    ['keeps waiting when the process state is unknown', { code: 2 }, []],
    ['restarts a stopped process', { code: 1 }, ['stop', 'start']],
  ])('%s', async (_case, found, expected) => {
    const run = (line: string) => (line.startsWith('pgrep') ? found : {})
    // The backend must not respond at the first probe, or the retry would end there without asking
    // for the process.
    const { backend, executable, lines, write } = setUp({ run, readyAfter: 500 })
    write(executable)
    expect(await timed(backend.startBackendAndWait('wait'))).toEqual(['ready', 1])
    const stepOf = (line: string) => {
      if (line.startsWith('pkill')) return 'stop'
      return line === executable ? 'start' : line
    }
    // The first line is the pgrep question itself, which each row begins with.
    const [, ...done] = lines.map(stepOf)
    expect(done).toEqual(expected)
  })
})
