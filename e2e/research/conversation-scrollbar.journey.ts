/*
 * Drags the scrollbar of a long conversation upwards with the mouse. The conversation opens near
 * its end, and the share scrolled is read from the bar's ARIA values.
 */
import { expect, test } from 'vitest'
import { startJourney } from '../journey'

test('the scrollbar of a long conversation can be dragged', async () => {
  const { page } = await startJourney({ route: '/chat' })
  await page.getByText('豆粕：近月基差怎么走').first().click()
  const track = page.getByRole('scrollbar', { name: '纵向滚动条' })
  const scrolledShare = async () =>
    Number(await track.getAttribute('aria-valuenow')) / Number(await track.getAttribute('aria-valuemax'))
  await expect.poll(scrolledShare).toBeGreaterThan(0.9)

  const { x, y, width, height } = (await track.boundingBox())!
  // Pressing just above the bottom meets the thumb only because the poll before has seen the view
  // near its end.
  await page.mouse.move(x + width / 2, y + height - 8)
  await page.mouse.down()
  await page.mouse.move(x + width / 2, y + height / 3, { steps: 6 })
  await page.mouse.up()
  await expect.poll(scrolledShare).toBeLessThan(0.6)
})
