import { open } from 'node:fs/promises'

const CPU_TYPES: Record<string, number | undefined> = { x64: 0x01000007, arm64: 0x0100000c }
/** A universal program begins with a list of the programs inside it, in big-endian order. */
const UNIVERSAL = 0xcafebabe
const LIST_START = 8
const LIST_ENTRY_BYTES = 20
const SINGLE = 0xfeedfacf
const HEADER_BYTES = 512

/** Whether a macOS program has code for a processor, named as in `process.arch`. */
export async function runsOn(program: string, architecture: string): Promise<boolean> {
  const file = await open(program)
  try {
    const { buffer, bytesRead } = await file.read(Buffer.alloc(HEADER_BYTES), 0, HEADER_BYTES)
    return cpuTypesIn(buffer.subarray(0, bytesRead)).some((type) => type === CPU_TYPES[architecture])
  } finally {
    await file.close()
  }
}

function cpuTypesIn(header: Buffer): number[] {
  if (header.length < LIST_START) return []
  if (header.readUInt32LE(0) === SINGLE) return [header.readUInt32LE(4)]
  if (header.readUInt32BE(0) !== UNIVERSAL) return []
  const end = Math.min(header.length - 3, LIST_START + header.readUInt32BE(4) * LIST_ENTRY_BYTES)
  const types: number[] = []
  for (let at = LIST_START; at < end; at += LIST_ENTRY_BYTES) types.push(header.readUInt32BE(at))
  return types
}
