/**
 * Sorts files and assets into kinds and gives kinds their icon glyphs. The table lists the
 * extensions of a kind in one string; a map built from it at load time leads back from extension
 * to kind, and `fileKindOf` consults that map once the asset prefixes have not matched.
 */
const EXTENSIONS = {
  python: 'py pyw',
  javascript: 'js mjs cjs jsx',
  typescript: 'ts mts cts tsx',
  json: 'json jsonc jsonl',
  markdown: 'md mdx markdown',
  csv: 'csv tsv',
  excel: 'xls xlsx xlsm xlsb ods',
  parquet: 'parquet pq',
  image: 'png jpg jpeg gif webp svg bmp ico avif',
  text: 'txt log rst',
  shell: 'sh bash zsh fish ksh csh command',
  config: 'yml yaml toml ini cfg conf properties',
  database: 'sql',
  pdf: 'pdf',
  archive: 'zip jar tar gz tgz bz2 xz',
}

export type FileKind = keyof typeof EXTENSIONS | 'generic' | 'factor' | 'strategy'

/**
 * An extension listed under two kinds would get the later one.
 */
const KIND_OF_EXTENSION = new Map(
  Object.entries(EXTENSIONS).flatMap(([kind, list]) => list.split(' ').map((name) => [name, kind as FileKind])),
)

/** Code points of the file icon font. */
export const FILE_GLYPHS: Partial<Record<FileKind, string>> = {
  python: '\uE07B',
  javascript: '\uE051',
  typescript: '\uE099',
  json: '\uE055',
  markdown: '\uE060',
  csv: '\uE01E',
  excel: '\uE0A4',
  parquet: '\uE022',
  database: '\uE022',
  image: '\uE04C',
  text: '\uE023',
  generic: '\uE023',
  shell: '\uE089',
  config: '\uE019',
  pdf: '\uE06D',
  archive: '\uE0A9',
}

/** An asset's kind takes precedence over its path; a name without a dot is treated as its own extension. */
export function fileKindOf(kind: string, path: string): FileKind {
  if (kind.startsWith('factor')) return 'factor'
  if (kind.startsWith('strategy')) return 'strategy'
  // Without a dot `lastIndexOf` gives -1, so the slice starts at 0 and takes the whole name: `log`
  // is text, `Makefile` generic.
  return KIND_OF_EXTENSION.get(path.slice(path.lastIndexOf('.') + 1).toLowerCase()) ?? 'generic'
}
