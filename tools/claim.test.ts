/*
 * Checks that a claim excludes others, first between two calls in this process, then against a
 * child process that is killed while it holds one.
 */
import { spawn } from 'node:child_process'
import { once } from 'node:events'
import { randomUUID } from 'node:crypto'
import { expect, test } from 'vitest'
import { claim } from './claim.js'

test('one process at a time holds a claim, which ends with it even when it is killed', async () => {
  const work = randomUUID()
  const claims = await Promise.all([claim(work), claim(work)])
  expect(claims.filter(Boolean)).toHaveLength(1)
  claims.find(Boolean)?.()

  const script = `import('./tools/claim.js').then(({ claim }) => claim('${work}')).then(() => console.log('claimed'))`
  // The claim's socket doesn't keep a process running, so the interval keeps the child alive until
  // it is killed.
  const other = spawn(process.execPath, ['-e', `${script}; setInterval(() => {}, 1000)`])
  await once(other.stdout, 'data')
  expect(await claim(work)).toBeUndefined()
  other.kill('SIGKILL')
  await once(other, 'exit')
  const end = await claim(work)
  expect(end).toBeDefined()
  end?.()
})
