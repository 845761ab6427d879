import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { fakeClient, type FakeClientOptions } from './fake-client'

let client: ReturnType<typeof fakeClient>

beforeEach(() => {
  for (const method of ['log', 'warn', 'error'] as const) vi.spyOn(console, method).mockImplementation(() => undefined)
})
afterEach(() => client.end())

function started(options?: FakeClientOptions) {
  client = fakeClient(options)
  void client.start()
  return client
}

test('the splash waits for the backend, then the login window takes over', async () => {
  const { shell, backend, wait } = started()
  await wait(100)
  expect(shell.visible()).toEqual(['splash'])
  await wait(1000)
  expect(shell.visible()).toEqual(['login'])
  expect(backend.starts).toBe(1)
  expect(shell.app.exitCode).toBeUndefined()
})
