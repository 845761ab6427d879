/*
 * Exercises the workspace through its HTTP interface, from saves and operations to uploads,
 * previews and downloads, and tests the text decoding directly. The helpers wrap the client's
 * calls; control queues forced outcomes and upload faults ahead of the request that should meet
 * them. Refusals come back as values with http and error_code, so they are compared like any other
 * answer. The tests rely on files already in the workspace, such as the etf-trend folder.
 */
import { unzipSync } from 'fflate'
import { expect, test } from 'vitest'
import { requestId, researchClient, type Json } from '../testing/client'
import { decodeText, readDelimited } from './formats/sheets'

const { send, call, get, control } = researchClient()

/**
 * The spread comes last, so a test can replace the random request id with a fixed one, as resuming
 * and confirming require.
 */
const operate = (action: string, path: string, more: object = {}) =>
  call('POST', 'workspace/operations', { action, path, request_id: crypto.randomUUID(), ...more })
const entries = async (path: string) => (await get(`workspace/tree?path=${path}&offset=0&limit=100`)).entries as Json[]
const download = async (...paths: string[]) => {
  const response = await send('POST', 'workspace/download', { paths })
  return { type: response.headers.get('content-type'), bytes: new Uint8Array(await response.arrayBuffer()) }
}

/**
 * Returns the answer to the transfer without judging it, because some tests expect it to be an
 * error; the id allows a later status request.
 */
async function upload(name: string, bytes: Uint8Array) {
  const { id } = await call('POST', 'workspace/uploads', {
    request_id: crypto.randomUUID(),
    name,
    size: bytes.length,
    media_type: '',
  })
  return { id: id as string, sent: await call('PUT', `workspace/uploads/${id}/content`, bytes) }
}

test('a save needs the current ETag, may be repeated, and moves the revision', async () => {
  const path = 'etf-trend/backtest.py'
  const { etag, revision } = await get(`workspace/files/content?path=${path}`)
  const save = { path, content: 'x = 1\n', base_etag: etag, request_id: requestId('save') }
  const saved = await call('PUT', 'workspace/files/content', save)
  expect(saved.revision).not.toBe(revision)
  // The repeat still carries the old base_etag and must get the first answer. The different save
  // below, with the same old ETag, gets a 409.
  expect(await call('PUT', 'workspace/files/content', save)).toEqual(saved)
  const stale = await call('PUT', 'workspace/files/content', {
    ...save,
    content: 'x = 2',
    request_id: requestId('stale'),
  })
  expect(stale).toMatchObject({ http: 409, error_code: 'ETAG_MISMATCH' })
  expect(
    (await call('POST', 'workspace/files/revisions', { paths: [path, 'uploads', 'gone'] })).revisions,
  ).toMatchObject([{ status: 'file', revision: saved.revision }, { status: 'not_file' }, { status: 'missing' }])
})

// The rows meet different checks. Invalid, reserved and read-only paths are refused with an HTTP
// error before any outcome is stored, whereas existing targets and a folder moved into itself give
// an ordinary answer with a status. AGENTS.md is protected only against deletion and relocation,
// so creating it ends in PATH_EXISTS.
test.each([
  ['create_directory', '../outside', undefined, { http: 422, error_code: 'INVALID_PATH' }],
  ['create_directory', 'AGENTS.md', undefined, { status: 'conflict', code: 'PATH_EXISTS' }],
  ['delete', 'uploads', undefined, { http: 403, error_code: 'RESERVED_PATH' }],
  ['copy', 'AGENTS.md', 'Skills/YuneSkills/AGENTS.md', { http: 403, error_code: 'SKILL_READ_ONLY' }],
  ['copy', 'AGENTS.md', 'etf-trend/report.md', { status: 'conflict', code: 'TARGET_EXISTS' }],
  ['relocate', 'etf-trend', 'etf-trend/inner', { status: 'failed' }],
])('%s %s → %s is refused', async (action, path, target_path, outcome) => {
  expect(await operate(action, path, { target_path })).toMatchObject(outcome)
})

