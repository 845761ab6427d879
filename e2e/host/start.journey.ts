/*
 * Follows the client from start to end: the first installation, a backend that will not stay up,
 * routes given from outside and a second start beside a running client. The tests steer it with
 * terminal commands and window buttons, and read its progress from its routes and output. The
 * output is kept across `restart`, so counts taken from it cover the runs of a whole test.
 */
import { chmodSync, copyFileSync, renameSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { afterEach, expect, test } from 'vitest'
import type { JourneyClient } from '../client'
import { launchClient } from '../harness'
import { backendRoot } from '../prepared-home'

let client: JourneyClient
afterEach(async () => void (await client.quit()))

test('a first start installs the backend, the next one finds it, and quitting stops it', async () => {
  client = await launchClient()
  await client.window('splash')
  const download = await client.window('download')
  await download.getByRole('button', { name: '立即使用' }).click()
  await client.window('login')
  expect(client.routes()).toEqual(['login'])
  expect(await client.backendResponds()).toBe(true)

  expect(await client.stop()).toBe(0)
  expect(await client.backendResponds()).toBe(false)

  await client.restart()
  await client.window('login')
  // Two starts but one download window, so the second start found the installed backend.
  expect(client.output.filter((line) => line === '[window] download')).toHaveLength(1)
})

test('a backend that dies can be started again from the splash', async () => {
  client = await launchClient({ installed: true })
  await client.window('login')
  // The backend's program is exchanged while the client is stopped, and the original is kept
  // beside it for later.
  await client.stop()
  const program = join(backendRoot(client.home), 'velko_trading', 'velko_trading')
  renameSync(program, `${program}.original`)
  writeFileSync(program, '#!/bin/sh\nexit 1\n')
  // A newly written file is not executable. Without this the program could not be started at all,
  // instead of starting and dying.
  chmodSync(program, 0o755)

  const starts = () => client.output.filter((line) => line.includes('后端已拉起')).length
  await client.restart()
  const splash = await client.window('splash')
  // One start comes from the first run and one from this run.
  await expect.poll(starts).toBe(2)
  client.command('skip 31')
  await splash.getByRole('link', { name: '重启本地服务' }).click()
  await expect.poll(starts).toBe(3)
  // Sends the command again at each poll, so one that comes too early is followed by another.
  const givenUp = async () => {
    client.command('skip 180')
    return splash.getByText('本地服务仍未就绪').isVisible()
  }
  await expect.poll(givenUp).toBe(true)

  copyFileSync(`${program}.original`, program)
  await splash.getByRole('link', { name: '重启服务' }).click()
  await client.window('login')
})

test('a development run opens the route given as a flag, then one typed into the terminal', async () => {
  client = await launchClient({ loggedIn: true, args: ['--route', '/signal-monitor'] })
  await client.window('signal-monitor')
  client.command('route /performance-review')
  await client.window('performance-review')
})

test('a second start brings the running client to the front, as it was left', async () => {
  client = await launchClient({ loggedIn: true })
  const main = await client.window('account-overview')
  const width = () => main.evaluate('innerWidth')
  await client.pressWindowButton(main, 'maximize')
  await expect.poll(width).toBe(1920)
  // The same button restores the window, from 1920 back to 1300 wide.
  await client.pressWindowButton(main, 'maximize')
  await expect.poll(width).toBe(1300)

  client.command('tray')
  await expect.poll(() => client.routes()).toEqual([])
  // The second process ends by itself with 0 and leaves the window to the first.
  expect(await client.startAgain()).toBe(0)
  await client.window('account-overview')
})
