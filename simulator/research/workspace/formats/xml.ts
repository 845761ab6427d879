/*
 * Reads and writes the XML parts of zipped Office files with regular expressions, without a DOM.
 * Writers join markup strings, pass them as PackageFile entries to packOfficeFile, and get back a
 * zip with its content types and root relationship added. Readers go the other way:
 * unpackOfficeFile yields the XML texts by path, elements cuts out the markup of one name, and
 * attribute and textIn decode the values in it.
 */
import { strFromU8, strToU8, unzipSync, zipSync } from 'fflate'
import { Refusal } from '../../refusal'

const ENTITIES: Record<string, string> = { amp: '&', lt: '<', gt: '>', quot: '"', apos: "'" }
const PACKAGE = 'http://schemas.openxmlformats.org/package/2006'
export const RELATIONS = 'http://schemas.openxmlformats.org/officeDocument/2006/relationships'

/**
 * An apostrophe stays as it is, so the result fits element text and double-quoted attributes, not
 * single-quoted ones. "<" becomes "&#60;".
 */
export const escapeXml = (text: string) => text.replace(/[&<>"]/g, (character) => `&#${character.charCodeAt(0)};`)

/**
 * "&#x41;" is parsed in base 16 and "&#65;" in base 10, both giving "A". A named entity that
 * ENTITIES lacks stays in the text unchanged.
 */
const unescapeXml = (text: string) =>
  text.replace(/&(#x?)?(\w+);/g, (whole, numeric: string | undefined, name: string) =>
    numeric ? String.fromCodePoint(parseInt(name, numeric === '#x' ? 16 : 10)) : (ENTITIES[name] ?? whole),
  )

/** The attributes and inner markup of every element of that name. Elements of one name must not nest. */
export function elements(xml: string, name: string): { attributes: string; inner: string }[] {
  // After the name there must be whitespace, "/>" or ">", so a search for "c" does not hit
  // "<col>". The inner part ends at the first closing tag, which is why nested elements of one
  // name would be cut short.
  const pattern = new RegExp(`<${name}(\\s[^>]*?)?(?:/>|>([\\s\\S]*?)</${name}>)`, 'g')
  return [...xml.matchAll(pattern)].map(([, attributes = '', inner = '']) => ({ attributes, inner }))
}

/**
 * The whitespace before the name keeps "id" from matching inside "r:id". A missing attribute reads
 * as an empty string, just like an empty one.
 */
export const attribute = (attributes: string, name: string) =>
  unescapeXml(new RegExp(`\\s${name}="([^"]*)"`).exec(attributes)?.[1] ?? '')

export const textIn = (xml: string, name: string) =>
  elements(xml, name)
    .map(({ inner }) => unescapeXml(inner))
    .join('')

/** Numbered rId1, rId2, … in list order. */
export function relationships(targets: [type: string, target: string][]): string {
  const items = targets.map(([type, target], index) => {
    // A colon is taken as the sign of a URL scheme, so a path inside the package must not contain
    // one.
    const mode = target.includes(':') ? ' TargetMode="External"' : ''
    return `<Relationship Id="rId${index + 1}" Type="${RELATIONS}/${type}" Target="${escapeXml(target)}"${mode}/>`
  })
  return `<Relationships xmlns="${PACKAGE}/relationships">${items.join('')}</Relationships>`
}

export interface PackageFile {
  path: string
  /** The end of its Office content type, where the extension does not give one. */
  type?: string
  data: string | Uint8Array
}

/** An Office Open XML package whose main file is the first one. */
export function packOfficeFile(files: PackageFile[]): Buffer {
  const overrides = files
    .filter(({ type }) => type)
    .map(({ path, type }) => {
      return `<Override PartName="/${path}" ContentType="application/vnd.openxmlformats-officedocument.${type}+xml"/>`
    })
  const types = `<Types xmlns="${PACKAGE}/content-types">
<Default Extension="rels" ContentType="application/vnd.openxmlformats-package.relationships+xml"/>
<Default Extension="png" ContentType="image/png"/>${overrides.join('')}</Types>`
  const all = [
    { path: '[Content_Types].xml', data: types },
    { path: '_rels/.rels', data: relationships([['officeDocument', files[0].path]]) },
    ...files,
  ]
  // Strings get the XML declaration here and must not bring their own; byte arrays such as images
  // go in untouched.
  const encode = (data: string | Uint8Array) =>
    typeof data === 'string' ? strToU8(`<?xml version="1.0" encoding="UTF-8"?>\n${data}`) : data
  return Buffer.from(zipSync(Object.fromEntries(all.map(({ path, data }) => [path, encode(data)])), { level: 1 }))
}

/** The XML files of a package, by path. */
export function unpackOfficeFile(bytes: Buffer): Record<string, string | undefined> {
  try {
    // The filter keeps images and other binary parts from being decompressed at all. Bytes that
    // are no readable zip end in the 422 below.
    const files = unzipSync(bytes, { filter: ({ name }) => /\.(xml|rels)$/.test(name) })
    return Object.fromEntries(Object.entries(files).map(([path, data]) => [path, strFromU8(data)]))
  } catch {
    throw new Refusal(422, 'INVALID_DOCUMENT')
  }
}
