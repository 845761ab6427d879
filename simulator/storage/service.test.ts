/*
 * Runs the storage service on a temporary folder with one ten-byte file. Each digit equals its own
 * offset, so an expected body can be read straight from its range.
 */
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import type { FastifyInstance } from 'fastify'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { createStorageService } from './service'

const folder = mkdtempSync(join(tmpdir(), 'corvane-storage-'))
let service: FastifyInstance

beforeAll(async () => {
  writeFileSync(join(folder, 'package.zip'), '0123456789')
  service = await createStorageService(folder)
})
afterAll(async () => {
  await service.close()
  rmSync(folder, { recursive: true })
})

// With 10 bytes, `bytes=-3` means the last three, from 10 - 3 = 7, and `bytes=10-` starts just
// past the last byte, 9.
test.each([
  [undefined, 200, '0123456789', undefined],
  ['bytes=4-', 206, '456789', 'bytes 4-9/10'],
  ['bytes=0-0', 206, '0', 'bytes 0-0/10'],
  ['bytes=-3', 206, '789', 'bytes 7-9/10'],
  ['bytes=10-', 416, '', 'bytes */10'],
])('range %s returns %i', async (range, status, body, contentRange) => {
  const response = await service.inject({ url: '/package.zip', headers: range ? { range } : {} })
  expect({
    statusCode: response.statusCode,
    body: response.body,
    contentRange: response.headers['content-range'],
  }).toEqual({ statusCode: status, body, contentRange })
})

test('a part of another file is not continued, and nothing outside the folder is served', async () => {
  // This tag matches neither the file's ETag nor its date, so the range is dropped and the whole
  // file comes with 200.
  const changed = { range: 'bytes=4-', 'if-range': '"another"' }
  expect((await service.inject({ url: '/package.zip', headers: changed })).statusCode).toBe(200)
  // The encoded slashes keep URL parsing from resolving the dots, so the path reaches the
  // service's own folder check.
  expect((await service.inject('/..%2f..%2fetc/passwd')).statusCode).toBe(404)
})
