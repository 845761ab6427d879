/*
 * Checks, under fake timers, when text added to a growing markdown document becomes visible. Many
 * short blocks show an addition on the next tick, while one huge block or a link definition holds
 * it back until the timers run.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { effectScope, nextTick, ref } from 'vue'
import type { MarkdownNode } from './growing-document'
import { useGrowingDocument } from './use-growing-document'

const textOf = (nodes: readonly MarkdownNode[]): string =>
  nodes.map(({ token, children }) => token.content || textOf(children)).join('')

beforeEach(() => void vi.useFakeTimers())
afterEach(() => void vi.useRealTimers())

test.each([
  ['many short blocks', '段落\n\n'.repeat(2000), true],
  ['one huge block', '字'.repeat(8000), false],
  ['a link definition', `[d]: https://a.com\n\n${'段落\n\n'.repeat(2000)}`, false],
])('with %s, an addition always arrives and another text shows at once', async (_, start, isImmediate) => {
  const content = ref(start)
  const sections = effectScope().run(() => useGrowingDocument(() => content.value))!
  const shown = () => textOf(sections.value.flat())

  content.value += '结尾'
  await nextTick()
  expect(shown().endsWith('结尾')).toBe(isImmediate)
  vi.runAllTimers()
  expect(shown().endsWith('结尾')).toBe(true)

  // A text that does not start with the shown one skips the wait.
  content.value = '另一段'
  await nextTick()
  expect(shown()).toBe('另一段')
})
