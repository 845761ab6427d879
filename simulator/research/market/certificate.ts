/*
 * Creates a key pair and a matching self-signed certificate at run time. node:crypto supplies the
 * key, the signature and the PEM output, while the helpers here write the DER structure around
 * them, each value nested as tag, length and content.
 */
import { createHash, generateKeyPairSync, randomBytes, sign, X509Certificate } from 'node:crypto'
import { DAY } from './calendar'

export interface Certificate {
  key: string
  cert: string
  /** Base64 SHA-256 of the public key, by which a development run trusts this certificate and no other. */
  fingerprint: string
}

function der(tag: number, ...parts: Buffer[]): Buffer {
  const body = Buffer.concat(parts)
  return Buffer.concat([Buffer.from([tag, ...lengthBytes(body.length)]), body])
}

/**
 * Lengths below 128 take one byte; longer ones start with a byte telling how many follow. So 200
 * gives [0x81, 200] and 300 gives [0x82, 1, 44]. Two length bytes reach up to 65535.
 */
function lengthBytes(length: number): number[] {
  if (length < 0x80) return [length]
  if (length < 0x100) return [0x81, length]
  return [0x82, length >> 8, length & 0xff]
}

const sequence = (...parts: Buffer[]) => der(0x30, ...parts)
const objectId = (hex: string) => der(0x06, Buffer.from(hex, 'hex'))
/**
 * Without its non-digits the ISO text has 17 digits; the slice drops the century and the
 * milliseconds.
 */
const utcTime = (time: number) =>
  der(0x17, Buffer.from(`${new Date(time).toISOString().replace(/\D/g, '').slice(2, 14)}Z`))

const VERSION_3 = der(0xa0, der(0x02, Buffer.from([2])))
const ECDSA_WITH_SHA256 = sequence(objectId('2a8648ce3d040302'))
const COMMON_NAME = objectId('550403')
const ALTERNATIVE_NAMES = objectId('551d11')

/** A self-signed certificate for 127.0.0.1. Its key is generated at each start and never leaves the memory. */
export function createCertificate(): Certificate {
  const { publicKey, privateKey } = generateKeyPairSync('ec', { namedCurve: 'P-256' })
  const publicInfo = publicKey.export({ type: 'spki', format: 'der' })
  const name = sequence(der(0x31, sequence(COMMON_NAME, der(0x0c, Buffer.from('Corvane simulator')))))
  const loopback = sequence(ALTERNATIVE_NAMES, der(0x04, sequence(der(0x87, Buffer.from([127, 0, 0, 1])))))
  // The leading 1 keeps the integer positive, whatever the random bytes are.
  const serial = der(0x02, Buffer.from([1]), randomBytes(8))
  // Starting a day back tolerates a client whose clock runs behind.
  const validity = sequence(utcTime(Date.now() - DAY), utcTime(Date.now() + 30 * DAY))
  const extensions = der(0xa3, sequence(loopback))
  // The name stands twice, as issuer and as subject, which a self-signed certificate requires. The
  // field order is fixed by X.509.
  const content = sequence(VERSION_3, serial, ECDSA_WITH_SHA256, name, validity, name, publicInfo, extensions)
  // The signature covers exactly these content bytes, so the same buffer must go into the
  // certificate. The 0 says that the bit string has no unused bits.
  const signature = der(0x03, Buffer.from([0]), sign('sha256', content, privateKey))
  return {
    key: privateKey.export({ type: 'pkcs8', format: 'pem' }).toString(),
    cert: new X509Certificate(sequence(content, ECDSA_WITH_SHA256, signature)).toString(),
    fingerprint: createHash('sha256').update(publicInfo).digest('base64'),
  }
}
