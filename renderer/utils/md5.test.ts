/*
 * Compares md5Hex with fixed digests.
 */
import { expect, test } from 'vitest'
import { md5Hex } from './md5'

// With 55 bytes the padding still fits into one block. With 56 or 64 it takes a second.
test.each([
  ['', 'd41d8cd98f00b204e9800998ecf8427e'],
  ['abc', '900150983cd24fb0d6963f7d28e17f72'],
  ['期货😀 é', '48475893e0743d6cc61ffc9b5772b866'],
  ['7'.repeat(55), '9f3005012df6086429b856844bf31094'],
  ['7'.repeat(56), '2716015f6878cf7d3fe72a98699e4318'],
  ['7'.repeat(64), '6bd57f3f25af796833b12721d82e9272'],
])('the digest of the UTF-8 bytes of %j', (text, digest) => expect(md5Hex(text)).toBe(digest))
