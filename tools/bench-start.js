/*
 * Compares the start of the client with that of an empty window on the same machine. It builds
 * what is stale, unpacks the backend into a temporary home and starts the simulated services. Each
 * round then starts both programs in turn and takes times from the log lines that they print.
 */
import { execFileSync } from 'node:child_process'
import { mkdirSync, mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { createInterface } from 'node:readline'
import { dist } from './build-info.js'
import { setUp } from './set-up.js'

const ROUNDS = 3
const RECORD = /\[(\d{4}-\d\d-\d\dT[\d:.]+Z)\] (.*)/

setUp()
const { buildStale } = await import('./build.js')
const { bundle } = await import('./bundle.js')
const { freePorts } = await import('./free-ports.js')
const { runClient } = await import('./run-client.js')
const { startSimulated } = await import('./services.js')

// The backend package that is unpacked below comes out of this build, so it has to be finished
// first.
await buildStale()
const emptyWindow = join(dist, 'main/empty-window.js')
await bundle('main/desktop/start-empty-window.ts', emptyWindow, { packages: 'external' })

const home = mkdtempSync(join(tmpdir(), 'corvane-bench-'))
/**
 * Later entries win, so the free ports and the temporary home replace what the caller's
 * environment sets.
 */
const env = { ...process.env, ...(await freePorts()), CORVANE_HOME: home, CORVANE_HEADLESS: '1' }
const backend = join(home, 'Local/Corvane/backend')
mkdirSync(backend, { recursive: true })
execFileSync('unzip', ['-q', join(dist, 'packages/linux/velko_trading.zip'), '-d', backend])
const simulator = await startSimulated(env, () => undefined)

/**
 * The client's own share leaves out the wait from splash to backend: splash 400, backend 2400 and
 * page 2900 give 2900 - 2000 = 900 ms.
 */
const rounds = []
for (let round = 0; round <= ROUNDS; round++) {
  const empty = await measure([process.execPath, emptyWindow], { shown: / shown$/ })
  const client = await measure(undefined, {
    splash: /启动窗已显示/,
    backend: /本地服务已就绪/,
    page: /页面 \S+ 已显示/,
  })
  // The first round only fills the caches.
  if (round > 0) rounds.push({ empty: empty.shown, ...client, own: client.page - (client.backend - client.splash) })
}
await simulator.close()
rmSync(home, { recursive: true, force: true, maxRetries: 5 })

/**
 * Of three sorted values the middle is at index 1. Each name is sorted by itself, so the printed
 * figures can come from different rounds.
 */
const middle = (name) => rounds.map((round) => round[name]).sort((a, b) => a - b)[Math.floor(ROUNDS / 2)]
const line = (text, name) => console.log(`${text.padEnd(40)}${String(middle(name)).padStart(6)} ms`)
console.log(`Middle of ${ROUNDS} starts, from the start of the process:`)
line('splash shown', 'splash')
line('backend ready', 'backend')
line('first page shown', 'page')
line('the client’s own share', 'own')
line('empty window on this machine', 'empty')
console.log(`The client takes ${(middle('own') / middle('empty')).toFixed(2)} times the empty window’s time.`)

/** Milliseconds from the start of a process to the first output line that matches each pattern. */
async function measure(command, patterns) {
  const started = Date.now()
  const client = runClient({ command, env, stdio: ['pipe', 'pipe', 'inherit'] })
  const times = {}
  for await (const output of createInterface({ input: client.process.stdout })) {
    const [, time, message] = RECORD.exec(output) ?? []
    // A name that already has a time is passed over, so its first match stays, and one line fills
    // one name at most.
    const name =
      time && Object.keys(patterns).find((candidate) => !times[candidate] && patterns[candidate].test(` ${message}`))
    // The time stamp in the line counts, not the moment of reading, so a delay in reading adds
    // nothing.
    if (name) times[name] = Date.parse(time) - started
    // Once all names have a time, the program is told to quit; the loop ends when its output
    // closes.
    if (Object.keys(times).length === Object.keys(patterns).length) client.process.stdin.write('tray 退出\n')
  }
  await client.ended
  return times
}
