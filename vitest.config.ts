/*
 * Sets up three test projects, which tools/test.js runs by name, one after another. The first runs
 * in Node, the second in headless Chromium, and the journeys start with a global setup and have
 * the longest time limits. File names keep them apart: "*.browser.test.ts" also matches the Node
 * project's pattern, so that project excludes it.
 */
import { availableParallelism } from 'node:os'
import { fileURLToPath } from 'node:url'
import vue from '@vitejs/plugin-vue'
import { playwright } from '@vitest/browser-playwright'
import { defineConfig } from 'vitest/config'
import { findChromium } from './tools/find-chromium.js'
import { pagePackages } from './tools/vite/page-packages.js'

const root = fileURLToPath(new URL('.', import.meta.url)).replace(/\/$/, '')
const resolve = { alias: { '@': root } }

/**
 * A single polled expectation gives up before its test does, for example after 10 of 20 seconds in
 * Node, so the failure names the expectation.
 */
export default defineConfig({
  test: {
    projects: [
      {
        resolve,
        plugins: [vue()],
        test: {
          name: 'node',
          include: ['**/*.test.ts'],
          exclude: ['**/node_modules/**', 'dist/**', '.run/**', '**/*.browser.test.ts'],
          setupFiles: ['common/testing/patient-waits.ts'],
          testTimeout: 20_000,
          expect: { poll: { timeout: 10_000 } },
        },
      },
      {
        resolve,
        plugins: [vue()],
        optimizeDeps: { include: pagePackages(`${root}/renderer`) },
        test: {
          name: 'browser',
          include: ['renderer/**/*.browser.test.ts'],
          setupFiles: ['common/testing/patient-waits.ts', 'renderer/styles/testing/setup.ts'],
          testTimeout: 30_000,
          expect: { poll: { timeout: 10_000 } },
          browser: {
            enabled: true,
            headless: true,
            screenshotFailures: false,
            provider: playwright({ launchOptions: { executablePath: findChromium() } }),
            instances: [{ browser: 'chromium', viewport: { width: 1300, height: 890 } }],
          },
        },
      },
      {
        resolve,
        test: {
          name: 'journeys',
          include: ['e2e/**/*.journey.ts'],
          globalSetup: ['e2e/build.ts'],
          testTimeout: 120_000,
          hookTimeout: 120_000,
          expect: { poll: { timeout: 20_000, interval: 100 } },
          // Each drives a browser and several services.
          maxWorkers: Math.min(4, availableParallelism()),
        },
      },
    ],
  },
})
