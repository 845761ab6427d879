/*
 * Walks through a first start: the download window's button is pressed, the login window must
 * follow as the only route, and the client quits after the test.
 */
import { afterEach, expect, test } from 'vitest'
import type { JourneyClient } from './client'
import { launchClient } from './harness'

let client: JourneyClient | undefined
afterEach(async () => void (await client?.quit()))

test('a first start installs the backend and leads to the login window', async () => {
  client = await launchClient()
  const download = await client.window('download')
  await download.getByRole('button', { name: '立即使用' }).click()
  await client.window('login')
  expect(client.routes()).toEqual(['login'])
})
