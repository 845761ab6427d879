/**
 * Computes MD5 without any library. The text is padded to whole blocks of 64 bytes, and each block
 * is mixed into four running 32-bit sums in 64 steps, 16 to a round. Words are little-endian both
 * when read and in the digest.
 */
const SHIFTS = [
  [7, 12, 17, 22],
  [5, 9, 14, 20],
  [4, 11, 16, 23],
  [6, 10, 15, 21],
]
const SINES = Array.from({ length: 64 }, (_, step) => Math.floor(Math.abs(Math.sin(step + 1)) * 2 ** 32))

/** The text's UTF-8 bytes, a closing bit, zeros, and the length in bits: whole blocks of 64 bytes. */
function padded(text: string): DataView {
  const bytes = new TextEncoder().encode(text)
  // The 9 are the closing byte and the 8 of the length: 55 bytes give 64, 56 give 128.
  const message = new Uint8Array(Math.ceil((bytes.length + 9) / 64) * 64)
  message.set(bytes)
  message[bytes.length] = 0x80
  const view = new DataView(message.buffer)
  view.setBigUint64(message.length - 8, BigInt(bytes.length) * 8n, true)
  return view
}

/** MD5 digest of the text's UTF-8 bytes, as 32 lower-case hexadecimal characters. */
export function md5Hex(text: string): string {
  const message = padded(text)
  const sum = new Uint32Array([0x67452301, 0xefcdab89, 0x98badcfe, 0x10325476])

  for (let block = 0; block < message.byteLength; block += 64) {
    let [a, b, c, d] = sum
    for (let step = 0; step < 64; step++) {
      const round = step >> 4
      // The round picks the mixing function and the order in which the block's 16 words are read.
      const [mixed, word] = [
        [(b & c) | (~b & d), step],
        [(d & b) | (~d & c), 5 * step + 1],
        [b ^ c ^ d, 3 * step + 5],
        [c ^ (b | ~d), 7 * step],
      ][round]
      // The sum stays far below 2 ** 53, so it is exact until "| 0" cuts it to 32 bits.
      const turned = (a + mixed + SINES[step] + message.getUint32(block + (word % 16) * 4, true)) | 0
      const shift = SHIFTS[round][step % 4]
      ;[a, d, c, b] = [d, c, b, (b + ((turned << shift) | (turned >>> (32 - shift)))) | 0]
    }
    // The typed array wraps each sum at 2 ** 32.
    sum[0] += a
    sum[1] += b
    sum[2] += c
    sum[3] += d
  }

  const digest = new DataView(new ArrayBuffer(16))
  sum.forEach((word, at) => digest.setUint32(at * 4, word, true))
  return Array.from(new Uint8Array(digest.buffer), (byte) => byte.toString(16).padStart(2, '0')).join('')
}
