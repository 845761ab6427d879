import { setTimeout as sleep } from 'node:timers/promises'
import type { Locator, Page } from 'playwright-core'
import { expect } from 'vitest'

/** From one press of a practised user to the next, in turn. */
const PACES_MS = [250, 250, 400, 250, 600]
/** A finger holds the button down. */
const HOLD_MS = 90
const REFUSED = '未执行：按钮刚刚发生变化，请看清后再按一次'

interface Place {
  x: number
  y: number
}

/** Presses like a practised user, who knows where each control comes and looks at nothing else. No press may be refused. */
export function quickHand(page: Page): (control: Locator) => Promise<void> {
  let presses = 0
  let pressedAt = 0
  return async (control) => {
    await control.waitFor()
    await sleep(pressedAt + PACES_MS[presses++ % PACES_MS.length] - Date.now())
    const { x, y } = await placeOf(control)
    pressedAt = Date.now()
    await page.mouse.click(x, y, { delay: HOLD_MS })
    expect(await page.getByText(REFUSED).count(), `refused: ${control}`).toBe(0)
  }
}

/** Where the pointer reaches a control, once nothing lies over it and it takes a press. */
export async function placeOf(control: Locator): Promise<Place> {
  for (;;) {
    const place = await control.evaluate((element) => {
      const { left, top, width, height } = element.getBoundingClientRect()
      const place = { x: left + width / 2, y: top + height / 2 }
      const reached = element.ownerDocument.elementFromPoint(place.x, place.y)
      return element.contains(reached) && !element.matches(':disabled') ? place : undefined
    })
    if (place) return place
    await sleep(10)
  }
}

/** When another button that can be pressed has come to lie at that place, one with that text. */
const untilReplaced = ({ x, y }: Place, text: string) => `new Promise((resolve) => {
  const find = () => {
    const button = document.elementFromPoint(${x}, ${y})?.closest('button:enabled')
    return button && button.textContent + button.closest('[data-means]')?.dataset.means
  }
  const before = find()
  const observer = new MutationObserver(() => {
    if (!find()?.includes('${text}') || find() === before) return
    observer.disconnect()
    resolve(Date.now())
  })
  observer.observe(document, { subtree: true, childList: true, attributes: true })
})`

/**
 * Presses a place as soon as `change` puts another button there: the page must refuse the press and say so. If several
 * come one after another, `text` tells which one is pressed.
 */
export async function pressReplaced(
  page: Page,
  place: Place,
  change: () => Promise<unknown>,
  text = '',
): Promise<void> {
  const notice = page.getByText(REFUSED)
  const replaced = page.evaluate<number>(untilReplaced(place, text))
  await notice.waitFor({ state: 'hidden' }) // That of the last such press.
  const session = await page.context().newCDPSession(page)
  await sleep(500)
  await change()
  // On a busy machine the press arrives much later than it was made.
  const press = { ...place, timestamp: (await replaced) / 1000, button: 'left', clickCount: 1 } as const
  await session.send('Input.dispatchMouseEvent', { type: 'mousePressed', ...press })
  await session.send('Input.dispatchMouseEvent', { type: 'mouseReleased', ...press })
  await session.detach()
  await notice.waitFor()
}
