/*
 * Makes the stop script a symlink to a private file, places the scripts, and checks that a regular
 * file took the link's place.
 */
import { lstatSync, mkdirSync, readFileSync, symlinkSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { FakeShell } from '../desktop/testing/fake-shell'
import { placeBackendScripts, stopScriptIn } from './scripts'

test('a symlink in the place of a script is replaced, and its target stays as it is', () => {
  const shell = new FakeShell()
  const source = join(shell.app.resourcesPath, 'backend-scripts')
  const root = shell.app.path('temp')
  for (const folder of [source, root]) mkdirSync(folder, { recursive: true })
  for (const name of ['start.sh', 'stop.sh']) writeFileSync(join(source, name), name)
  const target = join(root, '.profile')
  writeFileSync(target, 'private')
  symlinkSync(target, stopScriptIn(root))

  // A warning throws here and fails the test, so a swallowed error cannot pass for success.
  placeBackendScripts({ shell }, root, expect.unreachable)

  expect(readFileSync(target, 'utf8')).toBe('private')
  // `statSync` would follow a link that was still there and report a file as well.
  expect(lstatSync(stopScriptIn(root)).isFile()).toBe(true)
})
