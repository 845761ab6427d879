/*
 * Operates the page by keys alone. `walkTo` asks the page before each press which key leads nearer
 * the target, because a press moves the focus; the steps that press, type or choose begin with it
 * and then act on what has the focus.
 */
import type { Locator, Page } from 'playwright-core'

const MOST_KEYS = 60

/** The key that leads from the focus towards an element: inside a list or a bar of tabs the arrows, elsewhere Tab. */
const keyTowards = (target: Locator) =>
  target.evaluate((element) => {
    const focused = element.ownerDocument.activeElement
    // An empty key means arrival, which ends the walk.
    if (!focused || focused === element) return focused ? '' : 'Tab'
    const group = focused.closest('[data-one-stop], [role="tablist"]')
    if (!group?.contains(element)) return 'Tab'
    // Height decides first: with a focus from 100 to 120, a target whose top is at 120 takes
    // ArrowDown; only a target overlapping in height takes a sideways arrow.
    const [from, to] = [focused.getBoundingClientRect(), element.getBoundingClientRect()]
    if (to.top >= from.bottom) return 'ArrowDown'
    if (to.bottom <= from.top) return 'ArrowUp'
    return to.left > from.left ? 'ArrowRight' : 'ArrowLeft'
  })

/** Walks to a control as a user without a mouse does. */
export async function walkTo(page: Page, target: Locator): Promise<void> {
  await target.waitFor()
  for (let keys = 0; keys < MOST_KEYS; keys += 1) {
    const key = await keyTowards(target)
    if (!key) return
    await page.keyboard.press(key)
  }
  throw new Error(`${MOST_KEYS} keys do not lead to ${target}`)
}

export async function pressByKey(page: Page, target: Locator): Promise<void> {
  await walkTo(page, target)
  await page.keyboard.press('Enter')
}

export async function typeInto(page: Page, field: Locator, text: string): Promise<void> {
  await walkTo(page, field)
  // Selects the old text, so that typing replaces it.
  await page.keyboard.press('ControlOrMeta+A')
  await page.keyboard.type(text)
}

export async function chooseByKey(page: Page, select: Locator, option: string): Promise<void> {
  await pressByKey(page, select)
  const wanted = await page.getByRole('option', { name: option }).getAttribute('id')
  // The select names its highlighted option by id; an option that is already highlighted needs no
  // arrow.
  while ((await select.getAttribute('aria-activedescendant')) !== wanted) await page.keyboard.press('ArrowDown')
  await page.keyboard.press('Enter')
}

/** What has the focus, as "role: name". */
export const focusOf = (page: Page) =>
  page.evaluate<string>(`(() => {
    const focused = document.activeElement
    if (focused === document.body) return 'nothing'
    const name = focused.getAttribute('aria-label') ?? focused.textContent
    return (focused.role ?? focused.tagName.toLowerCase()) + ': ' + name.trim().replace(/\\s+/g, ' ').slice(0, 60)
  })()`)