test('an interrupted copy is marked, resumed under its request id, and deleted after confirmation', async () => {
  // Queues a single outcome, so the first copy stops halfway and its repetition runs to the end.
  await control('workspace', { operations: ['incomplete'] })
  const copy = { target_path: 'copy', request_id: requestId('copy') }
  const copied = async () => (await entries('')).find(({ path }) => path === 'copy')
  expect((await operate('copy', 'etf-trend', copy)).status).toBe('incomplete')
  expect(await copied()).toMatchObject({
    incomplete: true,
    operation_request_id: copy.request_id,
    source_path: 'etf-trend',
  })
  // The same request id is what gets past the half copy at the target; a new one would be told
  // that the target exists.
  expect((await operate('copy', 'etf-trend', copy)).status).toBe('completed')
  expect({ incomplete: (await copied())!.incomplete, entryCount: (await entries('copy')).length }).toEqual({
    incomplete: undefined,
    entryCount: 4,
  })

  const { status, confirmation_token } = await operate('delete', 'copy', { request_id: requestId('delete') })
  expect(status).toBe('requires_confirmation')
  // The id has to equal that of the first deletion request, since the token is stored under it.
  expect((await operate('delete', 'copy', { request_id: requestId('delete'), confirmation_token })).status).toBe(
    'completed',
  )
  expect((await get('workspace/tree?path=copy&offset=0&limit=100')).http).toBe(404)
})

test('an uncertain upload is stored once, under a free name', async () => {
  await control('workspace', { uploads: ['uncertain'] })
  // The expected "(2)" shows that the name is already taken in uploads.
  const { id, sent } = await upload('daily-bars.csv', Buffer.from('a,b\n1,2\n'))
  expect(sent).toMatchObject({ http: 503, error_code: 'UPLOAD_PUBLISH_UNCERTAIN' })
  const ready = { status: 'ready', reference: { path: 'uploads/daily-bars (2).csv' } }
  expect(await get(`workspace/uploads/${id}`)).toMatchObject(ready)
  // Sending the content again must return the same path. A second write would have produced "(3)".
  expect(await call('PUT', `workspace/uploads/${id}/content`, Buffer.from('a,b\n1,2\n'))).toMatchObject(ready)
  // Covers zero bytes, where announced and received size are both 0, and a name without an
  // extension.
  expect((await upload('empty', new Uint8Array())).sent.reference.path).toBe('uploads/empty')
})

test('a downloaded workbook reads back the same, sorted and filtered; a folder comes as an archive', async () => {
  // A single file is sent as its own bytes, not as a zip, so it can be uploaded again directly.
  const { type, bytes } = await download('uploads/positions.xlsx')
  expect(type).toBe('application/octet-stream')
  const { path } = (await upload('again.xlsx', bytes)).sent.reference
  const preview = (of: string) => get(`workspace/files/preview?path=${of}&offset=0&limit=100&sheet=0`)
  const { rows, sheets } = await preview('uploads/positions.xlsx')
  const copy = await preview(path)
  expect(copy).toMatchObject({ rows, sheets })

  // The first row is left out as the header, the filter keeps rows whose fifth column is blank,
  // and the sort uses the first column.
  const query = { header_row: true, sort: { column: 0, direction: 'asc' }, filters: [{ column: 4, operator: 'blank' }] }
  const page = await call('POST', 'workspace/files/preview/sheet', {
    path,
    sheet: 0,
    offset: 0,
    limit: 100,
    revision: copy.revision,
    ...query,
  })
  // Row numbers count from one in the unfiltered sheet, header included: 5 and 3 are indexes 4 and
  // 2. Their order comes from the sort, not from the position in the sheet.
  expect(page).toMatchObject({ total_rows: 2, row_numbers: [5, 3] })
  // The folder lies at the top level, so there is no common parent to cut off and its name stays
  // in the entries.
  expect(Object.keys(unzipSync((await download('etf-trend')).bytes))).toContain('etf-trend/report.md')
})

test('delimited text keeps quotes, line breaks and empty fields', () => {
  // Inside quotes a doubled quote stands for one, and a comma or line break belongs to the field.
  // The comma at the end of a line opens one more empty field, which reads as null.
  expect(readDelimited('a,"b,""c""\nd",\r\n1,,', ',')).toEqual([
    ['a', 'b,"c"\nd', null],
    ['1', null, null],
  ])
})

test.each([
  ['UTF-8', [0xe9, 0x87, 0x91, 0x2c, 0x31]],
  ['UTF-8 with a byte-order mark', [0xef, 0xbb, 0xbf, 0xe9, 0x87, 0x91, 0x2c, 0x31]],
  ['UTF-16', [0xff, 0xfe, 0xd1, 0x91, 0x2c, 0, 0x31, 0]],
  ['UTF-16 with the higher byte first', [0xfe, 0xff, 0x91, 0xd1, 0, 0x2c, 0, 0x31]],
  ['GBK', [0xbd, 0xf0, 0x2c, 0x31]],
])('a preview reads %s', (_, bytes) => {
  // Every encoding must give the same text, and a byte-order mark must not remain in front of it.
  expect(decodeText(Uint8Array.from(bytes))).toBe('金,1')
})
