/*
 * Follows an export from paging through cell and line formatting to the saved file. A fake source
 * of 1,234 rows takes the place of the service, and the format tests compare complete texts,
 * including the byte-order mark and the line ends. The expected error messages show which check
 * stopped an export.
 */
import { afterEach, expect, test, vi } from 'vitest'
import type { BacktestResultPage } from '@/renderer/research/foundation/records/backtest-results'
import { saveDownload } from '@/renderer/research/foundation/save-download'
import { tableCsv } from '../tables/table-rows'
import { csvNumberCell } from './csv'
import { exportRunSection } from './export-section'
import { fetchAllPages } from './fetch-pages'
import { exportFileName, logsText, symbolPerformanceCsv, tradesCsv } from './section-files'

// Removes the document stubbed by the last test, so that it cannot leak into another.
afterEach(() => vi.unstubAllGlobals())

/**
 * Builds a page whose offset, total, has_more and rows agree, so a test can spoil a single field
 * and know what caused the error.
 */
const pageOf = (offset: number, limit: number, total = 1234): BacktestResultPage => ({
  offset,
  total,
  has_more: offset + limit < total,
  rows: Array.from({ length: Math.min(limit, total - offset) }, (_, index) => `row ${offset + index}`),
})

test('reads a section in pages', async () => {
  const read = vi.fn((offset: number, limit: number) => Promise.resolve(pageOf(offset, limit)))
  const rows = await fetchAllPages('trades', undefined, read)
  // The last request asks only for what is left: 1,234 - 1,000 = 234.
  expect(read.mock.calls).toEqual([
    [0, 500],
    [500, 500],
    [1000, 234],
  ])
  // Every row's text is unique, so 1,234 distinct texts mean that no row was lost or read twice.
  expect(new Set(rows).size).toBe(1234)
})

// The first page is left intact, so a total is already known when the second page, at offset 500,
// breaks one rule.
test.each<[BacktestResultPage, string]>([
  [{ offset: 0 }, '分页归属或位置不匹配'],
  [{ total: -1 }, '总数无效'],
  [{ total: 1235 }, '导出期间交易时间线数量发生变化'],
  [{ partial: true }, '结果缺少前序数据'],
  [{ available_from: 3 }, '结果缺少前序数据'],
  [{ rows: [] }, '分页缺少数据'],
  [{ has_more: undefined }, '分页不完整'],
])('stops at a second page with %j', async (change, message) => {
  const read = (offset: number, limit: number) =>
    Promise.resolve({ ...pageOf(offset, limit), ...(offset > 0 && change) })
  await expect(fetchAllPages('trades', undefined, read)).rejects.toThrow(message)
})

test('stops when cancelled, and refuses a run that has not ended', async () => {
  const controller = new AbortController()
  const read = (offset: number, limit: number) => {
    // The signal fires while the page is being read, so the check after the read has to catch it.
    // The reason is a string, which must still surface as an AbortError.
    controller.abort('left')
    return Promise.resolve(pageOf(offset, limit))
  }
  await expect(fetchAllPages('logs', controller.signal, read)).rejects.toMatchObject({ name: 'AbortError' })
  await expect(exportRunSection({ run: { id: 'a', status: 'running' }, field: 'logs', title: '' })).rejects.toThrow(
    '回测结束后才可导出结果。',
  )
})

// Text that merely begins like a number, such as "-1+2", is guarded, while a real number keeps its
// minus sign and loses only surrounding blanks.
test.each([
  ['=SUM(A1)', "'=SUM(A1)"],
  [' \u0001@x', "' \u0001@x"],
  ['＝1+1', "'＝1+1"],
  ['-1+2', "'-1+2"],
  [-5, '-5'],
  [' -.5e3 ', '-.5e3'],
  [null, '—'],
])('guards formulas but not numbers: %j', (value, cell) => {
  expect(csvNumberCell(value)).toBe(cell)
  expect(tableCsv([{ key: 'a', label: 'A' }], [{ a: value }])).toBe(`\uFEFF"A"\r\n"${cell}"`)
})

test('writes each field under its heading', () => {
  // Uses alternative field names such as code, fill_price and commission, so the test also covers
  // how the field readers find them.
  const trade = {
    ts: 'T',
    code: 'RB',
    side: 'sell',
    offset: 'open',
    fill_price: 1.5,
    qty: 2,
    commission: 3,
    note: 'a "b"',
  }
  // For futures, side and offset merge into one text, here sell to open. Quotes inside a cell are
  // doubled, and the file ends with a line break.
  expect(tradesCsv({ market: 'future' }, [{ ...trade, order_id: 'O', fee_raw: 3.004 }])).toBe(
    '\uFEFF时间,标的,委托编号,方向,价格,数量,手续费,原始手续费,备注\r\n"T","RB","O","卖开","1.5","2","3","3.004","a ""b"""\r\n',
  )
  // Without order ids and raw fees, those two columns disappear from the heading too.
  expect(tradesCsv({}, [trade], 'en')).toContain('Time,Symbol,Side,Price,Quantity,Fees,Notes\r\n')
  expect(
    symbolPerformanceCsv({ market: 'future' }, [
      { symbol: 'RB', name: '螺纹', direction: 'short', trade_count: 4, pnl: -5 },
    ]),
  ).toBe('\uFEFF代码,名称,期货方向,交易笔数,最终收益\r\n"RB","螺纹","空头","4","-5"\r\n')
  // A plain string passes unchanged, the level is shortened, and an item without a message is
  // written out whole.
  expect(logsText(['plain', { ts: 'T', level: 'warning', msg: 'slow' }, { a: 1 }])).toBe(
    'plain\n[T] [WARN] slow\n{"a":1}',
  )
})

test('makes a safe file name', () => {
  // The slash becomes a dash, so the title starts with three characters and 117 of the 130 others
  // fit into the limit of 120. The run id is not part of that limit.
  expect(exportFileName(`../${'名'.repeat(130)}`, 'a/b', 'csv')).toBe(`..-${'名'.repeat(117)}-a-b.csv`)
  expect(exportFileName('  ', 'a', 'txt')).toBe('回测结果-a.txt')
})

test.each([
  [{}, '请重启客户端后再下载文件。'],
  [{ saveYuneDownload: () => Promise.reject(new Error('磁盘已满')) }, '文件保存失败：磁盘已满'],
])('reports a failure of the bridge %#', async (desktopApi, message) => {
  // Without the bridge's save function the user is asked to restart; when the function fails, its
  // own message is passed on.
  vi.stubGlobal('document', { defaultView: { desktopApi } })
  await expect(saveDownload(new Blob(['x']), 'x.csv')).rejects.toThrow(message)
})
