import './check-node.js'
import { spawn } from 'node:child_process'
import { mkdtempSync, readFileSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { root } from './build-info.js'
import { setUp } from './set-up.js'

await setUp()
const reports = mkdtempSync(join(tmpdir(), 'corvane-tests-'))
const total = { passed: 0, failed: 0 }

// Static checks run in parallel. The kinds of test run one after another, so that none slows the others.
await Promise.all([
  check('Types', 'tsc', '-p', 'tsconfig.json'),
  check('Types of page scripts', 'tsc', '-p', 'main/desktop/chromium/page'),
  check('Types of pages', 'vue-tsc', '-p', 'renderer/tsconfig.json'),
  check('Types of page tests', 'vue-tsc', '-p', 'renderer/tsconfig.tests.json'),
  // Type-aware lint is the slowest check, so it is split.
  lint('Lint', '.', '--ignore-pattern', 'renderer'),
  lint('Lint of pages', 'renderer', '--ignore-pattern', 'renderer/research'),
  lint('Lint of research pages', 'renderer/research'),
  check('Unused code', 'knip', '--no-progress'),
  check('Code that only tests use', 'knip', '--no-progress', '--production'),
  check('Format', 'prettier', '--check', '--log-level', 'warn', '.'),
])
await test('Node tests', 'node')
await test('Browser tests', 'browser')
await test('Journeys', 'journeys')

rmSync(reports, { recursive: true, force: true })
console.log(`\n${total.passed} passed, ${total.failed} failed`)
process.exitCode = total.failed === 0 ? 0 : 1

/** @type {(name: string, ...args: string[]) => Promise<void>} */
function lint(name, ...args) {
  return check(name, 'eslint', '--max-warnings', '0', ...args)
}

/**
 * One check counts as one test.
 * @type {(name: string, ...command: string[]) => Promise<void>}
 */
async function check(name, ...command) {
  const { code, output, seconds } = await run(command)
  printResult(name, seconds, { passed: code === 0 ? 1 : 0, failed: code === 0 ? 0 : 1 }, output)
}

/** @type {(name: string, project: string) => Promise<void>} */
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
  // A file that fails to load has no failed test of its own.
  printResult(name, seconds, { passed, failed: code === 0 ? 0 : Math.max(failed, 1) }, output)
}

/** @param {string} file */
function readReport(file) {
  try {
    return JSON.parse(readFileSync(file, 'utf8'))
  } catch {
    return { numPassedTests: 0, numFailedTests: 0 }
  }
}

/** @type {(name: string, seconds: number, counts: typeof total, output: string) => void} */
function printResult(name, seconds, { passed, failed }, output) {
  total.passed += passed
  total.failed += failed
  if (failed > 0) console.log(`\n${output.trim()}`)
  console.log(`${failed ? '✗' : '✓'} ${name}: ${passed} passed, ${failed} failed (${seconds} s)`)
}

/** @type {(command: string[]) => Promise<{ code: number | null, output: string, seconds: number }>} */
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

/**
 * The script behind a package's command: unlike the shim in ".bin", it starts the same way on every system.
 * @param {string} tool
 */
function binary(tool) {
  const folder = join(root, 'node_modules', tool === 'tsc' ? 'typescript' : tool)
  const { bin } = JSON.parse(readFileSync(join(folder, 'package.json'), 'utf8'))
  return join(folder, typeof bin === 'string' ? bin : bin[tool])
}
