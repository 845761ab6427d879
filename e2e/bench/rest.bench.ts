import { setTimeout as sleep } from 'node:timers/promises'
import type { Page } from 'playwright-core'
import { reportHidden } from '@/main/desktop/page-expressions'
import { countFrames, liveObjects, report, withClient } from './toolkit'
import { goTo, prepareTour } from './toolkit/tour'

const SETTLE_MS = 2500
const WATCHED_SECONDS = 8

/** What moves on purpose, with the frames that it may take in one watch. */
const MOVING: Record<string, { what: string; frames: number }> = {
  // Every eight seconds, two fades of 160 ms.
  '/chat': { what: 'the example prompt changes', frames: 30 },
}

/** Starts noting what changes in the page; `stop()` lists it, for the reader of a missed budget. */
const NOTE_CHANGES = `(() => {
  const changes = new Set()
  const describe = (node) => {
    const { localName, classList } = node instanceof Element ? node : (node.parentElement ?? document.body)
    return [localName, ...classList].join('.')
  }
  const observer = new MutationObserver((records) => {
    for (const { target, type, attributeName } of records) changes.add(describe(target) + ': ' + (attributeName ?? type))
  })
  observer.observe(document, { subtree: true, childList: true, attributes: true, characterData: true })
  return { stop() {
    observer.disconnect()
    const running = document.getAnimations().filter(({ playState }) => playState === 'running')
    return [...changes, ...running.map(({ effect }) => describe(effect.target) + ' is animated')]
  } }
})()`

async function framesAtRest(page: Page, seconds: number) {
  // Freeing the layers of a page that was left takes a frame; a garbage collection during the watch would show it here.
  await liveObjects(page)
  await sleep(500)
  const notes = await page.evaluateHandle<{ stop(): string[] }>(NOTE_CHANGES)
  const { drawn, onMainThread } = await countFrames(page, () => sleep(seconds * 1000))
  const changes = await notes.evaluate(({ stop }) => stop())
  return { frames: Math.max(drawn, onMainThread), changes }
}

await withClient({ loggedIn: true }, async (client) => {
  const { trading, research } = await prepareTour(client)
  await client.control('backend', 'world', { marketOpen: false })
  await client.control('site', 'market', { hours: 'closed' })

  const main = await client.mainWindow()
  main.setDefaultTimeout(90_000)
  await main.evaluate(`void document.body.animate({ opacity: [0.9, 1] }, 2000)`)
  report('Frames of an animation, to prove the count', (await framesAtRest(main, 1)).frames, '', { atLeast: 5 })

  for (const stop of [...trading, ...research]) {
    const page = await goTo(client, stop)
    // Beside all controls, as a focused text field has a blinking cursor.
    await page.mouse.click(600, 4)
    await sleep(SETTLE_MS)

    const moving = MOVING[stop.name]
    const atMost = moving?.frames ?? 0
    const first = await framesAtRest(page, WATCHED_SECONDS)
    // A curve gains a point each minute, which cannot fall into two watches in a row.
    const { frames, changes } = first.frames > atMost ? await framesAtRest(page, WATCHED_SECONDS) : first
    report(`Frames in ${WATCHED_SECONDS} s: ${stop.name}${moving ? ` (${moving.what})` : ''}`, frames, '', { atMost })
    if (frames > atMost) for (const change of changes.slice(0, 10)) console.log(`    ${change}`)
    if (!moving) continue

    await page.evaluate(reportHidden(true))
    await sleep(SETTLE_MS)
    report('  while hidden', (await framesAtRest(page, WATCHED_SECONDS)).frames, '', { atMost: 0 })
    await page.evaluate(reportHidden(false))
  }
})
