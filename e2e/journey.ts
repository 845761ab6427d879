import type { Page } from 'playwright-core'
import { expect, onTestFinished } from 'vitest'
import type { JourneyClient } from './client'
import { launchClient, type LaunchOptions } from './harness'

/**
 * A signed-in client for the running test alone, with its main window at `route`. It quits when the test ends, and the
 * test fails if a page threw or violated the content security policy.
 */
export async function startJourney({ route, ...options }: LaunchOptions & { route?: string } = {}): Promise<{
  client: JourneyClient
  page: Page
}> {
  const client = await launchClient({ loggedIn: true, ...options })
  onTestFinished(async () => {
    const problems = [...client.problems]
    expect({ exitCode: await client.quit(), problems }).toEqual({ exitCode: 0, problems: [] })
  })
  return { client, page: await (route ? client.open(route) : client.mainWindow()) }
}
