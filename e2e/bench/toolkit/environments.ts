import { mkdirSync, writeFileSync } from 'node:fs'
import { basename, join } from 'node:path'
import vue from '@vitejs/plugin-vue'
import { chromium, type Page } from 'playwright-core'
import { build, preview, type InlineConfig } from 'vite'
import { dist, root } from '@/tools/build-info.js'
import { findChromium } from '@/tools/find-chromium.js'
import { buildEdition, type Edition } from '../../build'
import type { JourneyClient } from '../../client'
import { launchClient, type LaunchOptions } from '../../harness'

/** One build serves a whole scenario, even if a source file is saved meanwhile. */
const builds: Partial<Record<Edition, Promise<void>>> = {}

function buildOnce(edition: Edition): Promise<void> {
  builds[edition] ??= buildEdition(edition)
  return builds[edition]
}

/** Runs the production client against a simulator of its own. */
export async function withClient(options: LaunchOptions, run: (client: JourneyClient) => Promise<void>): Promise<void> {
  await buildOnce('corvane')
  if (options.edition) await buildOnce(options.edition)
  const client = await launchClient(options)
  try {
    await run(client)
  } finally {
    await client.quit()
  }
}

interface BenchPage {
  page: Page
  /** Calls a function that the module exports. Arguments and result must be serializable. */
  call<Result = void>(name: string, ...args: unknown[]): Promise<Result>
}

/** Builds one renderer module for production and loads it in Chromium, with the global styles and an empty `#app`. */
export async function withBenchPage(module: string, run: (bench: BenchPage) => Promise<void>): Promise<void> {
  const config = writeProject(module)
  await build(config)
  const server = await preview(config)
  const browser = await chromium.launch({ executablePath: findChromium() })
  try {
    const page = await browser.newPage({ viewport: { width: 1300, height: 890 } })
    page.on('pageerror', (error) => {
      console.error(error)
      process.exitCode = 1
    })
    await page.goto(server.resolvedUrls!.local[0])
    await run({ page, call: (name, ...args) => page.evaluate(`benchModule.${name}(...${JSON.stringify(args)})`) })
  } finally {
    await browser.close()
    await server.close()
  }
}

function writeProject(module: string): InlineConfig {
  const folder = join(dist, 'bench', basename(module, '.ts'))
  mkdirSync(folder, { recursive: true })
  writeFileSync(
    join(folder, 'index.html'),
    `<!doctype html>
    <html lang="zh-CN" data-theme="dark">
      <meta charset="utf-8" />
      <div id="app"></div>
      <script type="module">
        import '@/renderer/styles/index.css'
        import * as benchModule from '@/${module}'
        globalThis.benchModule = benchModule
      </script>
    </html>`,
  )
  return {
    configFile: false,
    root: folder,
    logLevel: 'error',
    plugins: [vue()],
    resolve: { alias: { '@': root } },
    build: { target: 'chrome138' },
    // Isolation gives `performance.now()` its full resolution.
    preview: {
      host: '127.0.0.1',
      port: 0,
      headers: { 'Cross-Origin-Opener-Policy': 'same-origin', 'Cross-Origin-Embedder-Policy': 'credentialless' },
    },
  }
}
