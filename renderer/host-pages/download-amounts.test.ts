/*
 * Checks both formatters around their unit limits: 1,048,575 bytes stay in KB and round to 1024.0,
 * and speeds stay in MB beyond a gigabyte.
 */
import { expect, test } from 'vitest'
import { sizeText, speedText } from './download-amounts'

const GIB = 1024 ** 3

test.each([
  [0, '', ''],
  [1536, '1.5 KB', '1.5 KB/s'],
  [1_048_575, '1024.0 KB', '1024.0 KB/s'],
  [1_048_576, '1.0 MB', '1.0 MB/s'],
  [1.5 * GIB, '1.50 GB', '1536.0 MB/s'],
])('%d bytes show as "%s", as a speed "%s"', (bytes, size, speed) => {
  expect({ sizeText: sizeText(bytes), speedText: speedText(bytes) }).toEqual({ sizeText: size, speedText: speed })
})
