import { expect, test } from 'vitest'
import { normalizeNoticeList } from './notice-list'

test.each([
  [null, [], 0, 0],
  [{ page: null, totalUnreadCount: '3' }, [], 0, 3],
  [{ page: { records: 'none', total: {} } }, [], 0, 0],
  [{ page: { records: [null, 5, { id: 1, title: null }], total: 12 } }, [{ id: 1, title: '', content: '' }], 12, 0],
  [
    { page: { records: { items: [{ id: 2, title: 7, content: '文' }] } } },
    [{ id: 2, title: '7', content: '文' }],
    1,
    0,
  ],
])('the malformed list %j can be rendered', (data, records, total, totalUnreadCount) => {
  expect(normalizeNoticeList(data)).toEqual({ page: { records, total }, totalUnreadCount })
})
