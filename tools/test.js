import { spawn } from 'node:child_process'
import { mkdtempSync, readFileSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { root } from './build-info.js'
import { setUp } from './set-up.js'

setUp()
const reports = mkdtempSync(join(tmpdir(), 'corvane-tests-'))
const total = { passed: 0, failed: 0 }

// Checks that only read go together; tests come one kind after another, so that none is slowed by the others.
await Promise.all([
  check('Types', 'tsc', '-p', 'tsconfig.json'),
  check('Types of page scripts', 'tsc', '-p', 'main/desktop/chromium/page'),
  check('Types of pages', 'vue-tsc', '-p', 'renderer/tsconfig.json'),
  check('Types of page tests', 'vue-tsc', '-p', 'renderer/tsconfig.tests.json'),
  check('Lint', 'eslint', '.', '--max-warnings', '0'),
  check('Format', 'prettier', '--check', '--log-level', 'warn', '.'),
])
await test('Node tests', 'node')
await test('Browser tests', 'browser')
await test('Journeys', 'journeys')

rmSync(reports, { recursive: true, force: true })
console.log(`\n${total.passed} passed, ${total.failed} failed`)
process.exitCode = total.failed === 0 ? 0 : 1

/** One check counts as one test. */
async function check(name, ...command) {
  const { code, output, seconds } = await run(command)
  tell(name, seconds, { passed: code === 0 ? 1 : 0, failed: code === 0 ? 0 : 1 }, output)
}

async function test(name, project) {
  const file = join(reports, `${project}.json`)
  const { code, output, seconds } = await run([
    'vitest',
    'run',
    '--project',
    project,
    '--reporter=default',
    '--reporter=json',
    `--outputFile.json=${file}`,
  ])
  const { numPassedTests: passed, numFailedTests: failed } = readReport(file)
  // A file that cannot even be read has no failed test of its own.
  tell(name, seconds, { passed, failed: code === 0 ? 0 : Math.max(failed, 1) }, output)
}

function readReport(file) {
  try {
    return JSON.parse(readFileSync(file, 'utf8'))
  } catch {
    return { numPassedTests: 0, numFailedTests: 0 }
  }
}

function tell(name, seconds, { passed, failed }, output) {
  total.passed += passed
  total.failed += failed
  if (failed > 0) console.log(`\n${output.trim()}`)
  console.log(`${failed ? '✗' : '✓'} ${name}: ${passed} passed, ${failed} failed (${seconds} s)`)
}

function run([tool, ...args]) {
  const started = Date.now()
  return new Promise((resolve, reject) => {
    const child = spawn(process.execPath, [binary(tool), ...args], { cwd: root, stdio: ['ignore', 'pipe', 'pipe'] })
    let output = ''
    for (const stream of [child.stdout, child.stderr]) stream.setEncoding('utf8').on('data', (text) => (output += text))
    child.once('error', reject)
    child.once('close', (code) => resolve({ code, output, seconds: Math.round((Date.now() - started) / 1000) }))
  })
}

/** The script behind a package's command, which every system can start. */
function binary(tool) {
  const folder = join(root, 'node_modules', { tsc: 'typescript' }[tool] ?? tool)
  const { bin } = JSON.parse(readFileSync(join(folder, 'package.json'), 'utf8'))
  return join(folder, typeof bin === 'string' ? bin : bin[tool])
}
