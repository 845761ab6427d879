/*
 * Checks which texts the parser reads or refuses, then the order of parsed versions. The order
 * test relies on the parser, since its list is parsed first.
 */
import { describe, expect, it } from 'vitest'
import { compareSemver, parseSemver } from './semver'

describe('parseSemver', () => {
  it.each([
    ['1.2.3', { parts: [1, 2, 3], prerelease: [] }],
    [' 1.2.3+build.7 \n', { parts: [1, 2, 3], prerelease: [] }],
    ['1.0.0-rc.1.0-x+7', { parts: [1, 0, 0], prerelease: ['rc', '1', '0-x'] }],
    ['9007199254740991.0.0', { parts: [9007199254740991, 0, 0], prerelease: [] }],
  ])('reads %j', (text, value) => expect(parseSemver(text)).toEqual(value))

  // The long number is 2^53, one above the largest safe integer that the table before accepts.
  it.each([
    '1.2',
    'v1.2.3',
    '01.2.3',
    '1.2.3-01',
    '1.2.3-',
    '1.2.3-a..b',
    '1.2.3+',
    '1.2.3 4',
    '9007199254740992.0.0',
    '',
    undefined,
    123,
  ])('refuses %j', (text) => expect(parseSemver(text)).toBeNull())
})

it('orders versions as semantic versioning does', () => {
  const ascending = [
    '0.9.10',
    '1.0.0-2',
    '1.0.0-10',
    '1.0.0-99999999999999999999',
    '1.0.0-a',
    '1.0.0-alpha',
    '1.0.0-alpha.1',
    '1.0.0-alpha.beta',
    '1.0.0-beta',
    '1.0.0',
    '1.0.1-0',
    '1.0.1',
    '1.10.0',
  ].map((text) => parseSemver(text)!)
  // Every pair is compared both ways and each version with itself: places 0 and 12 must give -1,
  // 12 and 0 give 1, equal places 0.
  for (const [at, version] of ascending.entries()) {
    for (const [other, otherVersion] of ascending.entries()) {
      expect(compareSemver(version, otherVersion)).toBe(Math.sign(at - other))
    }
  }
  expect(compareSemver(parseSemver('1.0.0+a')!, parseSemver('1.0.0+b')!)).toBe(0)
})
