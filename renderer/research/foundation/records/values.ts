/** The service sends figures as numbers or as numeric strings: convert before computing. */
export type Figure = number | string | null

export type CodeType = 'python' | 'formula'
