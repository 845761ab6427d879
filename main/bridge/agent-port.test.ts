/*
 * Checks which programs on the agent's port count as another person's, with Windows' commands and
 * the clock faked. The fake runner names process 71 as the listener and gives its session and the
 * client's own, which the watcher compares.
 */
import { expect, test, vi } from 'vitest'
import { fakeProcesses } from '../backend/testing/fake-processes'
import { fakeHost, useFakeTime } from '../testing/fake-host'
import { watchAgentPort } from './agent-port'

// The port counts as taken, so the watcher goes on to look for its listeners although nothing
// really listens.
vi.mock(import('../backend/health'), async (original) => ({ ...(await original()), isPortTaken: async () => true }))

const LISTENING = '  TCP    127.0.0.1:47220    0.0.0.0:0    LISTENING    71\r\n'

// The client itself is in session 2. So 2 is the user, 0 the services and 3 a stranger; without a
// session nobody is accused.
test.each<[string, string, boolean, string?]>([
  ['of the user', '"node.exe","71","Console","2","1 K"', false],
  ['of the system', '"node.exe","71","Services","0","1 K"', false],
  ['of somebody at the same computer', '"node.exe","71","","3","1 K"', true],
  ['that Windows does not name', 'INFO: No tasks are running', false],
  ['that Windows does not find', '', false, ''],
])('a program %s on the agent’s port', async (_case, listed, isHeldByOthers, listening = LISTENING) => {
  const wait = useFakeTime()
  const { runner, lines } = fakeProcesses((line) => {
    if (line.startsWith('netstat')) return { output: listening }
    return { output: line.includes(' 71 ') ? listed : `"Corvane.exe","${process.pid}","Console","2","1 K"` }
  })
  const { host } = fakeHost({ platform: 'win32' }, { processes: runner })
  const isHeld = watchAgentPort(host)
  await wait(10_000)
  expect(isHeld()).toBe(isHeldByOthers)
  // A known listener that still runs is not looked up again, and when none is found the next
  // attempt waits a minute.
  expect(lines.filter((line) => line.startsWith('netstat'))).toHaveLength(1)

  // `isHeld` asks at each call whether the stranger still runs, so the answer changes without
  // another round of the watcher.
  runner.isRunning = () => false
  expect(isHeld()).toBe(false)
  // Ends the watcher's loop.
  host.state.isQuitting = true
})
