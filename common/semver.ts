/**
 * Parses version texts into numbers and prerelease identifiers, and compares two parsed values.
 * Numeric identifiers stay text, because the comparison relies on the parser having refused
 * leading zeros; a value built by hand must keep that rule.
 */
export interface SemverValue {
  /** Major, minor and patch. */
  parts: [number, number, number]
  /** Empty for a release. */
  prerelease: string[]
}

const IDENTIFIERS = '[0-9A-Za-z-]+(?:\\.[0-9A-Za-z-]+)*'
const NUMBER = '(0|[1-9]\\d*)'
const STRICT_SEMVER = new RegExp(`^${NUMBER}\\.${NUMBER}\\.${NUMBER}(?:-(${IDENTIFIERS}))?(?:\\+${IDENTIFIERS})?$`)
const NUMERIC = /^\d+$/

/** Reads a strict semantic version 2.0.0; build metadata is dropped. */
export function parseSemver(text: unknown): SemverValue | null {
  const match = typeof text === 'string' ? STRICT_SEMVER.exec(text.trim()) : null
  if (!match) return null
  const parts = [Number(match[1]), Number(match[2]), Number(match[3])] as SemverValue['parts']
  const prerelease = match[4]?.split('.') ?? []
  // Larger numbers would be rounded, and two different versions could then compare as equal.
  if (!parts.every(Number.isSafeInteger)) return null
  // The pattern lets "01" through as an identifier; "0" and "0-x" remain valid.
  if (prerelease.some((identifier) => /^0\d+$/.test(identifier))) return null
  return { parts, prerelease }
}

export function compareSemver(a: SemverValue, b: SemverValue): -1 | 0 | 1 {
  for (const [at, part] of a.parts.entries()) {
    if (part !== b.parts[at]) return part < b.parts[at] ? -1 : 1
  }
  // The lengths are swapped on purpose: for 1.0.0 against 1.0.0-rc.1 this is order(2, 0), so the
  // release ranks higher. Two releases give 0.
  if (a.prerelease.length === 0 || b.prerelease.length === 0) {
    return order(b.prerelease.length, a.prerelease.length)
  }
  for (const [at, identifier] of a.prerelease.entries()) {
    if (at >= b.prerelease.length) return 1
    const compared = compareIdentifiers(identifier, b.prerelease[at])
    if (compared !== 0) return compared
  }
  // All shared identifiers are equal here, so "alpha" ranks below "alpha.1".
  return a.prerelease.length < b.prerelease.length ? -1 : 0
}

function compareIdentifiers(a: string, b: string): -1 | 0 | 1 {
  const [aNumeric, bNumeric] = [NUMERIC.test(a), NUMERIC.test(b)]
  if (aNumeric !== bNumeric) return aNumeric ? -1 : 1
  // Without leading zeros the shorter number is the smaller one, whatever its size.
  return (aNumeric && order(a.length, b.length)) || order(a, b)
}

function order<T extends string | number>(a: T, b: T): -1 | 0 | 1 {
  if (a < b) return -1
  return a > b ? 1 : 0
}
