/*
 * Mounts the log list in a real browser, because loading on depends on measured heights. The test
 * changes the lines, the box and the read state in turn, and checks after each step which last id,
 * if any, was asked for.
 */
import { expect, test, vi } from 'vitest'
import { render } from 'vitest-browser-vue'
import { nextTick } from 'vue'
import LogList from './LogList.vue'

/**
 * Gives layout and resize callbacks time to run before the calls are checked.
 */
const settled = () => new Promise((later) => setTimeout(later, 100))

test('a list that does not fill its box loads on, but not while hidden, nor by itself after a failed read', async () => {
  // Ids run from 99 down to `last`, so linesTo(98) holds two lines.
  const linesTo = (last: number) =>
    Array.from({ length: 100 - last }, (_, at) => ({ id: 99 - at, createdAt: '', level: 1, message: '行情' }))
  const state = { loading: false, failure: '', retry: vi.fn() }
  const onLoadMore = vi.fn()
  const { container, rerender } = render(LogList, {
    props: { lines: linesTo(98), state, 'onLoad-more': onLoadMore },
  })
  Object.assign(container.style, { display: 'flex', flexDirection: 'column', height: '300px' })
  const resize = async (style: Partial<CSSStyleDeclaration>) => {
    Object.assign(container.style, style)
    await settled()
  }
  await settled()
  expect(onLoadMore.mock.calls).toEqual([[98]])
  await rerender({ lines: linesTo(96) })
  await nextTick()
  expect(onLoadMore.mock.calls).toEqual([[98], [96]])
  await rerender({ lines: linesTo(60) })
  await settled()
  // Forty lines overfill the 300px box, so nothing more is asked for.
  expect(onLoadMore).toHaveBeenCalledTimes(2)

  await resize({ display: 'none' })
  await resize({ display: 'flex' })
  expect(onLoadMore).toHaveBeenCalledTimes(2)
  await rerender({ state: { ...state, failure: '读取失败' } })
  await resize({ height: '3000px' })
  expect(onLoadMore).toHaveBeenCalledTimes(2)
  // With the failure cleared, the next resize asks for lines older than 60.
  await rerender({ state })
  await resize({ height: '3100px' })
  expect(onLoadMore.mock.lastCall).toEqual([60])
})
