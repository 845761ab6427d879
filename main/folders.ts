import { win32 } from 'node:path'

/** The path in the one form in which Windows sees no difference. */
export function comparable(path: string): string {
  return win32.resolve(path).toLowerCase()
}

export function isOrContains(folder: string, path: string): boolean {
  return `${comparable(path)}\\`.startsWith(`${comparable(folder)}\\`)
}
