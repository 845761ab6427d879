/*
 * Runs the Windows updater against a local HTTP server, to check that it downloads a build whose
 * version equals the running one and offers no installer with a wrong checksum. openFeed serves
 * the release, swaps the updater's network layer for Node's client, and takes the feed through
 * reading, the system check and acceptance. What is left to each test is the download and its
 * outcome.
 */
import { createHash } from 'node:crypto'
import { readFileSync } from 'node:fs'
import { createServer, request, type RequestOptions, type IncomingMessage } from 'node:http'
import type { AddressInfo } from 'node:net'
import { join } from 'node:path'
import { ElectronHttpExecutor } from 'electron-updater/out/electronHttpExecutor'
import { expect, onTestFinished, test } from 'vitest'
import { fakeHost, writeFile } from '../../testing/fake-host'
import { NsisFeedUpdater } from './nsis-feed'

/** The real updater over Node's HTTP client, against a feed whose checksum is that of "installer". */
async function openFeed(served: string) {
  const sha512 = createHash('sha512').update('installer').digest('base64')
  const release = { version: '1.0.0', releaseDate: '2026-02-01T00:00:00Z', files: [{ url: 'setup.exe', sha512 }] }
  // The .yml request gets the release as JSON, which a YAML parser reads as well; other paths get
  // the served bytes.
  const server = createServer(({ url }, response) =>
    response.end(url?.includes('.yml') ? JSON.stringify(release) : served),
  )
  // Port 0 lets the system pick a free port, which address() tells once the server listens.
  await new Promise<void>((resolve) => server.listen(0, '127.0.0.1', resolve))
  onTestFinished(() => void server.close())

  const folder = fakeHost().shell.app.path('temp')
  const appUpdateConfigPath = join(folder, 'app-update.yml')
  writeFile(appUpdateConfigPath, 'updaterCacheDirName: corvane-updater')
  const nothing = () => undefined
  // The version equals that of the release, so a plain comparison of numbers would find no update.
  const app = { version: '1.0.0', name: 'Corvane', isPackaged: true, appUpdateConfigPath, userDataPath: folder }
  const actions = {
    baseCachePath: folder,
    whenReady: async () => undefined,
    relaunch: nothing,
    quit: nothing,
    onQuit: nothing,
  }
  const updater = new NsisFeedUpdater(null, { ...app, ...actions })
  // Takes the place of the executor's own method, which needs Electron's network module and so
  // cannot run under Node.
  const createRequest = (options: RequestOptions, respond: (response: IncomingMessage) => void) =>
    request(options, respond)
  const httpExecutor = Object.assign(new ElectronHttpExecutor(), { createRequest })
  Object.assign(updater, { httpExecutor, logger: null, disableDifferentialDownload: true })
  updater.setFeedURL(`http://127.0.0.1:${(server.address() as AddressInfo).port}/`)

  const feed = updater.asFeed()
  expect(await feed.supportsSystem((await feed.readRelease())!)).toBe(true)
  // Must follow readRelease, whose result it accepts, and precede download, which works on the
  // accepted release.
  feed.acceptRelease()
  return feed
}

test('downloads a build of the same version number', async () => {
  const feed = await openFeed('installer')
  await feed.download(new AbortController().signal)
  expect(readFileSync(feed.downloadedInstaller()!.path, 'utf8')).toBe('installer')
})

test('offers no installer whose checksum differs from the feed’s', async () => {
  const feed = await openFeed('tampered')
  await expect(feed.download(new AbortController().signal)).rejects.toThrow('checksum mismatch')
  // The failed download must also leave nothing behind that a caller could take for an installer.
  expect(feed.downloadedInstaller()).toBeUndefined()
})
