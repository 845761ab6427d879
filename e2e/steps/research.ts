import { chromium, type Locator, type Page } from 'playwright-core'
import { expect, onTestFinished } from 'vitest'
import { NAMES, type AssetKind } from '@/simulator/research/assets/asset'
import { demoAssetId, partId } from '@/simulator/research/assets/ids'
import { findChromium } from '@/tools/find-chromium.js'
import type { JourneyClient } from '../client'
import { button } from './controls'

/** Writes the parameters of a row of the tuning table into the strategy. Returns their line of code. */
export async function applyCandidate(page: Page, row: Locator): Promise<RegExp> {
  const [, fast, slow] = /fast=(\d+) · slow=(\d+)/.exec(await row.innerText())!
  const applied = page.waitForResponse(/strategy-tunings\/\w+\/apply/)
  await button(row, '应用此参数').click()
  expect((await applied).ok()).toBe(true)
  await button(row, '应用此参数').waitFor()
  return new RegExp(`'fast': ${fast}, 'slow': ${slow}\\b`)
}

/** Saves the run that is shown. */
export async function saveVersion(page: Page, name: string): Promise<void> {
  await button(page, '保存为版本').click()
  await page.getByLabel('版本名称').fill(name)
  await button(page, '保存版本').click()
  await page.getByRole('dialog').waitFor({ state: 'detached' })
}

/** Shares the newest run of the first demo factor or strategy, as its owner. */
export async function shareDemoRun(client: JourneyClient, kind: AssetKind, api = '/velkoApi/yune/api') {
  const page = await client.mainWindow()
  const run = partId(demoAssetId(kind, 1), 'run-1')
  const url = `${client.services.site}${api}/${NAMES[kind].runCollection}/${run}/share`
  const authorization = await page.evaluate<string>('localStorage.token')
  const headers = { authorization, 'content-type': 'application/json' }
  const { token } = (await (await fetch(url, { method: 'POST', headers, body: '{}' })).json()) as { token: string }
  return { token, revoke: () => fetch(url, { method: 'DELETE', headers: { authorization } }) }
}

/** Opens a link in a browser that has never seen a login. */
export async function visit(link: string): Promise<Page> {
  const browser = await chromium.launch({ executablePath: findChromium() })
  onTestFinished(() => browser.close())
  const visitor = await browser.newPage()
  await visitor.goto(link)
  return visitor
}

/** The amount in the text of a bill or of its notification. */
export const chargeIn = (text: string) => /本次扣费：([\d.,]+ 算力)/.exec(text)![1]
