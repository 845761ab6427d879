/*
 * Offers the client a newer backend and checks when it is installed and what happens to the
 * running one. `release` packs the new version, serves it from a local server and has the
 * simulated backend announce it. The tests then go through the update window and compare the
 * version and process id files in the backend's folder. `release` writes into the client's home,
 * so a client must be launched first.
 */
import { readFileSync } from 'node:fs'
import { createServer, type Server } from 'node:http'
import type { AddressInfo } from 'node:net'
import { join } from 'node:path'
import { afterEach, expect, test } from 'vitest'
import { writeBackendPackage } from '@/simulator/backend/package'
import { dist } from '@/tools/build-info.js'
import type { JourneyClient } from '../client'
import { launchClient } from '../harness'
import { backendRoot } from '../prepared-home'

let client: JourneyClient
let packages: Server
/** Breaks the connection in the middle of a download, once it is called. */
let breakDownload: (() => void) | undefined
// Expects that the test has called `release`, which sets `packages`.
afterEach(async () => {
  await client.quit()
  packages.close()
})

/** The backend announces a newer version of itself, whose first downloads break after half of the package. */
async function release(version: string, brokenDownloads = 0): Promise<void> {
  const zip = join(client.home, 'newer.zip')
  await writeBackendPackage(join(dist, 'simulator/velko_trading'), version, zip, 'linux')
  packages = createServer((_request, response) => {
    // Read for each request, so a repeated download gets the same package from its beginning.
    const content = readFileSync(zip)
    // With `brokenDownloads` at 2, the first two requests lower it to 1 and 0 and break, and the
    // third is served whole. At the default 0 the first request already succeeds.
    if (brokenDownloads-- <= 0) return response.end(content)
    // The header promises the full length but half of it follows, so the download hangs until
    // `breakDownload` cuts the connection.
    response.writeHead(200, { 'content-length': content.length }).write(content.subarray(0, content.length / 2))
    breakDownload = () => response.destroy()
  })
  // Port 0 lets the system pick a free one, which is known once the server listens.
  await new Promise<void>((resolve) => packages.listen(0, '127.0.0.1', resolve))
  const { port } = packages.address() as AddressInfo
  const record = {
    latest_server_version: version,
    release_notes: ['[服务端] 更快地连接柜台', '[客户端] 账户页支持按品种筛选', '修复若干问题'],
    server_download_url: { linux: `http://127.0.0.1:${port}/velko_trading.zip` },
  }
  await client.control('backend', 'world', { release: record })
}
const inBackend = (file: string) => readFileSync(join(backendRoot(client.home), file), 'utf8').trim()
const installedVersion = () => inBackend('.version')

test('a newer backend is offered at the start, can wait, and is installed from the settings later', async () => {
  client = await launchClient({ loggedIn: true })
  await client.window('account-overview')
  await release('1.1.0')

  // The release was announced after the first start, so a new start is needed for the offer to
  // appear there.
  await client.restart()
  const offer = await client.window('check-update')
  await offer.getByText('更快地连接柜台').waitFor()
  await offer.getByRole('button', { name: '暂不更新' }).click()
  const main = await client.window('account-overview')
  // Putting the offer off must leave the installed version alone.
  expect(installedVersion()).toBe('1.0.0')

  await main.getByRole('button', { name: '设置' }).click()
  await main.getByText('版本更新').click()
  const update = await client.window('check-update')
  await update.getByRole('button', { name: '立即更新' }).click()
  await expect.poll(installedVersion, { timeout: 30_000 }).toBe('1.1.0')
  // The client restarts with the new backend, which has nothing newer to offer.
  await expect.poll(() => client.routes(), { timeout: 60_000 }).toEqual(['account-overview'])
})

test('the backend trades on while its update downloads, and after a download that breaks', async () => {
  client = await launchClient({ loggedIn: true })
  const main = await client.window('account-overview')
  // Two broken downloads match the two passes of the loop below, and the third attempt gets
  // through.
  await release('1.1.0', 2)
  // The same id later on proves that the backend was not restarted in between.
  const process = inBackend('velko_trading.pid')
  await main.getByRole('button', { name: '设置' }).click()
  const openUpdate = async () => {
    await main.getByText('版本更新').click()
    return client.window('check-update')
  }
  const expectBackendUntouched = async () =>
    expect({
      backendResponds: await client.backendResponds(),
      inBackend: inBackend('velko_trading.pid'),
      installedVersion: installedVersion(),
    }).toEqual({ backendResponds: true, inBackend: process, installedVersion: '1.0.0' })

  let update = await openUpdate()
  for (const button of ['立即更新', '重试']) {
    // Cleared so that the poll below waits for this pass's download and not the previous one.
    breakDownload = undefined
    await update.getByRole('button', { name: button }).click()
    await expect.poll(() => breakDownload).toBeDefined()
    // Half of the package has been sent and the connection still stands, so this looks at the
    // backend in the middle of a download.
    await expectBackendUntouched()
    breakDownload!()
    // The retry button marks the failure, and the next pass presses it.
    await update.getByRole('button', { name: '重试' }).waitFor()
  }
  await update.getByRole('button', { name: '暂不更新' }).click({ noWaitAfter: true })
  await expect.poll(() => client.routes()).toEqual(['account-overview'])
  await expectBackendUntouched()

  update = await openUpdate()
  await update.getByRole('button', { name: '立即更新' }).click()
  await expect.poll(installedVersion, { timeout: 30_000 }).toBe('1.1.0')
  await expect.poll(() => client.routes(), { timeout: 60_000 }).toEqual(['account-overview'])
  // A different id shows that the new version runs as a new process.
  expect(inBackend('velko_trading.pid')).not.toBe(process)
})
