/*
 * Types into the rail's search field through simulated composition events and checks that only the
 * finished text reaches the list's search.
 */
import { expect, test, vi } from 'vitest'
import { page } from 'vitest/browser'
import { h, shallowReactive } from 'vue'
import { renderInResearch } from '@/renderer/research/foundation/kit/testing/helpers'
import InstrumentRail from './InstrumentRail.vue'
import type { InstrumentList } from './use-instrument-list'

test('unfinished text of an input method stays in the field and searches nothing', async () => {
  const reads = { data: [], loading: false, failure: '' }
  const search = vi.fn()
  const list = shallowReactive({ market: 'stock', query: '中', total: 0, reads, lookup: reads, search })
  await renderInResearch(() => () => h(InstrumentRail, { list: list as unknown as InstrumentList, markets: [] }))

  const field = page.getByRole('textbox').element() as HTMLInputElement
  const type = (text: string) => {
    field.value = text
    field.dispatchEvent(new InputEvent('input', { isComposing: true }))
  }
  field.dispatchEvent(new CompositionEvent('compositionstart'))
  type('中guo')
  // This renders the rail again in the middle of the composition, when writing the query back into
  // the field would wipe the unfinished text.
  list.total = 7
  await expect.element(page.getByText('7')).toBeVisible()
  expect({ text: field.value, searches: search.mock.calls }).toEqual({ text: '中guo', searches: [] })
  type('中国')
  // The end of the composition has to start the search itself, since the input events before it
  // were ignored.
  field.dispatchEvent(new CompositionEvent('compositionend'))
  expect(search.mock.calls).toEqual([['中国']])
})
