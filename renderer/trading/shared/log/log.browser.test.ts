/*
 * Renders the log list in a real browser, as the scroll distances need actual layout, and drives
 * its timing with a fake clock. One test covers requests for older lines, the other how a line's
 * parts and message are shown.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { render } from 'vitest-browser-vue'
import Log from './Log.vue'

const line = { createdAt: '2026-01-05 14:32:06', level: 3, accountName: '', relationId: 'R1', message: '行情已连接' }
/**
 * The ids fall from 100 to 61, so the last line is the oldest.
 */
const lines = Array.from({ length: 40 }, (_, at) => ({ ...line, id: 100 - at }))

beforeEach(() => void vi.useFakeTimers())
afterEach(() => void vi.useRealTimers())

test('scrolling to the end requests older lines at most once a second', () => {
  const onLoadMore = vi.fn()
  const { container } = render(Log, { props: { logsData: lines, 'onLoad-more': onLoadMore } })
  const sheet = container.firstElementChild as HTMLElement
  sheet.style.height = '300px'
  const list = sheet.querySelector<HTMLElement>('[data-theme=dark]')!
  // Scrolls to a distance in pixels above the end, then lets the fake time pass.
  const scrollTo = (fromEnd: number, wait: number) => {
    list.scrollTop = list.scrollHeight - list.clientHeight - fromEnd
    list.dispatchEvent(new Event('scroll'))
    vi.advanceTimersByTime(wait)
  }

  // At 51 pixels nothing is requested; 50 is near enough.
  scrollTo(51, 200)
  expect(onLoadMore).not.toHaveBeenCalled()
  scrollTo(50, 100)
  scrollTo(50, 200)
  // Two scrolls in quick succession make one request, which carries the id of the oldest line.
  expect(onLoadMore).toHaveBeenCalledExactlyOnceWith(61)
  scrollTo(0, 900)
  expect(onLoadMore).toHaveBeenCalledTimes(1)
  vi.advanceTimersByTime(100)
  scrollTo(0, 200)
  expect(onLoadMore).toHaveBeenCalledTimes(2)
})

test('a line shows its level and source; HTML is sanitised and plain text is escaped', () => {
  const { container } = render(Log, {
    props: {
      logsData: [
        { ...line, id: 2 },
        {
          ...line,
          id: 1,
          level: 7,
          accountName: '主力',
          message: '<b onclick="x()">止损</b><a href="x">a</a>',
          contentType: 1,
        },
        { ...line, id: 0, message: '<b>1 < 2</b>' },
      ],
    },
  })
  const shown = [...container.querySelectorAll('.log-line')]
  // With an empty account name the relation id is the source; the next line shows its account name
  // instead.
  expect(shown[0]!.textContent).toMatch(/^ ?\[ 2026-01-05 14:32:06 \] -DEBUG- R1\s*行情已连接$/)
  expect(shown[1]!.textContent).toContain('-UNKNOWN- 主力')
  // The handler and the link are removed, but their text stays.
  expect(shown[1]!.lastElementChild!.innerHTML).toBe('<b>止损</b>a')
  expect(shown[2]!.lastElementChild!.textContent).toBe('<b>1 < 2</b>')
})
