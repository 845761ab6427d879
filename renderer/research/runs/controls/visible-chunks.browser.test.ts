import { expect, test } from 'vitest'
import { defineComponent, h, shallowReactive, withDirectives } from 'vue'
import { renderInResearch } from '@/renderer/research/foundation/kit/testing/helpers'
import { useVisibleChunks } from './use-visible-chunks'

const HEIGHT = 20
const ITEMS = Array.from({ length: 2000 }, (_, at) => at)

const List = defineComponent({
  setup() {
    const { chunks, vChunk } = useVisibleChunks(() => ITEMS, { width: 0, height: HEIGHT })
    return () =>
      chunks.value.map(({ at, items, standIn }) =>
        withDirectives(
          h(
            'div',
            { key: at, style: items.length ? undefined : { height: standIn.height } },
            items.map((item) => h('p', { key: item, style: `height: ${HEIGHT}px; margin: 0` }, item)),
          ),
          [[vChunk, at]],
        ),
      )
  },
})

test('a list whose tab was hidden shows the same place again', async () => {
  const box = shallowReactive({ display: 'block' })
  const style = { height: '300px', overflow: 'auto' }
  void renderInResearch(() => () => h('div', { id: 'box', style: { ...style, ...box } }, h(List)))
  await expect.poll(() => document.querySelector('#box')).not.toBeNull()
  const scroller = document.querySelector('#box')!
  const topOf = (item: number) => {
    const found = [...scroller.querySelectorAll('p')].find(({ textContent }) => textContent === String(item))
    return found?.getBoundingClientRect().top
  }
  // Where the Home and End keys lead.
  expect(topOf(0)).toBeDefined()
  expect(topOf(ITEMS.length - 1)).toBeDefined()
  // Item 1000 opens chunk 25 (1000 / 40), 20,000px down, far from the first and last chunks, which
  // are rendered at any position.
  scroller.scrollTop = 1000 * HEIGHT
  await expect.poll(() => topOf(1000)).toBeDefined()
  const before = topOf(1000)

  // The wait gives the observer time to report the chunks as out of view. Were chunk 25 dropped
  // then, item 1000 could not be found at its old place.
  box.display = 'none'
  await new Promise((resolve) => setTimeout(resolve, 200))
  box.display = 'block'
  await new Promise((resolve) => setTimeout(resolve, 200))
  expect(topOf(1000)).toBe(before)
})
