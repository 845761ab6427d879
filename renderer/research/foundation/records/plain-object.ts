export type PlainObject = Record<string, unknown>

export { isRecord as isPlainObject } from '@/renderer/utils/values'
