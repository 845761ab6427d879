/** Creates object ids and idempotent request ids. */
export function randomUuid(): string {
  const source = globalThis.crypto as Partial<Crypto> | undefined
  if (source?.randomUUID) return source.randomUUID()
  if (!source?.getRandomValues) throw new Error('A secure random number generator is not available')
  // Insecure contexts have getRandomValues but not randomUUID.
  const bytes = source.getRandomValues(new Uint8Array(16))
  bytes[6] = (bytes[6] & 0x0f) | 0x40
  bytes[8] = (bytes[8] & 0x3f) | 0x80
  const hex = Array.from(bytes, (byte) => byte.toString(16).padStart(2, '0')).join('')
  return hex.replace(/^(.{8})(.{4})(.{4})(.{4})(.{12})$/, '$1-$2-$3-$4-$5')
}
